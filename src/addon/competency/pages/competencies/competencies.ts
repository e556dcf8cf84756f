import { Component, OnInit, ViewChild, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { TranslateService } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreNavParams } from '@providers/navigator';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { AddonCompetencyProvider } from '../../providers/competency';
import type { AddonCompetencyCompetency, AddonCompetencyUserCompetency } from '../../site-functions';

/** A competency of a plan or of a course. */
interface Entry {
  competency: AddonCompetencyCompetency;
  usercompetency?: AddonCompetencyUserCompetency;
  usercompetencyplan?: AddonCompetencyUserCompetency;
  usercompetencycourse?: AddonCompetencyUserCompetency;
}

/** The competencies of a learning plan, or of a user in a course, with one of them shown beside the list. */
@Component({
  selector: 'page-addon-competency-competencies',
  templateUrl: 'competencies.html',
  imports: [CoreLoadFailureComponent, CoreSplitViewComponent, PAGE_PARTS],
})
export class AddonCompetencyCompetenciesPage implements OnInit {
  private readonly competencyProvider = inject(AddonCompetencyProvider);
  private readonly params = inject(CoreNavParams);
  private readonly tellLoadFailure = injectLoadFailureTeller();
  private readonly translate = inject(TranslateService);

  readonly planId = Number(this.params.get('planId')) || undefined;
  readonly courseId = Number(this.params.get('courseId'));
  readonly userId = Number(this.params.get('userId')) || undefined;
  /** The id of the competency that is shown beside the list. */
  competencyId = Number(this.params.get('competencyId')) || undefined;
  competencies: Entry[] = [];
  title = '';
  competenciesLoaded = false;
  protected hasFailed = false;

  @ViewChild(CoreSplitViewComponent) private readonly splitView!: CoreSplitViewComponent;

  constructor() {
    reloadWhenSessionIsBack(() => this.refreshCompetencies());
  }

  async ngOnInit(): Promise<void> {
    await this.fetchCompetencies();
    if (this.competencyId) {
      await this.openCompetency(this.competencyId);
    }
  }

  async refreshCompetencies(refresher?: IonRefresher): Promise<void> {
    const { courseId, planId, userId } = this;
    await (
      planId
        ? this.competencyProvider.invalidateLearningPlan(planId)
        : this.competencyProvider.invalidateCourseCompetencies(courseId, userId)
    ).catch(() => undefined);
    await this.fetchCompetencies();
    void refresher?.complete();
  }

  async openCompetency(competencyId: number): Promise<void> {
    const { courseId, planId, userId } = this;
    const place = planId ? { planId } : { courseId, userId };
    if (await this.splitView.push('AddonCompetencyCompetencyPage', { competencyId, ...place })) {
      this.competencyId = competencyId;
    }
  }

  private async fetchCompetencies(): Promise<void> {
    try {
      if (this.planId) {
        const { plan, competencies } = await this.competencyProvider.getLearningPlan(this.planId);
        this.title = plan.name;
        this.competencies = competencies;
      } else {
        const answer = await this.competencyProvider.getCourseCompetencies(this.courseId, this.userId);
        this.title = this.translate.instant('addon.competency.coursecompetencies');
        this.competencies = answer.competencies;
      }
      this.hasFailed = false;
    } catch (error) {
      this.hasFailed = true;
      this.tellLoadFailure(error, 'addon.competency.errorloadcompetencies');
    } finally {
      this.competenciesLoaded = true;
    }
  }
}
