import type { CoreTextDraft } from '@core/editor/providers/text-drafts';
import type { AddonModWorkshopFieldValues } from '../records';

/** What was put into the fields of one dimension, each with what it held before. */
type Changes = Record<string, [before: unknown, value: unknown]>;

/** What a reviewer has chosen and typed for a strategy, and not saved: also when the app is closed. */
export class AddonModWorkshopKeptValues {
  constructor(private readonly draft: CoreTextDraft) {}

  private get changes(): Changes[] {
    return this.draft.text ? JSON.parse(this.draft.text) : [];
  }

  /** Whether a field holds something by now that its reviewer hadn't seen, nor typed. */
  isOutdated(values: AddonModWorkshopFieldValues[]): boolean {
    return this.changes.some((change, index) =>
      Object.entries(change).some(([name, known]) => !known.includes(values[index]?.[name] ?? null)),
    );
  }

  /** Puts in again what was changed before. Untouched values follow the site. */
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

  async forget(): Promise<void> {
    this.draft.text = '';
    await this.draft.save();
  }
}
