/** What the user would go back through if the app were pages of the browser. The state of an entry is its number. */
interface AppEntry {
  appEntry: number;
}

/** As many steps back as anybody has open. */
const MAX_ENTRIES = 10;

/**
 * Makes the browser's way back go back in the app, and leave it only when there is nothing left to go back to.
 *
 * @param goBack Goes back one step, or calls the function given when there is none.
 */
export function followBrowserBack(goBack: (leave: () => void) => unknown): void {
  let current = entryNumber() ?? 0;
  history.replaceState({ appEntry: current } satisfies AppEntry, '');

  // Browsers pass over entries that were not made by a tap, so each tap makes room for one step back.
  document.addEventListener(
    'click',
    () => {
      if (current < MAX_ENTRIES) {
        history.pushState({ appEntry: ++current } satisfies AppEntry, '');
      }
    },
    true,
  );
  window.addEventListener('popstate', () => {
    const entry = entryNumber();
    // A link to a place on the page has made an entry of its own.
    if (entry === undefined) {
      return;
    }
    const isBack = entry < current;
    current = entry;
    if (isBack) {
      goBack(() => history.go(-entry - 1));
    }
  });
}

function entryNumber(): number | undefined {
  return (history.state as AppEntry | null)?.appEntry;
}

/** Files that wait in a form to be sent with it, and recordings that nobody has said yes or no to. */
const UNSAVED_FILES = 'core-attachments core-local-file, .core-unsaved:not(core-format-text *)';

/** Makes the browser ask before a reload or a closed window takes away what somebody has typed, chosen or recorded. */
export function askBeforeLosingWork(): void {
  // Weak, since a field would keep the whole page in memory that it stood on.
  const written = new WeakSet<EventTarget>();
  document.addEventListener('input', ({ target }) => written.add(target!), true);
  window.addEventListener('beforeunload', event => {
    const fields = document.querySelectorAll<HTMLElement>('input, select, textarea, [contenteditable]');
    const hasText = [...fields].some(field => written.has(field) && holdsWork(field));
    if (hasText || hasUnsavedFiles()) {
      event.preventDefault();
    }
  });
}

export function hasUnsavedFiles(): boolean {
  return !!document.querySelector(UNSAVED_FILES);
}

/**
 * Whether its writer would miss what a field holds. What was sent has left the screen, or its field is empty; fields
 * outside forms, such as settings, take effect at once.
 */
function holdsWork(field: HTMLElement): boolean {
  if (field instanceof HTMLTextAreaElement) {
    return !!field.value;
  }
  if (field instanceof HTMLInputElement || field instanceof HTMLSelectElement) {
    const isLogin = !!field.form?.querySelector('[autocomplete="current-password"]');

    return !!field.form && !isLogin && field.type !== 'search' && !!field.value;
  }

  return field.isContentEditable && !!field.textContent?.trim();
}
