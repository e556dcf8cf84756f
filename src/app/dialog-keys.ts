import { getFocused } from '@providers/utils/dom/focus';

/**
 * Where several things can be ticked, the framework keeps the Enter key from ticking, and by that from pressing the buttons
 * of the dialog too. Those get it back.
 */
export function pressDialogButtonsByKey(): void {
  document.body.addEventListener('keydown', event => {
    if (event.key === 'Enter' && (event.target as Element).closest('ion-alert .alert-button')) {
      // The framework listens further out.
      event.stopPropagation();
    }
  });
}

/**
 * The framework focuses a dialog when its opening has ended. If the user has moved on to one of its choices by then, the next
 * key would do nothing: this gives the focus back to that choice.
 */
export function keepFocusOnChoices(): void {
  document.addEventListener('ionAlertDidPresent', ({ target }) => {
    const dialog = target as HTMLElement;
    const choice = getFocused();
    if (choice?.matches('button') && dialog.contains(choice)) {
      const giveBack = (): void => choice.focus();
      dialog.addEventListener('focusin', giveBack, { once: true });
      // By then the framework has done so.
      setTimeout(() => dialog.removeEventListener('focusin', giveBack));
    }
  });
}

/** A message that is longer than its place is read on with the arrow keys, once it can have the focus. */
export function letLongMessagesHaveFocus(): void {
  document.addEventListener('ionAlertDidPresent', ({ target }) => {
    const message = (target as HTMLElement).querySelector<HTMLElement>('.alert-message');
    if (message && message.scrollHeight > message.clientHeight) {
      message.tabIndex = 0;
    }
  });
}
