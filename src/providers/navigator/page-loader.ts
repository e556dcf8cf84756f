import { InjectionToken, Type } from '@angular/core';

export interface CoreLoadedPage {
  component: Type<unknown>;
  /** The page element's `data-page`. */
  segment?: string;
}

/** @param isAwaited Tells whether anybody still wants the page, should it fail to come. Without it, somebody does. */
export type CoreLoadPage = (name: string, isAwaited?: () => boolean) => Promise<CoreLoadedPage>;

/** How stacks get a page by its name. The app knows its pages; tests put some of their own in their place. */
export const CorePageLoader = new InjectionToken<CoreLoadPage>('CorePageLoader', {
  providedIn: 'root',
  factory: () => name => Promise.reject(new Error(`There is no page with the name "${name}"`)),
});
