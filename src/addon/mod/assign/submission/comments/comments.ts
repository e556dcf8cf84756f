import { Component, ViewChild, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreCommentsCommentsComponent } from '@core/comments/components/comments/comments';
import { CoreCommentsProvider } from '@core/comments/providers/comments';
import { AddonModAssignSubmissionPluginComponentBase } from '../../classes/submission-plugin-component';
import { isBlind } from '../../providers/rules';
import { getCommentsTarget } from './handler';

/** The number of comments on a submission. A tap opens them. */
@Component({
  selector: 'addon-mod-assign-submission-comments',
  template: `
    @if (commentsEnabled && submission.id) {
      <ion-item-divider (click)="showComments($event)">
        <ion-label>
          <h2>{{ plugin.name }}</h2>
        </ion-label>
      </ion-item-divider>
      <core-comments
        contextLevel="module"
        component="assignsubmission_comments"
        area="submission_comments"
        [instanceId]="assign.cmid"
        [itemId]="submission.id"
        [title]="plugin.name"
        [courseId]="assign.course"
        [linkProfiles]="!isBlind(assign)"
      />
    }
  `,
  imports: [CoreCommentsCommentsComponent, PAGE_PARTS],
})
export class AddonModAssignSubmissionCommentsComponent extends AddonModAssignSubmissionPluginComponentBase {
  @ViewChild(CoreCommentsCommentsComponent)
  private readonly commentsComponent?: CoreCommentsCommentsComponent;
  private readonly comments = inject(CoreCommentsProvider);

  protected readonly isBlind = isBlind;
  readonly commentsEnabled = !this.comments.areCommentsDisabledInSite();

  showComments(event: Event): void {
    this.commentsComponent?.openComments(event);
  }

  override invalidate(): Promise<void> {
    return this.comments.invalidateCommentsData(...getCommentsTarget(this.assign, this.submission));
  }
}
