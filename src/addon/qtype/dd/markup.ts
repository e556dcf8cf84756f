import { readWords } from '@providers/utils/text/html';
import type { AddonQtypeDdPicture } from './picture';
import type { AddonQtypeDdItem } from './question';

/** The number that follows a word in the classes of an element: 12 for "group" in "group12". */
export function readNumber(element: Element, word: string): number {
  const pattern = new RegExp(`^${word}(\\d+)$`);
  const numbers = [...element.classList].flatMap(name => pattern.exec(name)?.[1] ?? []);

  return numbers.length ? Number(numbers[0]) : NaN;
}

/**
 * Reads the items where they are at home.
 *
 * @param countPlaces For a group. There are as many of an unlimited item.
 */
export function readItems(area: Element, countPlaces: (group: number) => number): AddonQtypeDdItem[] {
  return [...area.querySelectorAll('.draghome')].map(home => {
    const group = readNumber(home, 'group');
    const isPicture = home.matches('img');

    return {
      choice: readNumber(home, 'choice'),
      group,
      count: home.classList.contains('infinite') ? countPlaces(group) : 1,
      text: isPicture ? home.outerHTML : home.innerHTML,
      isPicture,
      label: readLabel(home),
    };
  });
}

/** What readers hear of an item, which may be a picture. */
export function readLabel(home: Element): string {
  const pictures = home.matches('img') ? [home] : [...home.querySelectorAll('img')];

  return (
    readWords(home.innerHTML, true) || pictures.map(picture => picture.getAttribute('alt') ?? '').join(' ')
  );
}

/** Reads the picture on which the items are put. */
export function readPicture(area: Element, address?: string): AddonQtypeDdPicture {
  const image = area.querySelector('.dropbackground');
  const src = image?.getAttribute('src') || address;
  if (!src) {
    throw new Error('There is no picture.');
  }

  return { src, alt: image?.getAttribute('alt') ?? '' };
}

/** Gives a part without which the question can't be answered. */
export function findPart(element: Element, selector: string): Element {
  const part = element.querySelector(selector);
  if (!part) {
    throw new Error(`There is no ${selector}.`);
  }

  return part;
}
