import { Component, OnInit, inject } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreNavParams } from '@providers/navigator';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { AddonCompetencySummaryComponent } from '../../components/summary/summary';
import { AddonCompetencyProvider } from '../../providers/competency';
import type { AddonCompetencySummary } from '../../site-functions';

/** The details of a competency, and its position in its framework. */
@Component({
  selector: 'page-addon-competency-competency-summary',
  templateUrl: 'competencysummary.html',
  styles: 'ion-card { color: inherit; }',
  imports: [AddonCompetencySummaryComponent, CoreLoadFailureComponent, IonCard, PAGE_PARTS],
})
export class AddonCompetencyCompetencySummaryPage implements OnInit {
  private readonly competencies = inject(AddonCompetencyProvider);
  private readonly params = inject(CoreNavParams);
  private readonly tellLoadFailure = injectLoadFailureTeller();

  readonly competencyId = Number(this.params.get('competencyId'));
  /** The context of the texts. Missing if the page was opened by a link. */
  readonly contextLevel?: string = this.params.get('contextLevel');
  readonly contextInstanceId?: number = this.params.get('contextInstanceId');
  competency?: AddonCompetencySummary;
  competencyLoaded = false;

  constructor() {
    reloadWhenSessionIsBack(() => this.refreshCompetency());
  }

  ngOnInit(): Promise<void> {
    return this.fetchCompetency();
  }

  async refreshCompetency(refresher?: IonRefresher): Promise<void> {
    await this.competencies.invalidateCompetencySummary(this.competencyId).catch(() => undefined);
    await this.fetchCompetency();
    void refresher?.complete();
  }

  private async fetchCompetency(): Promise<void> {
    try {
      this.competency = await this.competencies.getCompetencySummary(this.competencyId);
    } catch (error) {
      this.tellLoadFailure(error, 'addon.competency.errorloadcompetency');
    } finally {
      this.competencyLoaded = true;
    }
  }
}
