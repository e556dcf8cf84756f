import type { NavOptions } from '@ionic/core';
import { Animation, AnimationBuilder, createAnimation } from '@ionic/core/components';

export const TRANSITION_EASING = 'cubic-bezier(0.36,0.66,0.04,1)';

const DURATION = 500;
const OFF_OPACITY = 0.8;
const SHOW_BACK_BUTTON = 'show-back-button';

interface TransitionOptions extends NavOptions {
  enteringEl: HTMLElement;
  leavingEl?: HTMLElement;
}

/** Positions along the x axis, by reading direction. */
function positions(isRTL: boolean) {
  return isRTL
    ? { offRight: '-99.5%', offLeft: '33%', out: '-100%', textIn: '-100px', textOut: '-300px' }
    : { offRight: '99.5%', offLeft: '-33%', out: '100%', textIn: '100px', textOut: '300px' };
}

const translate = (x: string) => `translateX(${x})`;

/**
 * Slides a page in over the old one, or out again. The page moves as a whole, and only the back button of the navigation
 * bar is animated separately, so that pages inside of tabs and split views stay together.
 */
export const CorePageTransition: AnimationBuilder = (
  _stack: HTMLElement,
  { enteringEl, leavingEl, direction, showGoBack, duration, easing }: TransitionOptions,
) => {
  const isBack = direction === 'back';
  const x = positions(document.dir === 'rtl');
  const entering = createAnimation().addElement(enteringEl).beforeRemoveClass('ion-page-invisible');
  const transition = createAnimation()
    .duration(duration ?? DURATION)
    .easing(easing ?? TRANSITION_EASING)
    .addAnimation([entering, ...enteringBackButton(enteringEl, isBack, !!showGoBack, x.textIn)]);

  if (isBack) {
    entering
      .fromTo('transform', translate(x.offLeft), translate('0%'))
      .fromTo('opacity', OFF_OPACITY, 1)
      .afterClearStyles(['transform', 'opacity']);
  } else {
    entering
      .beforeClearStyles(['opacity'])
      .fromTo('transform', translate(x.offRight), translate('0%'))
      .afterClearStyles(['transform']);
  }

  if (leavingEl) {
    const leaving = createAnimation().addElement(leavingEl);

    if (isBack) {
      leaving.beforeClearStyles(['opacity']).fromTo('transform', translate('0%'), translate(x.out));
    } else {
      leaving
        .fromTo('transform', translate('0%'), translate(x.offLeft))
        .fromTo('opacity', 1, OFF_OPACITY)
        .afterClearStyles(['transform', 'opacity']);
    }
    transition.addAnimation([leaving, ...leavingBackButton(leavingEl, isBack, x.textOut)]);
  }

  return transition;
};

function enteringBackButton(
  page: HTMLElement,
  isBack: boolean,
  canGoBack: boolean,
  textStart: string,
): Animation[] {
  const button = findBackButton(page);
  if (!button) {
    return [];
  }

  const fade = createAnimation().addElement(button);
  if (!canGoBack) {
    return isBack ? [] : [fade.beforeRemoveClass(SHOW_BACK_BUTTON)];
  }

  fade.beforeAddClass(SHOW_BACK_BUTTON).fromTo('opacity', 0.01, 1).afterClearStyles(['opacity']);

  return isBack ? [fade] : [fade, ...moveText(button, textStart, '0px')];
}

function leavingBackButton(page: HTMLElement, isBack: boolean, textEnd: string): Animation[] {
  const button = findBackButton(page);
  if (!button) {
    return [];
  }

  const fade = createAnimation().addElement(button).fromTo('opacity', 0.99, 0);

  return isBack ? [fade, ...moveText(button, '0px', textEnd)] : [fade.afterClearStyles(['opacity'])];
}

function findBackButton(page: HTMLElement): HTMLElement | null {
  return page.querySelector(':scope > ion-header ion-back-button');
}

function moveText(button: HTMLElement, from: string, to: string): Animation[] {
  const text = button.shadowRoot?.querySelector('.button-text');

  return text
    ? [
        createAnimation()
          .addElement(text)
          .fromTo('transform', translate(from), translate(to))
          .afterClearStyles(['transform']),
      ]
    : [];
}
