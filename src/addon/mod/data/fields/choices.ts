/** Stands between the chosen options in what an entry holds. */
const SEPARATOR = '##';

/** The options of a field: each stands on a line of its own in its settings. */
export function readOptions(setting = ''): string[] {
  return setting.split(/\r?\n/).filter(option => option);
}

export function joinChoices(chosen: readonly string[] = []): string {
  return chosen.join(SEPARATOR);
}

export function splitChoices(content?: string | null): string[] {
  return content ? content.split(SEPARATOR) : [];
}

/** Older entries have the end of the line on which the option stood. */
export function cleanChoice(content?: string | null): string {
  return content?.replace(/\r$/, '') ?? '';
}
