import type { AddonModDataContent } from '../../site-functions';
import { readNumber } from '../numbers';

/** Where something is, in degrees north and east. */
export interface AddonModDataPosition {
  north: number;
  east: number;
}

/** Nothing for an entry without a position. A number that is missing counts as 0. */
export function readPosition(value?: AddonModDataContent): AddonModDataPosition | undefined {
  const north = readNumber(value?.content);
  const east = readNumber(value?.content1);

  return north === undefined && east === undefined ? undefined : { north: north ?? 0, east: east ?? 0 };
}

export function formatLatLong({ north, east }: AddonModDataPosition): string {
  const latitude = `${Math.abs(north).toFixed(4)}°${north < 0 ? 'S' : 'N'}`;
  const longitude = `${Math.abs(east).toFixed(4)}°${east < 0 ? 'W' : 'E'}`;

  return `${latitude} ${longitude}`;
}
