import { Component, Injector, OnInit, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreBlockBaseComponent } from '../../classes/base-block-component';

/** Shows a block with the HTML that the site has rendered. */
@Component({
  selector: 'core-block-pre-rendered',
  templateUrl: 'pre-rendered-block.html',
  imports: [PAGE_PARTS],
})
export class CoreBlockPreRenderedComponent extends CoreBlockBaseComponent implements OnInit {
  protected courseId?: number;

  constructor() {
    super(inject(Injector), 'CoreBlockPreRenderedComponent');
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.courseId = this.contextLevel === 'course' ? this.instanceId : undefined;
  }
}
