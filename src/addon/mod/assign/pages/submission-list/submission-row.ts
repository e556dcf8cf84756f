import { Component, Input, OnChanges, OnInit, booleanAttribute } from '@angular/core';
import { Sight } from '@classes/sight';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { AddonModAssignBadgesComponent } from '../../components/badges/badges';
import type { AddonModAssignSubmissionRow } from '../../providers/views';
import type { AddonModAssignAssignmentRecord } from '../../site-functions';

/** A participant in the list of submissions. There may be hundreds: those outside the screen aren't rendered. */
@Component({
  selector: 'addon-mod-assign-submission-row',
  templateUrl: './submission-row.html',
  styles: ':host { display: block; content-visibility: auto; contain-intrinsic-height: auto 5rem; }',
  imports: [AddonModAssignBadgesComponent, CoreUserAvatarComponent, PAGE_PARTS],
})
export class AddonModAssignSubmissionRowComponent implements OnChanges, OnInit {
  @Input({ required: true }) row!: AddonModAssignSubmissionRow;
  @Input({ required: true }) assign!: AddonModAssignAssignmentRecord;
  @Input({ transform: booleanAttribute }) isSelected = false;
  /** Whether it is visible from the start. */
  @Input({ transform: booleanAttribute }) isFirst = false;

  protected readonly sight = new Sight();

  ngOnInit(): void {
    this.sight.isSeen ||= this.isFirst;
  }

  ngOnChanges(): void {
    this.sight.update();
  }
}
