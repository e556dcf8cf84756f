import { Component, OnInit, inject } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { CoreFactComponent } from '@components/fact/fact';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreProgressBarComponent } from '@components/progress-bar/progress-bar';
import { injectPageStack } from '@components/split-view/page-stack';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreAppProvider } from '@providers/app';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreNavParams } from '@providers/navigator';
import { A_WHILE, CoreOthersNews } from '@providers/others-news';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { AddonCompetencyOwnerComponent } from '../../components/owner/owner';
import { AddonCompetencyProvider } from '../../providers/competency';
import { AddonCompetencyHelperProvider, AddonCompetencyOwner } from '../../providers/helper';
import type { AddonCompetencyPlan, AddonCompetencyPlanDetail } from '../../site-functions';

/** A learning plan with its competencies and its owner's progress. */
@Component({
  selector: 'page-addon-competency-plan',
  templateUrl: 'plan.html',
  styles: 'ion-card { color: inherit; }',
  imports: [
    AddonCompetencyOwnerComponent,
    CoreFactComponent,
    CoreFormatDatePipe,
    CoreLoadFailureComponent,
    CoreProgressBarComponent,
    IonCard,
    PAGE_PARTS,
  ],
})
export class AddonCompetencyPlanPage implements OnInit {
  private readonly app = inject(CoreAppProvider);
  private readonly competencies = inject(AddonCompetencyProvider);
  private readonly helper = inject(AddonCompetencyHelperProvider);
  private readonly navCtrl = injectPageStack();
  private readonly tellLoadFailure = injectLoadFailureTeller();

  readonly planId = Number(inject(CoreNavParams).get('planId'));
  plan?: AddonCompetencyPlanDetail & { plan: AddonCompetencyPlan & { statusname: string } };
  user?: AddonCompetencyOwner | false;
  planLoaded = false;

  private readonly news = new CoreOthersNews(() => this.fetchLearningPlan(), undefined, A_WHILE);

  constructor() {
    reloadWhenSessionIsBack(() => this.refreshLearningPlan());
  }

  ngOnInit(): Promise<void> {
    return this.fetchLearningPlan();
  }

  async refreshLearningPlan(refresher?: IonRefresher): Promise<void> {
    await this.competencies.invalidateLearningPlan(this.planId).catch(() => undefined);
    await this.fetchLearningPlan();
    void refresher?.complete();
  }

  openCompetency(competencyId: number): void {
    const page = this.app.isWide() ? 'AddonCompetencyCompetenciesPage' : 'AddonCompetencyCompetencyPage';
    void this.navCtrl?.push(page, { competencyId, planId: this.planId });
  }

  private async fetchLearningPlan(): Promise<void> {
    try {
      const detail = await this.news.load(() => this.competencies.getLearningPlan(this.planId));
      const { plan } = detail;
      this.plan = {
        ...detail,
        plan: { ...plan, statusname: this.helper.getPlanStatusName(plan.status) },
      };
      this.user = await this.helper.getProfile(plan.userid).catch(() => undefined);
    } catch (error) {
      this.tellLoadFailure(error, 'addon.competency.errorloadplan');
    } finally {
      this.planLoaded = true;
    }
  }
}
