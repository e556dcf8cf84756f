import { Component, EventEmitter, Input, Output } from '@angular/core';
import { CoreFactComponent } from '@components/fact/fact';
import { PAGE_PARTS } from '@components/page-parts';
import type { AddonModScormTocSco } from '../../records';

/** The parts of a package with their status in an attempt. Those that can be played are buttons. */
@Component({
  selector: 'addon-mod-scorm-toc-list',
  templateUrl: './toc-list.html',
  styleUrl: './toc-list.scss',
  imports: [CoreFactComponent, PAGE_PARTS],
})
export class AddonModScormTocListComponent {
  @Input({ required: true }) toc!: AddonModScormTocSco[];
  /** Whether no part can be opened. */
  @Input() isLocked = false;
  /** The id of the shown part. */
  @Input() selected?: number;
  @Input() canViewScores = false;
  @Input() moduleId?: number;
  @Input() courseId?: number;
  @Output() readonly choose = new EventEmitter<AddonModScormTocSco>();
}
