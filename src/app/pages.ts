import { InjectionToken, Type } from '@angular/core';
import { CorePageName, links } from './page-names';

/**
 * Loads the file of each page that is built, when the page is first opened. Add a page here with one line, in the order
 * of `page-names.ts`:
 *
 *     CoreLoginSitePage: () => import('@core/login/pages/site/site'),
 */
const PAGES: { [Name in CorePageName]?: () => Promise<Record<Name, Type<unknown>>> } = {};

export interface CoreLoadedPage {
  component: Type<unknown>;
  /** The page element's `data-page`. */
  segment?: string;
}

export async function loadPage(name: string): Promise<CoreLoadedPage> {
  const link = links.find(page => page.name === name);
  if (!link) {
    throw new Error(`There is no page with the name "${name}"`);
  }

  const load = PAGES[link.name] as (() => Promise<Record<string, Type<unknown>>>) | undefined;
  const component = load
    ? (await load())[name]
    : (await import('./not-available/not-available')).CoreNotAvailablePage;

  return { component, segment: link.segment };
}

/** How stacks get a page by its name. Tests put pages of their own in its place. */
export const CorePageLoader = new InjectionToken<(name: string) => Promise<CoreLoadedPage>>(
  'CorePageLoader',
  {
    providedIn: 'root',
    factory: () => loadPage,
  },
);
