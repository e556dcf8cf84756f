import type { CoreEditorOfflineProvider } from '../../providers/editor-offline';

/** Milliseconds between two saves while the user is typing. */
const SAVE_INTERVAL = 3000;

/** Identifies the field: context level, instance id, element id, and further values. */
export type EditorField = [string, number, string, Record<string, unknown>?];

/** A text that was typed earlier and never sent. */
export interface FoundDraft {
  text: string;
  /** Whether the field's text has changed since the draft was written. */
  isOutdated: boolean;
}

/**
 * The draft of one field while the user is typing. The database processes requests in order, so a text that is still
 * being saved is also deleted at the end of its form.
 */
export class EditorDraft {
  /** The text of the field without the user's changes. */
  private original = '';
  /** The text that was found or typed last. */
  private text = '';
  private unsaved?: string;
  private timer?: ReturnType<typeof setTimeout>;

  /** @param saved Called each time the text has been saved. */
  constructor(
    private readonly store: CoreEditorOfflineProvider,
    private readonly field: EditorField,
    private readonly siteId: string,
    private readonly saved: () => void,
  ) {}

  /** Looks for an earlier draft, when the page has set the field's text. */
  async find(text: string): Promise<FoundDraft | undefined> {
    this.original = text;
    this.text = '';
    this.drop();
    const draft = await this.store.findDraft(...this.name, this.siteId);
    if (!draft) {
      return undefined;
    }
    // The user may have started typing meanwhile.
    this.text ||= draft.drafttext;
    // Some pages set the field's text only after the page is shown.
    const isOutdated = !['', draft.originaltext, draft.drafttext].includes(text);
    // Also if it is outdated: otherwise nobody would be asked about the newer text after the app was closed once more.
    this.original = draft.originaltext;

    return { text: draft.drafttext, isOutdated };
  }

  change(text: string): void {
    this.text = text;
    this.unsaved = text;
    this.timer ??= setTimeout(() => void this.save(), SAVE_INTERVAL);
  }

  /** Saves unsaved changes. */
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
      // Don't show "Draft saved". The next change, and leaving the page, try again.
      this.unsaved ??= text;
    }
  }

  /** Deletes the stored text while the outbox has it, and stores it again if it comes back. */
  async setInOutbox(isThere: boolean): Promise<void> {
    this.unsaved = isThere ? '' : this.text;
    await this.save();
  }

  /** Deletes the draft, because the text was sent or discarded. */
  async end(text: string): Promise<void> {
    this.original = text;
    this.text = '';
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
