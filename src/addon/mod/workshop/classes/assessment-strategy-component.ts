import { Directive, Input } from '@angular/core';
import type { CoreTextPlace } from '@directives/text-context';
import { isOn } from '@providers/utils/utils/flags';
import type {
  AddonModWorkshopAssessmentData,
  AddonModWorkshopDimension,
  AddonModWorkshopFieldValues,
} from '../records';
import { getDimensions } from './assessment-strategy-handler';

/** The base for the components of grading strategies. */
@Directive()
export abstract class AddonModWorkshopAssessmentStrategyComponentBase {
  @Input() workshopId!: number;
  @Input() assessment!: AddonModWorkshopAssessmentData;
  /** Whether the user can fill it in. */
  @Input({ transform: isOn }) edit = false;
  /** The values of each dimension. The form changes these records. */
  @Input() selectedValues: AddonModWorkshopFieldValues[] = [];
  /** Error messages by the names of their fields, such as "grade_0". */
  @Input() fieldErrors: Record<string, string> = {};
  @Input() strategy?: string;
  @Input() moduleId!: number;
  @Input() courseId!: number;

  protected get dimensions(): AddonModWorkshopDimension[] {
    const { form } = this.assessment;

    return form ? getDimensions(form) : [];
  }

  protected get textContext(): CoreTextPlace {
    return { contextLevel: 'module', contextInstanceId: this.moduleId, courseId: this.courseId };
  }
}
