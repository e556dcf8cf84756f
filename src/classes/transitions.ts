import type { AnimationBuilder } from '@ionic/core';
import { CoreModalLateralTransition } from './modal-lateral-transition';
import { CorePageTransition } from './page-transition';

const PAGE_TRANSITIONS: Record<string, AnimationBuilder> = {
  'core-page-transition': CorePageTransition,
};

const MODAL_TRANSITIONS: Record<string, { enter: AnimationBuilder; leave: AnimationBuilder }> = {
  'core-modal-lateral-transition': CoreModalLateralTransition,
};

/** The page transition with this name. `undefined` for an unknown name, which means the default one. */
export function pageTransition(name: string): AnimationBuilder | undefined {
  return PAGE_TRANSITIONS[name];
}

export function modalTransition(name = ''): { enter?: AnimationBuilder; leave?: AnimationBuilder } {
  return MODAL_TRANSITIONS[name] ?? {};
}
