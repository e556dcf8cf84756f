import { Component, EventEmitter, Input, OnInit, Output, inject } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFilterProvider } from '@core/filter/providers/filter';
import { CoreSiteListEntry, CoreSitesProvider } from '@providers/sites';

/** Lets the user choose one of the stored sites. */
@Component({
  selector: 'core-site-picker',
  templateUrl: './site-picker.html',
  imports: [IonItem, IonSelect, IonSelectOption, TranslatePipe],
})
export class CoreSitePickerComponent implements OnInit {
  /** The id of the site that is selected at first. */
  @Input() initialSite?: string;
  /** Emits the id of the selected site. */
  @Output() readonly siteSelected = new EventEmitter<string>();

  protected selectedSite?: string;
  protected sites: { id: string; fullNameAndSiteName: string }[] = [];

  private readonly filter = inject(CoreFilterProvider);
  private readonly sitesProvider = inject(CoreSitesProvider);

  async ngOnInit(): Promise<void> {
    this.selectedSite = this.initialSite;
    const sites = await this.sitesProvider.getSortedSites();
    this.sites = await Promise.all(
      sites.map(async site => ({ id: site.id, fullNameAndSiteName: await this.getLabel(site) })),
    );
  }

  protected select(siteId: string): void {
    this.selectedSite = siteId;
    this.siteSelected.emit(siteId);
  }

  private async getLabel({ id, fullName, siteName }: CoreSiteListEntry): Promise<string> {
    const options = { clean: true, singleLine: true, filter: false };

    return `${fullName} (${await this.filter.formatText(siteName, options, [], id)})`;
  }
}
