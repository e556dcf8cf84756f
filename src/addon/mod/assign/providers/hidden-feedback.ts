import type { CoreSite } from '@classes/site';
import type { AddonModAssignSavePluginData } from '../site-functions';
import { AddonModAssignReads } from './reads';
import type { AddonModAssignWorkPlace } from './work-place';

// In a marking workflow, and for anonymous students, sites may return feedback only after its release, even to its author.
// So the device stores the sent feedback, and the grader can continue editing it.

interface HiddenFeedback {
  /** The time at which the site received the grade with it: Unix seconds. */
  time: number;
  plugindata: AddonModAssignSavePluginData;
}

/** @param known The time of the last grade that the grader knew. Feedback sent with that grade is still valid. */
export async function keepHiddenFeedback(
  site: CoreSite,
  place: AddonModAssignWorkPlace,
  { time, plugindata }: HiddenFeedback,
  known: number,
): Promise<void> {
  const all = { ...(await getHiddenFeedback(site, place, known)), ...plugindata };
  await site.setLocalSiteConfig(getName(place), JSON.stringify({ time, plugindata: all }));
}

/** @param time The time of the site's last grade. If another teacher has given it, its feedback is unknown. */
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
