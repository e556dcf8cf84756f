import type { AddonMessagesConversationMember, AddonMessagesMembersPage } from '../records';

/** People whom a site lists page by page. */
export class AddonMessagesPeoplePages<T extends AddonMessagesConversationMember> {
  people: T[] = [];
  canLoadMore = false;
  loadMoreError = false;
  /** Whether there is nothing to show, because it couldn't be loaded. */
  hasFailed = false;

  /** Only what was asked for last is shown. */
  private lastFetch = 0;

  /**
   * @param readPage Is told how many people are known already.
   * @param tellFailure Tells the user of a failure.
   */
  constructor(
    private readonly readPage: (limitFrom: number) => Promise<AddonMessagesMembersPage>,
    private readonly tellFailure: (error: unknown) => void,
  ) {}

  /** Reads the first page in place of all. Never fails. */
  async refresh(): Promise<void> {
    try {
      await this.fetch([]);
    } catch (error) {
      this.hasFailed = !this.people.length;
      this.tellFailure(error);
    }
  }

  /** Reads one page more. Never fails. */
  async loadMore(done?: () => void): Promise<void> {
    try {
      await this.fetch(this.people);
    } catch (error) {
      this.loadMoreError = true;
      this.tellFailure(error);
    }
    done?.();
  }

  private async fetch(known: T[]): Promise<void> {
    const fetch = ++this.lastFetch;
    const page = await this.readPage(known.length);
    if (fetch === this.lastFetch) {
      // A new person at the top moves others to the next page, where they would come a second time.
      const ids = new Set(known.map(({ id }) => id));
      this.people = [...known, ...(page.members as T[]).filter(({ id }) => !ids.has(id))];
      this.canLoadMore = page.canLoadMore;
      this.hasFailed = this.loadMoreError = false;
    }
  }
}
