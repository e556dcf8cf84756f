import { Animation, AnimationBuilder, createAnimation } from '@ionic/core/components';
import { TRANSITION_EASING } from './page-transition';

const DURATION = 300;

/** Moves a modal in from the side of the screen, and out again. */
export const CoreModalLateralTransition: { enter: AnimationBuilder; leave: AnimationBuilder } = {
  enter: modal => {
    const wrapper = createAnimation()
      .addElement(part(modal, '.modal-wrapper'))
      .beforeStyles({ transform: offRight(), opacity: 0.8 })
      .fromTo('transform', offRight(), 'translateX(0)')
      .fromTo('opacity', 0.8, 1);

    return together(wrapper, fade(part(modal, 'ion-backdrop'), 0.01, 0.4));
  },

  leave: modal => {
    const wrapper = createAnimation()
      .addElement(part(modal, '.modal-wrapper'))
      .beforeStyles({ transform: 'translateX(0)', opacity: 1 })
      .fromTo('transform', 'translateX(0)', offRight())
      .fromTo('opacity', 1, 0.8);

    return together(wrapper, fade(part(modal, 'ion-backdrop'), 0.4, 0));
  },
};

function offRight(): string {
  return `translateX(${document.dir === 'rtl' ? '-100%' : '100%'})`;
}

function part(modal: HTMLElement, selector: string): Element {
  return modal.shadowRoot!.querySelector(selector)!;
}

function fade(element: Element, from: number, to: number): Animation {
  return createAnimation().addElement(element).fromTo('opacity', from, to);
}

function together(...animations: Animation[]): Animation {
  return createAnimation().duration(DURATION).easing(TRANSITION_EASING).addAnimation(animations);
}
