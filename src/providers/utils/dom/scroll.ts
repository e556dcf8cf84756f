import type { IonContent } from '@ionic/angular/ion-content';
import { getElementXY } from './measures';

/** The scrolling area of a page: the `ion-content` component or its element. */
export type CorePageContent = IonContent | HTMLIonContentElement | undefined | null;

const DURATION = 300;
/** How far an arrow key scrolls, in pixels. */
const LINE = 40;

/** The element that scrolls a page's content; null while the page isn't shown. */
export function findScroller(content: CorePageContent): HTMLElement | null {
  const element = elementOf(content);

  return element?.getClientRects().length
    ? (element.shadowRoot?.querySelector('.inner-scroll') ?? null)
    : null;
}

/** Resolves when the scroll has finished. Returns false if the content isn't shown. */
export function scrollTo(
  content: CorePageContent,
  x: number,
  y: number,
  duration = DURATION,
  done?: () => void,
): Promise<void> | false {
  return findScroller(content) ? elementOf(content)!.scrollToPoint(x, y, duration).then(done) : false;
}

export function scrollToTop(content: CorePageContent, duration?: number): Promise<void> | false {
  return scrollTo(content, 0, 0, duration);
}

export function scrollToBottom(content: CorePageContent, duration = DURATION): Promise<void> | false {
  return findScroller(content) ? elementOf(content)!.scrollToBottom(duration) : false;
}

export function scrollToElement(
  content: CorePageContent,
  element: Element | undefined | null,
  scrollParentClass?: string,
): boolean {
  const scroll = (duration?: number, done?: () => void): boolean => {
    const position = getElementXY(element, undefined, scrollParentClass);

    return !!position && !!scrollTo(content, ...position, duration, done);
  };

  // What is drawn on the way may be higher or lower than the position assumed, so it is corrected at the end.
  return scroll(undefined, () => scroll(0));
}

export function scrollToElementBySelector(
  content: CorePageContent,
  selector: string,
  scrollParentClass?: string,
): boolean {
  return scrollToElement(content, elementOf(content)?.querySelector(selector), scrollParentClass);
}

/**
 * Scrolls a page for a key that was pressed on its title, as browsers do for keys inside the content: the title is
 * outside of it.
 */
export function scrollByKey(event: KeyboardEvent, page: Element): void {
  const scroller = [...page.querySelectorAll('ion-content')].map(findScroller).find(found => found);
  if (!scroller || event.ctrlKey || event.altKey || event.metaKey) {
    return;
  }
  const screen = 0.9 * scroller.clientHeight;
  const distance = {
    ArrowDown: LINE,
    ArrowUp: -LINE,
    PageDown: screen,
    PageUp: -screen,
    ' ': event.shiftKey ? -screen : screen,
    End: scroller.scrollHeight,
    Home: -scroller.scrollHeight,
  }[event.key];
  if (distance) {
    event.preventDefault();
    scroller.scrollBy(0, distance);
  }
}

function elementOf(content: CorePageContent): HTMLIonContentElement | undefined {
  return content instanceof HTMLElement
    ? content
    : (content as { el?: HTMLIonContentElement } | undefined)?.el;
}
