import { InjectionToken } from '@angular/core';

/** The tab (`core-tab`) that contains a component. Components use it to check whether they are in the same tab. */
export const CORE_TAB = new InjectionToken<{ readonly isSelected: boolean }>('CORE_TAB');
