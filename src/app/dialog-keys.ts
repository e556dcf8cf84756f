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
 * The framework gives a dialog the focus once it stands there. Whoever has gone on to one of its choices by then would tick
 * nothing with the next key, and so that one gets it back.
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
