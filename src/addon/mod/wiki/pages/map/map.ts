import { Component, inject } from '@angular/core';
import { CoreModalHeaderComponent } from '@components/modal-header/modal-header';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreGraduallyPipe } from '@pipes/gradually';
import { getInitial, haveSameInitial } from '@providers/lang/initials';
import { compareTexts } from '@providers/lang/lists';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';
import type { AddonModWikiPageListEntry } from '../../site-functions';

/** A page on the map. Unsent pages have no id. */
export type AddonModWikiMapEntry = Pick<AddonModWikiPageListEntry, 'title'> &
  Partial<AddonModWikiPageListEntry>;

/** The result: a page, or the index of the first page of the wiki in the navigation stack. */
export type AddonModWikiMapChoice =
  { type: 'page'; goto: AddonModWikiMapEntry } | { type: 'home'; goto: number };

interface Letter {
  /** The first letter. */
  label: string;
  pages: AddonModWikiMapEntry[];
}

/** A modal with the pages of a subwiki, grouped by first letter. */
@Component({
  selector: 'page-addon-mod-wiki-map',
  templateUrl: './map.html',
  imports: [CoreGraduallyPipe, CoreModalHeaderComponent, PAGE_PARTS],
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
  const map: Letter[] = [];
  for (const page of pages.toSorted((a, b) => compareTexts(a.title.trim(), b.title.trim()))) {
    const last = map.at(-1);
    if (last && haveSameInitial(last.label, page.title)) {
      last.pages.push(page);
    } else {
      map.push({ label: getInitial(page.title), pages: [page] });
    }
  }

  return map;
}
