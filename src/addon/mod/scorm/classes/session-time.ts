/** Adds two times in the format of packages: hours, minutes and seconds, with an optional fraction ("0100:59:59.5"). */
export function addTime(first: string, second: string): string {
  return writeTime(readTime(first) + readTime(second));
}

/** Converts milliseconds to the format of packages. */
export function writeTimespan(milliseconds: number): string {
  return writeTime(Math.round(milliseconds / 10));
}

function writeTime(hundredths: number): string {
  const seconds = Math.floor(hundredths / 100);
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60];
  const time = parts.map(pad).join(':');

  return hundredths % 100 ? `${time}.${pad(hundredths % 100)}` : time;
}

/** Returns hundredths of a second, or 0 if the text isn't a time. */
function readTime(time: string): number {
  const [, hours, minutes, seconds, fraction = ''] = /^(\d+):(\d+):(\d+)(?:\.(\d*))?$/.exec(time) ?? [];

  return hours
    ? ((Number(hours) * 60 + Number(minutes)) * 60 + Number(seconds)) * 100 +
        Number(fraction.padEnd(2, '0').slice(0, 2))
    : 0;
}

function pad(part: number): string {
  return String(part).padStart(2, '0');
}
