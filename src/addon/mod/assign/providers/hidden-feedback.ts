import type { CoreSite } from '@classes/site';
import type { AddonModAssignSavePluginData } from '../site-functions';
import { AddonModAssignReads } from './reads';
import type { AddonModAssignWorkPlace } from './work-place';

// In a marking workflow, sites hide feedback until it is released, also from its author. So the device keeps what it has sent, and
// a grader can go on with their own words.

interface HiddenFeedback {
  /** When the site got the grade with it: Unix seconds. */
  time: number;
  plugindata: AddonModAssignSavePluginData;
}

/** @param known When the site got the last grade that its grader knew. What was sent with that still stands. */
export async function keepHiddenFeedback(
  site: CoreSite,
  place: AddonModAssignWorkPlace,
  { time, plugindata }: HiddenFeedback,
  known: number,
): Promise<void> {
  const all = { ...(await getHiddenFeedback(site, place, known)), ...plugindata };
  await site.setLocalSiteConfig(getName(place), JSON.stringify({ time, plugindata: all }));
}

/** @param time When the site got its last grade. If somebody else gave it, the feedback isn't known. */
export async function getHiddenFeedback(
  site: CoreSite,
  place: AddonModAssignWorkPlace,
  time?: number,
): Promise<AddonModAssignSavePluginData | undefined> {
  const kept: HiddenFeedback | null = JSON.parse(await site.getLocalSiteConfig(getName(place), 'null'));

  return kept && kept.time === time ? kept.plugindata : undefined;
}

function getName({ assignid, userid }: AddonModAssignWorkPlace): string {
  return `${AddonModAssignReads.COMPONENT}:hiddenfeedback:${assignid}:${userid}`;
}
