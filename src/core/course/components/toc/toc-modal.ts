import type { CoreModalOptions } from '@providers/navigator';

/** How a table of contents comes in: from the side. */
export const TOC_MODAL: CoreModalOptions = {
  cssClass: 'core-modal-lateral',
  enterAnimation: 'core-modal-lateral-transition',
  leaveAnimation: 'core-modal-lateral-transition',
};
