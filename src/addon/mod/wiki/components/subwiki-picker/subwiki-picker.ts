import { Component, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';
import {
  AddonModWikiSubwiki,
  AddonModWikiSubwikiEntry,
  AddonModWikiSubwikiGrouping,
  isSameSubwiki,
} from '../../providers/subwikis';

/** A popover with the subwikis of a wiki. Its result is the chosen one. */
@Component({
  selector: 'addon-mod-wiki-subwiki-picker',
  templateUrl: './subwiki-picker.html',
  imports: [PAGE_PARTS],
})
export class AddonModWikiSubwikiPickerComponent {
  private readonly overlay = inject<CoreModalRef<AddonModWikiSubwikiEntry>>(CoreModalRef);
  private readonly params = inject(CoreNavParams);

  readonly subwikis: AddonModWikiSubwikiGrouping[] = this.params.get('subwikis');
  readonly currentSubwiki?: AddonModWikiSubwiki = this.params.get('currentSubwiki');

  isSubwikiSelected(entry: AddonModWikiSubwikiEntry): boolean {
    return !!this.currentSubwiki && isSameSubwiki(entry, this.currentSubwiki);
  }

  /** Whether the user can open a subwiki. One without pages can only be opened by users who may write there. */
  canOpen({ id, canedit }: AddonModWikiSubwikiEntry): boolean {
    return id > 0 || !!canedit;
  }

  openSubwiki(entry: AddonModWikiSubwikiEntry): void {
    if (this.canOpen(entry)) {
      void this.overlay.dismiss(entry);
    }
  }
}
