import type { CoreModalOptions } from '@providers/navigator';

/** The table of contents slides in from the side. */
export const TOC_MODAL: CoreModalOptions = {
  cssClass: 'core-modal-lateral',
  enterAnimation: 'core-modal-lateral-transition',
  leaveAnimation: 'core-modal-lateral-transition',
};
