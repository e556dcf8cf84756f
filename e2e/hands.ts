import { Locator, Page, expect } from '@playwright/test';
import { setTimeout as wait } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';

type ClickOptions = Parameters<Locator['click']>[0];
type FillOptions = Parameters<Locator['fill']>[1];

/** A place on the page, and how far the mouse moves while it presses there. */
interface Spot {
  x: number;
  y: number;
  move: number;
}

/** People look at something before they press it. What appears meanwhile may push it aside. */
const LOOK = 300;
/** How long the button of the mouse is down, and how long it is up during a double click. */
const PRESS = 100;
/** How long a key is down. */
const KEY = { delay: 20 };
/** People paste longer texts. */
const LONGEST_TYPED = 200;

/** Playwright's own function. */
let clickAtOnce: Locator['click'] | undefined;

/**
 * Lets `click`, `dblclick` and `fill` use the mouse and the keyboard as people do. Playwright itself presses for no time at
 * all, and sets the text of a field at once: that hides what goes wrong while somebody presses or types.
 *
 * @param page Any page. From now on, this applies to all pages of the process.
 */
export function useHands(page: Page): void {
  const locators: Locator = Object.getPrototypeOf(page.locator('html'));
  clickAtOnce ??= locators.click;
  Object.assign(locators, { click, dblclick, fill });
}

async function click(this: Locator, options?: ClickOptions): Promise<void> {
  await (options?.trial || options?.force ? clickAtOnce!.call(this, options) : press(this, 1, options));
}

/** The second click falls on whatever the first one has opened. */
async function dblclick(this: Locator, options?: ClickOptions): Promise<void> {
  await press(this, 2, options);
}

async function fill(this: Locator, text: string, options?: FillOptions): Promise<void> {
  const { keyboard } = this.page();
  const isDate = await this.evaluate(field => field.matches('[type^=date]'), null, options);
  // In a date, typing begins in the part that was clicked: the month is at the left.
  await press(this, 1, isDate ? { ...options, position: { x: 3, y: 3 } } : options);
  await keyboard.press('ControlOrMeta+A', KEY);
  if (!text) {
    await keyboard.press('Delete', KEY);
  } else if (text.length > LONGEST_TYPED) {
    await paste(this, text);
  } else {
    await typeLines(this.page(), isDate ? toDateKeys(text) : text);
  }
}

async function press(target: Locator, times: number, options?: ClickOptions): Promise<void> {
  const { mouse } = target.page();
  const { x, y, move } = await moveTo(target, options);
  for (let clickCount = 1; clickCount <= times; clickCount++) {
    await mouse.move(x, y);
    await mouse.down({ clickCount });
    await wait(PRESS / 2);
    await mouse.move(x + move, y);
    await wait(PRESS / 2);
    await mouse.up({ clickCount });
    if (clickCount < times) {
      await wait(PRESS);
    }
  }
}

/** Moves the mouse to an element that can be clicked, and waits until it stands still there. */
async function moveTo(target: Locator, options?: ClickOptions): Promise<Spot> {
  let before: Spot | undefined;
  for (;;) {
    await expect(target).toBeEnabled(options);
    await target.hover(options);
    const spot = await findSpot(target, options);
    if (spot && isDeepStrictEqual(spot, before)) {
      return spot;
    }
    before = spot;
    await wait(LOOK);
  }
}

/** Returns where people press an element, or `undefined` if it is gone. */
async function findSpot(target: Locator, options?: ClickOptions): Promise<Spot | undefined> {
  const { x, y, move } = await target.evaluate(findMiddle, null, options);
  const box = await target.boundingBox(options);
  if (!box) {
    return undefined;
  }
  const inside = options?.position ?? { x: x * box.width, y: y * box.height };

  return { x: box.x + inside.x, y: box.y + inside.y, move };
}

/**
 * Runs in the page. Returns the middle of what can be seen of an element, as parts of its width and height. If it has
 * several lines, such as a link, that is the middle of the first one.
 */
function findMiddle(element: Element): Spot {
  const box = element.getBoundingClientRect();
  const line = [...element.getClientRects()].find(({ width, height }) => width > 1 && height > 1) ?? box;
  const x = (Math.max(line.left, 0) + Math.min(line.right, innerWidth)) / 2;
  const y = (Math.max(line.top, 0) + Math.min(line.bottom, innerHeight)) / 2;
  // From 4 pixels on, browsers drag pictures, and links on every web page.
  const move = element.closest('a[href]') ? 2 : 5;

  return { x: (x - box.left) / box.width, y: (y - box.top) / box.height, move };
}

/** Returns the keys for a date in English (US), such as "04102027" or "041020270930a". */
function toDateKeys(value: string): string {
  const [year, month, day, hour, minute] = value.split(/\D/);
  const time =
    hour && `${String(Number(hour) % 12 || 12).padStart(2, '0')}${minute}${Number(hour) < 12 ? 'a' : 'p'}`;

  return `${month}${day}${year}${time ?? ''}`;
}

async function typeLines({ keyboard }: Page, text: string): Promise<void> {
  for (const [index, line] of text.split('\n').entries()) {
    if (index) {
      // In a conversation, Enter alone would send the first line.
      await keyboard.press('Shift+Enter', KEY);
    }
    await keyboard.type(line, KEY);
  }
}

/** Copies a text, and pastes it into the field that has the focus. */
async function paste(field: Locator, text: string): Promise<void> {
  await field.evaluate((_, copied) => {
    const copy = (event: ClipboardEvent): void => {
      event.clipboardData!.setData('text/plain', copied);
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    window.addEventListener('copy', copy, { capture: true, once: true });
  }, text);
  await field.page().keyboard.press('ControlOrMeta+C', KEY);
  await field.page().keyboard.press('ControlOrMeta+V', KEY);
}
