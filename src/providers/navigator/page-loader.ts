import { InjectionToken, Type } from '@angular/core';

export interface CoreLoadedPage {
  component: Type<unknown>;
  /** The page element's `data-page`. */
  segment?: string;
}

/** How stacks get a page by its name. The app knows its pages; tests put some of their own in their place. */
export const CorePageLoader = new InjectionToken<(name: string) => Promise<CoreLoadedPage>>(
  'CorePageLoader',
  {
    providedIn: 'root',
    factory: () => name => Promise.reject(new Error(`There is no page with the name "${name}"`)),
  },
);
