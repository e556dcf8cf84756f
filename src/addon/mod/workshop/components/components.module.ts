import { AddonModWorkshopAssessmentStrategyComponent } from './assessment-strategy/assessment-strategy';
import { AddonModWorkshopAssessmentComponent } from './assessment/assessment';
import { AddonModWorkshopIndexComponent } from './index/index';
import { AddonModWorkshopSubmissionComponent } from './submission/submission';

/** What the pages of site plugins can use of workshops. */
export const AddonModWorkshopComponentsModule = [
  AddonModWorkshopAssessmentComponent,
  AddonModWorkshopAssessmentStrategyComponent,
  AddonModWorkshopIndexComponent,
  AddonModWorkshopSubmissionComponent,
];
