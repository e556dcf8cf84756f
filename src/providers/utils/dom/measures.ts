const SIDES = { width: ['Left', 'Right'], height: ['Top', 'Bottom'] } as const;

export interface Surround {
  padding?: boolean;
  margin?: boolean;
  border?: boolean;
}

/**
 * The width or height of an element, plus its margins, borders or padding on request; or, for the inner size, minus them.
 */
export function getElementMeasure(
  element: any,
  side: 'width' | 'height',
  { padding, margin, border }: Surround = {},
  innerMeasure?: boolean,
): number {
  const name = side === 'width' ? 'Width' : 'Height';
  const measure: number = element[`offset${name}`] || element[side] || element[`client${name}`] || 0;
  const style = getComputedStyle(element);
  const surround = SIDES[side]
    .flatMap(edge => [
      padding ? style[`padding${edge}`] : '',
      margin ? style[`margin${edge}`] : '',
      border ? style[`border${edge}Width`] : '',
    ])
    .reduce((sum, size) => sum + toPixels(size), 0);

  return innerMeasure ? Math.max(measure - surround, 0) : measure + surround;
}

export function getComputedStyleMeasure(style: CSSStyleDeclaration, measure: string): number {
  return toPixels(style[measure as keyof CSSStyleDeclaration] as string);
}

/** Converts a size to a CSS value; an empty string if it isn't a valid size. */
export function formatPixelsSize(size: number | string | undefined): string {
  if (typeof size === 'string' && /px|%|^(?:auto|initial)$/.test(size)) {
    return size;
  }

  const pixels = parseInt(String(size), 10);

  return Number.isNaN(pixels) ? '' : `${pixels}px`;
}

/**
 * The position of an element inside its nearest ancestor whose class contains the given text; by default, inside the
 * page's scrolling content.
 */
export function getElementXY(
  container: Element | undefined | null,
  selector?: string,
  positionParentClass?: string,
): [left: number, top: number] | null {
  const element = selector ? container?.querySelector(selector) : container;
  if (!element) {
    return null;
  }

  const { left, top } = element.getBoundingClientRect();
  const parent = findPositionParent(element, positionParentClass);
  const origin = parent?.getBoundingClientRect();

  return [
    left + element.clientLeft - element.scrollLeft + contentOffset(parent, origin?.left, 'Left'),
    top + element.clientTop - element.scrollTop + contentOffset(parent, origin?.top, 'Top'),
  ];
}

/**
 * Whether the middle of an element is above the scrolling element (or the window, if there is none) or below the window.
 */
export function isElementOutsideOfScreen(
  scrollElement: Element | undefined | null,
  element: Element,
): boolean {
  const { top, bottom } = element.getBoundingClientRect();
  const middle = Math.round((top + bottom) / 2);

  return middle > window.innerHeight || middle < (scrollElement?.getBoundingClientRect().top ?? 0);
}

function toPixels(size: string): number {
  return parseInt(size, 10) || 0;
}

function findPositionParent(element: Element, positionParentClass?: string): Element | null | undefined {
  const parent = element.parentElement?.closest(
    positionParentClass
      ? `[class*="${CSS.escape(positionParentClass)}"]`
      : '[class*="scroll-content"], ion-content',
  );

  // The element that scrolls is inside the shadow root of `ion-content`.
  return parent?.localName === 'ion-content' ? parent.shadowRoot?.querySelector('.inner-scroll') : parent;
}

function contentOffset(
  parent: Element | null | undefined,
  start: number | undefined,
  edge: 'Left' | 'Top',
): number {
  if (!parent || start === undefined) {
    return edge === 'Left' ? window.scrollX : window.scrollY;
  }

  return parent[`scroll${edge}`] - parent[`client${edge}`] - start;
}
