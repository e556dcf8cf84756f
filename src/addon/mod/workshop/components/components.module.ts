import { AddonModWorkshopAssessmentStrategyComponent } from './assessment-strategy/assessment-strategy';
import { AddonModWorkshopAssessmentComponent } from './assessment/assessment';
import { AddonModWorkshopIndexComponent } from './index/index';
import { AddonModWorkshopSubmissionComponent } from './submission/submission';

/** The components that templates of site plugins can use. */
export const AddonModWorkshopComponentsModule = [
  AddonModWorkshopAssessmentComponent,
  AddonModWorkshopAssessmentStrategyComponent,
  AddonModWorkshopIndexComponent,
  AddonModWorkshopSubmissionComponent,
];
