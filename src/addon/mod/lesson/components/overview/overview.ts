import { Component, EventEmitter, Input, OnInit, Output, inject } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { CoreGroupSelectComponent } from '@components/group-select/group-select';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreProgressBarComponent } from '@components/progress-bar/progress-bar';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreGroupInfo, CoreGroupsProvider } from '@providers/groups';
import { CoreNavStack } from '@providers/navigator';
import { CoreSitesProvider } from '@providers/sites';
import { AddonModLessonProvider } from '../../providers/lesson';
import { AddonModLessonReports, AddonModLessonShownOverview } from '../../providers/reports';
import type { AddonModLessonRecord } from '../../site-functions';

/** How the members of a group have done in a lesson. */
@Component({
  selector: 'addon-mod-lesson-overview',
  templateUrl: './overview.html',
  styleUrl: './overview.scss',
  imports: [
    CoreGroupSelectComponent,
    CoreLoadFailureComponent,
    CoreProgressBarComponent,
    CoreUserAvatarComponent,
    IonCard,
    PAGE_PARTS,
  ],
})
export class AddonModLessonOverviewComponent implements OnInit {
  @Input({ required: true }) lesson!: AddonModLessonRecord;
  @Input({ required: true }) courseId!: number;
  /** 0 for all participants. */
  @Input() group?: number;
  @Output() readonly groupChange = new EventEmitter<number>();

  groupInfo?: CoreGroupInfo;
  overview?: AddonModLessonShownOverview;
  loaded = false;
  hasFailed = false;

  private readonly groups = inject(CoreGroupsProvider);
  private readonly lessons = inject(AddonModLessonProvider);
  private readonly nav = inject(CoreNavStack, { optional: true });
  private readonly reports = inject(AddonModLessonReports);
  private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
  /** Only what was asked for last is shown. */
  private lastRequest = 0;

  /** Empty for all participants. */
  get selectedGroupName(): string {
    return this.group ? (this.groupInfo?.groups.find(({ id }) => id === this.group)?.name ?? '') : '';
  }

  ngOnInit(): void {
    void this.load();
  }

  async setGroup(groupId: number): Promise<void> {
    this.group = groupId;
    this.groupChange.emit(groupId);
    // What belongs to another group must not stay when this one can't be had.
    this.overview = undefined;
    this.loaded = false;
    await this.load();
  }

  async load(): Promise<void> {
    const request = ++this.lastRequest;
    const { lesson, courseId, siteId } = this;
    try {
      const groupInfo = await this.groups.getActivityGroupInfo(lesson.coursemodule, true, undefined, siteId);
      // Whoever may not see all of them begins with the first group.
      const group = groupInfo.groups.find(({ id }) => id === this.group) ?? groupInfo.groups[0];
      const overview = await this.reports.getOverview(lesson.id, group?.id ?? 0, courseId, siteId);
      if (request === this.lastRequest) {
        Object.assign(this, { groupInfo, group: group?.id ?? 0, overview, hasFailed: false });
      }
    } catch {
      this.hasFailed = request === this.lastRequest && !this.overview;
    }
    this.loaded ||= request === this.lastRequest;
  }

  async retry(): Promise<void> {
    this.loaded = false;
    await this.load();
  }

  /** Has all of it asked anew. */
  async invalidate(): Promise<void> {
    const { lesson, siteId } = this;
    await Promise.all([
      this.groups.invalidateActivityGroupInfo(lesson.coursemodule, undefined, siteId),
      this.lessons.invalidateRetakesOverview(lesson.id, siteId),
    ]);
  }

  async openStudent(userId: number): Promise<void> {
    const { courseId, lesson } = this;
    await this.nav?.push('AddonModLessonUserRetakePage', { courseId, lessonId: lesson.id, userId });
  }
}
