import type { CoreEditorOfflineProvider } from '../../providers/editor-offline';

/** How often a text is stored while somebody writes, in milliseconds. */
const SAVE_INTERVAL = 3000;

/** What names the field: context level and instance, element, and what else tells it apart. */
export type EditorField = [string, number, string, Record<string, unknown>?];

/** What was written before and never sent. */
export interface FoundDraft {
  text: string;
  /** Whether the field holds a text that its writer hasn't seen. */
  isOutdated: boolean;
}

/**
 * The draft of one field, while somebody writes there. The database does everything in the order in which it is asked, so
 * that no text that is just being stored comes back after the end of its form.
 */
export class EditorDraft {
  /** What the field holds without the user's changes. */
  private original = '';
  private unsaved?: string;
  private timer?: ReturnType<typeof setTimeout>;

  /** @param saved Runs each time that the text has been stored. */
  constructor(
    private readonly store: CoreEditorOfflineProvider,
    private readonly field: EditorField,
    private readonly siteId: string,
    private readonly saved: () => void,
  ) {}

  /** Looks for what was written before, when the field has got a text from its page. */
  async find(text: string): Promise<FoundDraft | undefined> {
    this.original = text;
    this.drop();
    const draft = await this.store.findDraft(...this.name, this.siteId);
    if (!draft) {
      return undefined;
    }
    // Some pages fill their fields only after they are on screen.
    const isOutdated = !['', draft.originaltext, draft.drafttext].includes(text);
    if (!isOutdated) {
      this.original = draft.originaltext;
    }

    return { text: draft.drafttext, isOutdated };
  }

  change(text: string): void {
    this.unsaved = text;
    this.timer ??= setTimeout(() => void this.save(), SAVE_INTERVAL);
  }

  /** Stores what hasn't been stored yet. */
  async save(): Promise<void> {
    const text = this.unsaved;
    this.drop();
    if (text === undefined) {
      return;
    }
    try {
      if (text && text !== this.original) {
        await this.store.saveDraft(...this.name, text, this.siteId, this.original);
        this.saved();
      } else {
        await this.store.deleteDraft(...this.name, this.siteId);
      }
    } catch {
      // Don't say "Draft saved". The next change tries again, and so does leaving the page.
      this.unsaved ??= text;
    }
  }

  /** The text was sent, or given up. */
  async end(text: string): Promise<void> {
    this.original = text;
    this.drop();
    await this.store.deleteDraft(...this.name, this.siteId);
  }

  private drop(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.unsaved = undefined;
  }

  private get name(): Required<EditorField> {
    const [contextLevel, contextInstanceId, elementId, extraParams = {}] = this.field;

    return [contextLevel, contextInstanceId, elementId, extraParams];
  }
}
