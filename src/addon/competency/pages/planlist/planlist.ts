import { Component, OnInit, ViewChild, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { CoreFactComponent } from '@components/fact/fact';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreNavParams } from '@providers/navigator';
import { A_WHILE, CoreOthersNews } from '@providers/others-news';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { AddonCompetencyProvider } from '../../providers/competency';
import { AddonCompetencyHelperProvider } from '../../providers/helper';
import type { AddonCompetencyPlan } from '../../site-functions';

type ShownPlan = AddonCompetencyPlan & { statusname: string; statuscolor: string };

const COLORS: Record<number, string> = {
  [AddonCompetencyProvider.STATUS_DRAFT]: 'light',
  [AddonCompetencyProvider.STATUS_ACTIVE]: 'success',
  [AddonCompetencyProvider.STATUS_COMPLETE]: 'primary',
  [AddonCompetencyProvider.STATUS_WAITING_FOR_REVIEW]: 'warning',
  [AddonCompetencyProvider.STATUS_IN_REVIEW]: 'warning',
};

/** The learning plans of a user. */
@Component({
  selector: 'page-addon-competency-planlist',
  templateUrl: 'planlist.html',
  imports: [
    CoreFactComponent,
    CoreFormatDatePipe,
    CoreLoadFailureComponent,
    CoreSplitViewComponent,
    PAGE_PARTS,
  ],
})
export class AddonCompetencyPlanListPage implements OnInit {
  private readonly competencies = inject(AddonCompetencyProvider);
  private readonly helper = inject(AddonCompetencyHelperProvider);
  private readonly tellLoadFailure = injectLoadFailureTeller();

  /** Default: the site's user. */
  readonly userId = Number(inject(CoreNavParams).get('userId')) || undefined;
  plans: ShownPlan[] = [];
  plansLoaded = false;
  protected hasFailed = false;
  /** The id of the plan that was opened last. */
  planId?: number;

  @ViewChild(CoreSplitViewComponent) private readonly splitView!: CoreSplitViewComponent;

  private readonly news = new CoreOthersNews(() => this.fetchLearningPlans(), undefined, A_WHILE);

  constructor() {
    reloadWhenSessionIsBack(() => this.refreshLearningPlans());
  }

  ngOnInit(): Promise<void> {
    return this.fetchLearningPlans();
  }

  async refreshLearningPlans(refresher?: IonRefresher): Promise<void> {
    await this.competencies.invalidateLearningPlans(this.userId).catch(() => undefined);
    await this.fetchLearningPlans();
    void refresher?.complete();
  }

  async openPlan(planId: number): Promise<void> {
    if (await this.splitView.push('AddonCompetencyPlanPage', { planId })) {
      this.planId = planId;
    }
  }

  private async fetchLearningPlans(): Promise<void> {
    try {
      const plans = await this.news.load(() => this.competencies.getLearningPlans(this.userId));
      this.plans = plans.map(plan => ({
        ...plan,
        statusname: this.helper.getPlanStatusName(plan.status),
        statuscolor: COLORS[plan.status] ?? 'light',
      }));
      this.hasFailed = false;
    } catch (error) {
      this.hasFailed = true;
      this.tellLoadFailure(error, 'addon.competency.errorloadplans');
    } finally {
      this.plansLoaded = true;
    }
  }
}
