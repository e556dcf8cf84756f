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
