import type { AddonModSurveyQuestionRecord } from '../../src/addon/mod/survey/site-functions';

const OFTEN = 'Almost never,Seldom,Sometimes,Often,Almost always';
const AGREE = 'Not at all,Not quite,I can’t say,Mostly,Completely';

/** The questions of each survey, by its course module. There is one survey for each type. */
export const SURVEYS: Record<number, AddonModSurveyQuestionRecord[]> = {
  303: [
    heading(10, 1, 'Exercises', OFTEN, 'In the exercises of this week …'),
    question(11, 10, 'I draw a picture first.', OFTEN),
    question(12, 10, 'I explain my way to somebody else.', OFTEN),
    { ...question(13, 0, 'How long did they take?', 'Less than an hour,One or two hours,More'), type: 1 },
    question(14, 0, 'What else would you like to say?'),
  ],
  230: [
    heading(20, 3, 'Lessons', OFTEN),
    question(21, 20, 'lessons begin with a story.', OFTEN),
    question(22, 20, 'we read sources ourselves.', OFTEN),
    heading(30, 2, 'Debates', AGREE, 'If it were up to me …'),
    question(31, 30, 'Everybody would speak once.', AGREE),
  ],
  231: [
    question(41, 0, 'Which lesson do you remember best?'),
    question(42, 0, 'What was difficult?'),
    { ...question(43, 0, 'Nobody answers this.'), type: -1 },
  ],
};

function heading(
  id: number,
  type: number,
  text: string,
  options: string,
  intro = '',
): AddonModSurveyQuestionRecord {
  return { id, parent: 0, type, multi: 'yes', options, text, intro };
}

function question(id: number, parent: number, text: string, options = ''): AddonModSurveyQuestionRecord {
  return { id, parent, type: 0, multi: '', options, text, intro: '' };
}
