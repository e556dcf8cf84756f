import { convertToElement } from '@providers/utils/text/html';
import type { AddonQtypeDdPoint } from '../dd/picture';

/** The correct place of a marker, from the parameters of the site's script. */
export interface AddonQtypeDdDropZone {
  /** HTML. May be empty. */
  markertext: string;
  /** "circle", "rectangle" or "polygon". */
  shape: string;
  /** Whole numbers, in pixels of the picture in its natural size. */
  coords: string;
}

/** A zone for rendering on the picture. */
export interface AddonQtypeDdZone {
  /** HTML. It contains buttons that highlight the zone. */
  text: string;
  colour: string;
  /** The outline, for the `d` attribute of an SVG path. */
  outline: string;
  centre: AddonQtypeDdPoint;
}

type Shape = Pick<AddonQtypeDdZone, 'outline' | 'centre'>;
type IsInside = (x: number, y: number) => boolean;

const COLOURS = ['#FFFFFF', '#B0C4DE', '#DCDCDC', '#D8BFD8', '#87CEFA', '#DAA520', '#FFD700', '#F0E68C'];

/** Converts the coordinates of each shape. Returns undefined if it isn't on the picture. */
const SHAPES: Record<string, (coords: string, isInside: IsInside) => Shape | undefined> = {
  circle: (coords, isInside) => {
    const [x, y, r] = readNumbers(coords, /(\d+),(\d+);(\d+)/);

    return isInside(x - r, y - r)
      ? {
          outline: `M${x - r},${y} a${r},${r} 0 1,0 ${2 * r},0 a${r},${r} 0 1,0 ${-2 * r},0 z`,
          centre: { x, y },
        }
      : undefined;
  },
  rectangle: (coords, isInside) => {
    const [x, y, width, height] = readNumbers(coords, /(\d+),(\d+);(\d+),(\d+)/);

    return isInside(x + width, y + height)
      ? {
          outline: `M${x},${y} h${width} v${height} h${-width} z`,
          centre: { x: x + width / 2, y: y + height / 2 },
        }
      : undefined;
  },
  polygon: (coords, isInside) => {
    const points = coords
      .split(';')
      .map(point => readNumbers(point, /^(\d+),(\d+)$/))
      .filter(([x, y]) => isInside(x, y));
    const findMiddle = (axis: number): number => {
      const values = points.map(point => point[axis]);

      return (Math.min(...values) + Math.max(...values)) / 2;
    };

    return points.length > 2
      ? { outline: `M${points.join(' L')} z`, centre: { x: findMiddle(0), y: findMiddle(1) } }
      : undefined;
  },
};

/** Returns the zones that can be drawn on a picture of this size. */
export function drawZones(
  zones: AddonQtypeDdDropZone[],
  { width, height }: { width: number; height: number },
): AddonQtypeDdZone[] {
  return zones.flatMap(({ markertext, shape, coords }, index) => {
    const drawn = SHAPES[shape]?.(coords, (x, y) => x <= width && y <= height);

    return drawn
      ? [{ ...drawn, text: replaceLinks(markertext), colour: COLOURS[index % COLOURS.length] }]
      : [];
  });
}

/** Replaces links in a text with buttons that highlight the zone. */
function replaceLinks(html: string): string {
  const element = convertToElement(html);
  for (const link of element.querySelectorAll('a')) {
    const button = document.createElement('button');
    button.setAttribute('tappable', '');
    button.append(...link.childNodes);
    link.replaceWith(button);
  }

  return element.innerHTML;
}

/** Returns an empty list if the text doesn't match. Such a shape isn't drawn. */
function readNumbers(text: string, pattern: RegExp): number[] {
  return (pattern.exec(text) ?? []).slice(1).map(Number);
}
