import { Component, inject } from '@angular/core';
import { CoreModalHeaderComponent } from '@components/modal-header/modal-header';
import { PAGE_PARTS } from '@components/page-parts';
import { compareTexts } from '@providers/lang/lists';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';
import type { AddonModWikiPageListEntry } from '../../site-functions';

/** A page on the map. One that waits on the device has no id. */
export type AddonModWikiMapEntry = Pick<AddonModWikiPageListEntry, 'title'> &
  Partial<AddonModWikiPageListEntry>;

/** What was chosen: a page, or the place in the stack of pages where the wiki was entered. */
export type AddonModWikiMapChoice =
  { type: 'page'; goto: AddonModWikiMapEntry } | { type: 'home'; goto: number };

interface Letter {
  /** The letter. */
  label: string;
  pages: AddonModWikiMapEntry[];
}

/** The pages of a subwiki by their first letters, in a modal that closes with a choice. */
@Component({
  selector: 'page-addon-mod-wiki-map',
  templateUrl: './map.html',
  imports: [CoreModalHeaderComponent, PAGE_PARTS],
})
export class AddonModWikiMapPage {
  private readonly modal = inject<CoreModalRef<AddonModWikiMapChoice>>(CoreModalRef);
  private readonly params = inject(CoreNavParams);

  readonly moduleId: number = this.params.get('moduleId');
  readonly courseId: number = this.params.get('courseId');
  readonly selected?: number = this.params.get('selected');
  readonly homeView?: number = this.params.get('homeView');
  readonly map = constructMap(this.params.get('pages') ?? []);

  goToPage(page: AddonModWikiMapEntry): void {
    void this.modal.dismiss({ type: 'page', goto: page });
  }

  goToWikiHome(): void {
    void this.modal.dismiss({ type: 'home', goto: this.homeView! });
  }
}

function constructMap(pages: AddonModWikiMapEntry[]): Letter[] {
  const { lang } = document.documentElement;
  // "É" stands among the pages of "E", where the language doesn't tell them apart.
  const letters = new Intl.Collator(lang || undefined, { sensitivity: 'base' });
  const map: Letter[] = [];
  for (const page of pages.toSorted((a, b) => compareTexts(a.title.trim(), b.title.trim()))) {
    const [initial = ''] = page.title.trim();
    const last = map.at(-1);
    if (last && letters.compare(last.label, initial) === 0) {
      last.pages.push(page);
    } else {
      const [plain = ''] = initial.normalize('NFD');
      const letter = letters.compare(plain, initial) === 0 ? plain : initial;
      map.push({ label: letter.toLocaleUpperCase(lang || undefined), pages: [page] });
    }
  }

  return map;
}
