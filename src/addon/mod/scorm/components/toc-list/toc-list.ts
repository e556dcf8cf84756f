import { Component, EventEmitter, Input, Output } from '@angular/core';
import { CoreFactComponent } from '@components/fact/fact';
import { PAGE_PARTS } from '@components/page-parts';
import type { AddonModScormTocSco } from '../../records';

/** The parts of a package, with what has become of each in an attempt. Those that can be played are buttons. */
@Component({
  selector: 'addon-mod-scorm-toc-list',
  templateUrl: './toc-list.html',
  styleUrl: './toc-list.scss',
  imports: [CoreFactComponent, PAGE_PARTS],
})
export class AddonModScormTocListComponent {
  @Input({ required: true }) toc!: AddonModScormTocSco[];
  /** Whether none of them can be played. */
  @Input() isLocked = false;
  /** The one that is shown. */
  @Input() selected?: number;
  @Input() canViewScores = false;
  @Input() moduleId?: number;
  @Input() courseId?: number;
  @Output() readonly choose = new EventEmitter<AddonModScormTocSco>();
}
