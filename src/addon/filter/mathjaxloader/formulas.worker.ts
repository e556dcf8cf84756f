import 'katex/contrib/mhchem';
import katex from 'katex';
import type { Formula } from './formula';

// Draws formulas, so that the app goes on meanwhile. Of some, a few signs stand for millions.

/** How many signs of a text are drawn. They have to be laid out by the page, which stands still then. */
const MOST_SIGNS = 20_000;
/** In ems. */
const LARGEST_SIZE = 100;

self.addEventListener('message', ({ data }: MessageEvent<Formula[]>) => {
  // What one formula defines holds for the others of its text.
  const macros = {};
  let signs = 0;
  const drawn = data.map(({ tex, isDisplay }) => {
    if (signs > MOST_SIGNS) {
      return undefined;
    }
    try {
      const html = katex.renderToString(tex, { displayMode: isDisplay, macros, maxSize: LARGEST_SIZE });
      signs += html.split('</m').length;

      return signs > MOST_SIGNS ? undefined : html;
    } catch {
      return undefined;
    }
  });
  self.postMessage(drawn);
});
