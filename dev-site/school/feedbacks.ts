import type { AddonModFeedbackItem } from '../../src/addon/mod/feedback/site-functions';
import { inTwoLanguages } from '../languages';
import type { SchoolModule } from './courses';
import { AMOUNTS, LARGE } from './large';
import { STUDENTS } from './people';

export interface SchoolFeedback {
  cmid: number;
  instance: number;
  items: AddonModFeedbackItem[];
  isAnonymous: boolean;
  /** Whether people may answer more than once. */
  isRepeatable: boolean;
  /** HTML. */
  thanks: string;
  /** The first answers, by the ids of their authors, and then of the items. */
  answers: Map<number, Map<number, string>>;
}

/** Answers to the first question, on which later items depend. */
const YES = 'Yes, every time';
const NO = 'No';

/** The feedback forms by their course modules: one with branches, one that is anonymous, and one with a captcha. */
export function makeFeedback({ cmid, instance }: Pick<SchoolModule, 'cmid' | 'instance'>): SchoolFeedback {
  const make = FEEDBACKS[cmid] ?? FEEDBACKS[123];

  return {
    cmid,
    instance,
    isAnonymous: false,
    isRepeatable: false,
    thanks: '',
    answers: new Map(),
    ...make(),
  };
}

const FEEDBACKS: Record<number, () => Partial<SchoolFeedback> & Pick<SchoolFeedback, 'items'>> = {
  114: () => ({
    thanks: '<p>Thank you! We talk about it <em>next week</em>.</p>',
    items: [
      item(1141, 'label', '', {
        presentation: '<p>What you say here changes the <strong>next unit</strong>.</p>',
      }),
      item(1142, 'multichoice', inTwoLanguages('Were you in the laboratory?', 'Laboratuvarda mıydın?'), {
        presentation: `r>>>>>${YES}|Sometimes|${NO}<<<<<1`,
        options: 'h',
        required: true,
      }),
      item(1143, 'numeric', 'How many hours did you need for the report?', { presentation: '0|40' }),
      item(1144, 'pagebreak', ''),
      item(1145, 'multichoicerated', 'How good is the equipment?', {
        presentation: 'r>>>>>1####Poor|2####Good enough|3####Excellent',
        dependitem: 1142,
        dependvalue: YES,
      }),
      item(1146, 'multichoice', 'What have you used?', {
        presentation: `c>>>>>${inTwoLanguages('The microscope', 'Mikroskop')}|The balance|The centrifuge`,
        dependitem: 1142,
        dependvalue: YES,
      }),
      item(1147, 'pagebreak', ''),
      item(1148, 'textarea', 'What has kept you away?', {
        presentation: '30|5',
        dependitem: 1142,
        dependvalue: NO,
        required: true,
      }),
      item(1149, 'pagebreak', ''),
      item(1150, 'textfield', 'The unit in one word', { presentation: '20|30', label: 'word' }),
      item(1151, 'multichoice', 'Which topic comes next?', {
        presentation: `d>>>>>Genes|Plants|${inTwoLanguages('The brain', 'Beyin')}`,
      }),
      item(1152, 'info', 'Your course', {
        presentation: '2',
        otherdata: 'Biology: the living cell &#38; &#34;life&#34;',
      }),
    ],
    answers: new Map(
      STUDENTS.slice(2, 10).map((id, index) => {
        const isHere = index % 4 > 0;

        return [
          id,
          new Map([
            [1142, isHere ? '1' : '3'],
            [1143, String(2 + index)],
            ...((isHere
              ? [
                  [1145, String(1 + (index % 3))],
                  [1146, index % 2 ? '1|2' : '1'],
                ]
              : [[1148, 'The bus was late < as always.']]) as [number, string][]),
            [1150, ['Exciting', 'Long', 'Cells'][index % 3]],
            [1151, String(1 + (index % 3))],
          ] as [number, string][]),
        ];
      }),
    ),
  }),
  123: () => ({
    isAnonymous: true,
    isRepeatable: true,
    items: [
      item(1231, 'textarea', 'What is missing in the laboratory?', { presentation: '30|5', required: true }),
      item(1232, 'numeric', 'For how many people?', { presentation: '1|-' }),
    ],
    answers: new Map(STUDENTS.slice(2, 5).map(id => [id, new Map([[1231, 'More light']])])),
  }),
  124: () => ({
    items: [
      item(1241, 'textfield', 'Who should come and talk to us?', { presentation: '30|100' }),
      item(1242, 'captcha', 'Are you a person?', {
        otherdata: JSON.stringify(['', '', '', 'development']),
        required: true,
      }),
    ],
  }),
  [LARGE.feedback]: () => ({
    items: Array.from({ length: AMOUNTS.questions }, (_, i) =>
      i % 2
        ? item(9_007_000 + i, 'multichoice', `Question ${i + 1}`, {
            presentation: `r>>>>>${YES}|Sometimes|${NO}`,
          })
        : item(9_007_000 + i, 'textfield', `Question ${i + 1}`, { presentation: '30|100' }),
    ),
  }),
};

function item(
  id: number,
  typ: string,
  name: string,
  more: Partial<AddonModFeedbackItem> = {},
): AddonModFeedbackItem {
  return {
    id,
    typ,
    name,
    label: '',
    presentation: '',
    options: '',
    dependitem: 0,
    required: false,
    itemfiles: [],
    ...more,
  };
}
