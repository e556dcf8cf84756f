import { CoreConfigConstants } from '../../configconstants';

/** Calls the window by the page that is on top of what is shown: readers ask for it, and people with many tabs look for it. */
export function showTitle(): void {
  const title = [...document.querySelectorAll('ion-title')]
    // Beside a list there may be nothing yet.
    .findLast(item => item.checkVisibility() && item.textContent?.trim())
    ?.textContent?.trim();
  document.title = [title, CoreConfigConstants.appname].filter(Boolean).join(' · ');
}
