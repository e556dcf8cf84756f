import { CoreQuestionComponent } from './question/question';

/** What the pages of site plugins can use of questions. */
export const CoreQuestionComponentsModule = [CoreQuestionComponent];
