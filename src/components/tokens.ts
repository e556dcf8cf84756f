import { InjectionToken } from '@angular/core';

/** The tab (`core-tab`) that a part stands in. Parts of one tab know each other by it. */
export const CORE_TAB = new InjectionToken<{ readonly isSelected: boolean }>('CORE_TAB');
