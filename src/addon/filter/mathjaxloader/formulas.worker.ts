import 'katex/contrib/mhchem';
import katex from 'katex';
import type { Formula } from './formula';

// Renders formulas in the background, so that the app stays responsive. In some formulas, a few characters stand for
// millions.

/** Maximum number of rendered characters in a text. Their layout is computed by the page, which is blocked meanwhile. */
const MOST_SIGNS = 20_000;
/** In ems. */
const LARGEST_SIZE = 100;

self.addEventListener('message', ({ data }: MessageEvent<Formula[]>) => {
  // Macros defined in one formula also apply to the others in the same text.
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
