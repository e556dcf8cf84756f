import { cdp } from 'vitest/browser';

/** @param timezoneId Empty for that of the machine. */
export async function setTimeZone(timezoneId: string): Promise<void> {
  await (cdp() as any).send('Emulation.setTimezoneOverride', { timezoneId });
}
