import type { CoreTextDraft } from '@core/editor/providers/text-drafts';
import type { AddonModWorkshopFieldValues } from '../records';

/** The changed values of one dimension, each with the earlier value. */
type Changes = Record<string, [before: unknown, value: unknown]>;

/** Keeps the unsaved values of an assessment, even if the app is closed. */
export class AddonModWorkshopKeptValues {
  constructor(readonly draft: CoreTextDraft) {}

  private get changes(): Changes[] {
    return this.draft.text ? JSON.parse(this.draft.text) : [];
  }

  /** Whether a field has a newer value, which the reviewer hasn't seen or typed. */
  isOutdated(values: AddonModWorkshopFieldValues[]): boolean {
    return this.changes.some((change, index) =>
      Object.entries(change).some(([name, known]) => !known.includes(values[index]?.[name] ?? null)),
    );
  }

  /** Restores the changed values. The others keep the values from the site. */
  restore(values: AddonModWorkshopFieldValues[]): void {
    const { changes } = this;
    values.forEach((value, index) => {
      for (const [name, [, kept]] of Object.entries(changes[index] ?? {})) {
        value[name] = kept;
      }
    });
  }

  keep(originals: AddonModWorkshopFieldValues[], values: AddonModWorkshopFieldValues[]): void {
    const changes = values.map((value, index): Changes => {
      const original = originals[index] ?? {};
      const changed = Object.entries(value).filter(([name, one]) => one !== original[name]);

      return Object.fromEntries(changed.map(([name, one]) => [name, [original[name] ?? null, one]]));
    });
    const text = changes.some(change => Object.keys(change).length) ? JSON.stringify(changes) : '';
    if (text !== this.draft.text) {
      this.draft.text = text;
    }
  }

  forget(): Promise<void> {
    return this.draft.end();
  }
}
