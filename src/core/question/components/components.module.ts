import { CoreQuestionComponent } from './question/question';

/** Components for questions that the pages of site plugins can use. */
export const CoreQuestionComponentsModule = [CoreQuestionComponent];
