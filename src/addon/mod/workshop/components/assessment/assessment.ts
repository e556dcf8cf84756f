import { Component, Input, OnChanges, SimpleChanges, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { injectPageStack } from '@components/split-view/page-stack';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import type { CoreCourseModuleData } from '@core/course/site-functions';
import type { CoreUserProfile } from '@core/user/providers/user';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { isOn, toNumber } from '@providers/utils/utils/flags';
import { writeOverride } from '../../providers/content';
import { AddonModWorkshopHelperProvider } from '../../providers/helper';
import {
  AddonModWorkshopAnyAssessment,
  AddonModWorkshopListedAssessment,
  isGraded,
  toListedAssessment,
} from '../../providers/lists';
import { AddonModWorkshopOfflineProvider } from '../../providers/offline';
import { AddonModWorkshopPeople } from '../../providers/people';
import type {
  AddonModWorkshopAccessData,
  AddonModWorkshopData,
  AddonModWorkshopSubmissionData,
} from '../../providers/workshop';
import { AddonModWorkshopGradeComponent } from '../grade/grade';

/** A row for an assessment. A tap opens it. Users can change their own there. */
@Component({
  selector: 'addon-mod-workshop-assessment',
  templateUrl: './assessment.html',
  imports: [AddonModWorkshopGradeComponent, CoreUserAvatarComponent, PAGE_PARTS],
})
export class AddonModWorkshopAssessmentComponent implements OnChanges {
  /** An assessment, or a record from the report. Its grades are on the scale of the workshop. */
  @Input({ required: true }) assessment!: AddonModWorkshopAnyAssessment | AddonModWorkshopListedAssessment;
  @Input({ transform: isOn }) summary = false;
  @Input({ transform: toNumber }) courseId!: number;
  /** The assessed submission. If absent, it is loaded when needed. */
  @Input() submission?: AddonModWorkshopSubmissionData;
  @Input() module?: CoreCourseModuleData;
  @Input({ required: true }) workshop!: AddonModWorkshopData;
  @Input({ required: true }) access!: AddonModWorkshopAccessData;

  protected shown?: AddonModWorkshopListedAssessment;
  protected profile?: CoreUserProfile;
  /** Whether it has unsent changes. */
  protected offline = false;

  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly helper = inject(AddonModWorkshopHelperProvider);
  private readonly nav = injectPageStack();
  private readonly offlineStore = inject(AddonModWorkshopOfflineProvider);
  private readonly people = inject(AddonModWorkshopPeople);
  private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
  private readonly currentUserId = inject(CoreSitesProvider).getCurrentSiteUserId();
  private readonly tellLoadFailure = injectLoadFailureTeller();
  /** The number of the newest load. Answers to earlier ones are ignored. */
  private lastLoad = 0;

  protected get isAssessed(): boolean {
    return !!this.shown && isGraded(this.shown);
  }

  /** Whether the row shows the author instead of the reviewer. */
  protected get isGiven(): boolean {
    const { reviewerid, userid } = this.shown!;

    return !!reviewerid && reviewerid !== userid;
  }

  private get isOwn(): boolean {
    const { reviewerid, userid } = this.shown!;

    return (reviewerid ?? userid) === this.currentUserId;
  }

  protected get canSelfAssess(): boolean {
    return this.isOwn && !!this.access.assessingallowed;
  }

  protected get canViewAssessment(): boolean {
    return this.isAssessed && !this.canSelfAssess;
  }

  async ngOnChanges({ assessment }: SimpleChanges<AddonModWorkshopAssessmentComponent>): Promise<void> {
    if (!assessment) {
      return;
    }
    const load = ++this.lastLoad;
    const { id, course } = this.workshop;
    const shown = toListedAssessment(this.assessment);
    const [waiting, judged, profile] = await Promise.all([
      this.offlineStore.findAssessment(id, shown.id, this.siteId),
      this.offlineStore.findEvaluateAssessment(id, shown.id, this.siteId),
      this.people.find(shown.userid, course, this.siteId),
    ]);
    if (load === this.lastLoad) {
      this.shown = {
        ...shown,
        weight: judged?.weight ?? waiting?.inputdata.weight ?? shown.weight,
        gradinggradeover: judged ? writeOverride(judged.gradinggradeover) : shown.gradinggradeover,
      };
      this.offline = !!(waiting ?? judged);
      this.profile = profile;
    }
  }

  async gotoAssessment(): Promise<void> {
    if (!this.canViewAssessment) {
      return;
    }
    const { shown: assessment, profile, courseId } = this;
    const submission = this.submission ?? (await this.findSubmission(assessment!.submissionid));
    if (submission) {
      const assessmentId = assessment!.id;
      const params = { assessment, submission, profile, courseId, assessmentId };
      void this.nav?.push('AddonModWorkshopAssessmentPage', params);
    }
  }

  gotoOwnAssessment(): void {
    if (this.canSelfAssess) {
      const { module, workshop, access, courseId, profile, submission, shown: assessment } = this;
      void this.nav?.push('AddonModWorkshopSubmissionPage', {
        module,
        workshop,
        access,
        courseId,
        profile,
        submission,
        assessment,
      });
    }
  }

  private async findSubmission(id: number): Promise<AddonModWorkshopSubmissionData | undefined> {
    const modal = this.domUtils.showModalLoading();
    try {
      return await this.helper.getSubmissionById(this.workshop.id, id, this.siteId);
    } catch (error) {
      this.tellLoadFailure(error, 'addon.mod_workshop.errorloadsubmission');

      return undefined;
    } finally {
      void modal.dismiss();
    }
  }
}
