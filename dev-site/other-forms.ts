import type { Controls } from './controls';

/**
 * Writes the lists, numbers and flags of an answer in another form, as the scripts of some sites do.
 *
 * @param isPart Whether the value is only a part of an answer. A whole one is never missing.
 */
export function changeForms(value: unknown, controls: Controls, isPart = false): unknown {
  if (Array.isArray(value)) {
    const items = value.map(item => changeForms(item, controls, true));
    if (controls.lists === 'record') {
      // There is a gap in the numbering, as after an item was removed.
      return Object.fromEntries(items.map((item, i) => [i && i + 1, item]));
    }

    if (items.length || !controls.lists) {
      return items;
    }

    return controls.lists === 'null' ? null : isPart ? undefined : items;
  }
  if (value && typeof value === 'object') {
    return Object.fromEntries(
      Object.entries(value).map(([name, item]) => [name, changeForms(item, controls, true)]),
    );
  }
  if (!controls.values || !['boolean', 'number'].includes(typeof value)) {
    return value;
  }
  if (controls.values === 'numbers') {
    return Number(value);
  }

  return value === false ? '' : String(Number(value));
}
