import type { AddonModDataContent } from '../../site-functions';
import { readNumber } from '../numbers';

/** A position, in degrees north and east. */
export interface AddonModDataPosition {
  north: number;
  east: number;
}

/** Returns undefined if the entry has no position. If only one number is missing, it counts as 0. */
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
