import { Component, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';
import { CoreSitesProvider } from '@providers/sites';
import { listBrowseModes } from '../../providers/browse-modes';
import type { AddonModGlossaryBrowseMode } from '../../providers/glossary';

/** A popover to choose the order of the entries. Its result is the chosen one. */
@Component({
  selector: 'addon-mod-glossary-mode-picker-popover',
  templateUrl: './mode-picker.html',
  imports: [PAGE_PARTS],
})
export class AddonModGlossaryModePickerPopoverComponent {
  private readonly overlay = inject<CoreModalRef<AddonModGlossaryBrowseMode>>(CoreModalRef);
  private readonly params = inject(CoreNavParams);

  readonly modes = listBrowseModes(
    this.params.get('browsemodes'),
    inject(CoreSitesProvider).getCurrentSite()!,
  );
  readonly selectedMode: AddonModGlossaryBrowseMode | '' = this.params.get('selectedMode') ?? '';

  modePicked(_event: Event, key: AddonModGlossaryBrowseMode): boolean {
    void this.overlay.dismiss(key);

    return true;
  }
}
