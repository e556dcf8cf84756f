/** The separator between the chosen options in the content of an entry. */
const SEPARATOR = '##';

/** Returns the options of a field. The setting has one on each line. */
export function readOptions(setting = ''): string[] {
  return setting.split(/\r?\n/).filter(option => option);
}

export function joinChoices(chosen: readonly string[] = []): string {
  return chosen.join(SEPARATOR);
}

export function splitChoices(content?: string | null): string[] {
  return content ? content.split(SEPARATOR) : [];
}

/** Removes the carriage return that older entries have after an option. */
export function cleanChoice(content?: string | null): string {
  return content?.replace(/\r$/, '') ?? '';
}
