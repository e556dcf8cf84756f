import { Component, Input, OnInit } from '@angular/core';
import { canEditAssessment } from '../../classes/handlers/workshop-assessment-strategy-handler';
import { COMPILE_INIT_PARTS, CoreSitePluginsCompileInitComponent } from '../compile-init-component';

/** The assessment form of a workshop with a plugin's grading strategy. */
@Component({
  selector: 'core-siteplugins-workshop-assessment-strategy',
  templateUrl: '../compile-init.html',
  imports: [COMPILE_INIT_PARTS],
})
export class CoreSitePluginsWorkshopAssessmentStrategyComponent
  extends CoreSitePluginsCompileInitComponent
  implements OnInit
{
  @Input() workshopId?: number;
  @Input() assessment?: unknown;
  @Input() edit?: boolean;
  @Input() selectedValues?: unknown[];
  @Input() fieldErrors?: Record<string, string>;
  @Input() strategy?: string;

  ngOnInit(): void {
    const { workshopId, assessment, selectedValues, fieldErrors, strategy } = this;
    this.getHandlerData(
      this.registries.get('AddonWorkshopAssessmentStrategyDelegate')?.getHandlerName(strategy ?? ''),
    );
    this.isReadOnly = !!this.edit && !canEditAssessment(this.initResult);
    const edit = this.edit && !this.isReadOnly;
    Object.assign(this.jsData, { workshopId, assessment, edit, selectedValues, fieldErrors, strategy });
  }
}
