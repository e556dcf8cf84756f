import type { CoreTextDraft } from '@core/editor/providers/text-drafts';
import type { AddonModWorkshopFieldValues } from '../records';

/** What a reviewer has chosen and typed for a strategy, and not saved: also when the app is closed. */
export class AddonModWorkshopKeptValues {
  constructor(private readonly draft: CoreTextDraft) {}

  /** Puts in again what was changed before. What nobody had touched follows the site. */
  restore(values: AddonModWorkshopFieldValues[]): void {
    const changes: AddonModWorkshopFieldValues[] = this.draft.text ? JSON.parse(this.draft.text) : [];
    values.forEach((value, index) => Object.assign(value, changes[index]));
  }

  keep(originals: AddonModWorkshopFieldValues[], values: AddonModWorkshopFieldValues[]): void {
    const changes = values.map((value, index) =>
      Object.fromEntries(Object.entries(value).filter(([name, one]) => one !== originals[index]?.[name])),
    );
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
