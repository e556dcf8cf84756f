import { CoreConfigConstants } from '../../configconstants';

/** Sets the title of the window to that of the top page: for screen readers, and for people with many tabs. */
export function showTitle(): void {
  const title = [...document.querySelectorAll('ion-title')]
    // The area beside a list may still be empty.
    .findLast(item => item.checkVisibility() && item.textContent?.trim())
    ?.textContent?.trim();
  document.title = [title, CoreConfigConstants.appname].filter(Boolean).join(' · ');
}
