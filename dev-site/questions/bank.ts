import { escape } from '../escape';
import { DRAGGING, PLANT } from './dragging';
import {
  drawCheckboxes,
  drawClearChoice,
  drawHidden,
  drawIcon,
  drawInput,
  drawRadios,
  drawSelect,
  markOf,
  nameOf,
} from './fields';
import type { QuestionFields, SchoolQuestion } from './question';

const UNITS = { '': 'Choose…', g: 'g', kg: 'kg', mol: 'mol & more' };
const PLACES = { 0: 'Choose…', 1: 'Root', 2: 'Leaf', 3: 'Stem' };

const PARTS_MISSING = 'Please answer all parts of the question.';

/** Most questions of the school, by name. */
export const USUAL_QUESTIONS: Readonly<Record<string, SchoolQuestion>> = {
  'One option': {
    type: 'multichoice',
    text: () => '<p>What passes through a <b>membrane</b> towards the saltier side?</p>',
    answer: fields =>
      `<div class="prompt">Select one:</div>${drawRadios(
        fields,
        'answer',
        [
          'Salt',
          '<em>Water</em>',
          'Both, at the same speed &amp; for as long as it takes until nothing moves any more',
        ],
        'Only small molecules pass.',
      )}${drawClearChoice(fields, 'answer')}`,
    right: { answer: '1' },
    feedback: 'Think of <b>potatoes</b> in salt water.',
  },
  'Several options': {
    type: 'multichoice',
    text: () => '<p>Which of these are cells?</p>',
    answer: fields =>
      `<div class="prompt">Select one or more:</div>${drawCheckboxes(
        fields,
        [
          `<img src="${fields.root}${PLANT}" alt="An onion’s skin" width="90">`,
          'The yolk of an egg',
          'A grain of salt',
        ],
        'Look at it under the microscope.',
      )}`,
    right: { choice0: '1', choice1: '1' },
    feedback: 'An egg is one large cell.',
  },
  'True or false': {
    type: 'truefalse',
    text: () => '<p>Plants breathe.</p>',
    answer: fields =>
      `<div class="prompt">Select one:</div>${drawRadios(fields, 'answer', ['False', 'True'])}`,
    right: { answer: '1' },
    feedback: 'At night you can measure it.',
  },
  'Options with numbers': {
    type: 'calculatedmulti',
    text: () => '<p>How much is 3.2 × 4.1?</p>',
    answer: fields => drawRadios(fields, 'answer', ['13.12', '7.3', '0.78']),
    right: { answer: '0' },
  },
  Pairs: {
    type: 'match',
    text: () => '<p>Where does it happen?</p>',
    answer: drawPairs(['Water comes in', 'Light is <b>caught</b>', 'Sugar goes down']),
    right: { sub0: '1', sub1: '2', sub2: '3' },
    invalid: { answers: { sub0: '1' }, error: PARTS_MISSING },
    feedback: 'The stem carries both ways.',
  },
  'Pairs from other questions': {
    type: 'randomsamatch',
    text: () => '<p>Find the right parts.</p>',
    answer: drawPairs(['It is green', 'It is in the dark']),
    right: { sub0: '2', sub1: '1' },
  },
  'Words for gaps': {
    type: 'gapselect',
    text: fields => {
      const gap = (name: string): string =>
        drawHiddenLabel(fields, name, `Gap ${name.slice(1)}`) +
        drawSelect(fields, name, { '': ' ', 1: 'water', 2: 'salt', 3: 'light' });

      return `<p>A leaf needs ${gap('p1')} and ${gap('p2')}.</p>`;
    },
    right: { p1: '1', p2: '3' },
    invalid: { answers: { p1: '1' }, error: PARTS_MISSING },
    feedback: 'And air.',
  },
  'Fields in a text': {
    type: 'multianswer',
    text: fields => {
      const hint = markOf(fields, 'sub1_answer')
        ? '<span class="feedbackspan accesshide">It is a <b>gas</b>.</span>'
        : '';
      const options = ['by day', 'by night'].map((text, value) => {
        const id = nameOf(fields, `sub3_answer${value}`);
        const isChosen = fields.answers['sub3_answer'] === String(value);

        return `<div class="r${value}"><input type="radio" name="${nameOf(fields, 'sub3_answer')}" id="${id}"
          value="${value}"${isChosen ? ' checked' : ''}${fields.isOver ? ' disabled' : ''}>
          <label for="${id}">${text}</label></div>`;
      });

      return `<p>Plants give off ${drawHiddenLabel(fields, 'sub1_answer', 'Answer 1')}${drawInput(fields, 'sub1_answer')}${hint}
        and take in ${drawHiddenLabel(fields, 'sub2_answer', 'Answer 2')}${drawSelect(fields, 'sub2_answer', {
          '': ' ',
          0: 'nitrogen',
          1: 'carbon dioxide',
        })}</p><div class="answer">${options.join('')}</div>${drawIcon(fields, 'sub3_answer')}`;
    },
    right: { sub1_answer: 'oxygen', sub2_answer: '1', sub3_answer: '0' },
    invalid: { answers: { sub1_answer: 'oxygen' }, error: PARTS_MISSING },
    feedback: 'Light drives it.',
  },
  'A word': {
    type: 'shortanswer',
    text: () => '<p>What is the green in a leaf called?</p>',
    answer: drawLine,
    right: { answer: 'chlorophyll' },
    feedback: 'It catches red and blue light.',
  },
  'A word in the text': {
    type: 'shortanswer',
    text: fields =>
      `<p>Potatoes store ${drawHiddenLabel(fields, 'answer', 'Answer')}${drawInput(fields, 'answer')} for the winter.</p>`,
    right: { answer: 'starch' },
  },
  'A number': {
    type: 'numerical',
    text: () => '<p>How heavy is a litre of water, with its unit?</p>',
    answer: drawLine,
    right: { answer: '1 kg' },
    invalid: { answers: { answer: 'much' }, error: 'You must enter a valid number.' },
    feedback: 'At 4 °C.',
  },
  'A number and its unit from a list': {
    type: 'calculated',
    text: () => '<p>A beaker weighs 50 g, and 62 g with salt in it. How much salt is there?</p>',
    answer: fields =>
      `<div class="answer">${drawInput(fields, 'answer')}
        ${drawHiddenLabel(fields, 'unit', 'Select one unit')}
        ${drawSelect(fields, 'unit', UNITS)}</div>`,
    right: { answer: '12', unit: 'g' },
    invalid: { answers: { answer: '12' }, error: 'You must select a unit.' },
  },
  'A number and its unit': {
    type: 'calculatedsimple',
    text: () => '<p>And in the second beaker, with 51.5 g and 62 g?</p>',
    answer: fields => `${drawRadios(fields, 'unit', ['g', 'kg'])}${drawLine(fields)}`,
    right: { answer: '10.5', unit: '0' },
  },
  'A text': {
    type: 'essay',
    text: () => '<p>Describe what you saw.</p>',
    answer: drawEssay('qtype_essay_editor', '1'),
    sample: '<p>It was <b>green</b>.</p>',
  },
  'A text without formats': {
    type: 'essay',
    text: () => '<p>Write a program that weighs every potato.</p>',
    answer: drawEssay('qtype_essay_plain qtype_essay_monospaced', '2'),
    sample: 'for (const potato of potatoes) {\n  if (potato.weight < 5 && !potato.isSmall) weigh(potato);\n}',
  },
  'A text with files': {
    type: 'essay',
    text: () => '<p>Draw the onion’s skin, and say what it shows.</p>',
    answer: fields =>
      drawEssay('qtype_essay_editor', '1')(fields) +
      (fields.isOver
        ? `<div class="attachments"><a href="${fields.root}/pluginfile.php/120/question/response_attachments/onion.png">onion.png</a></div>`
        : `<div class="attachments"><div id="filemanager-1"></div>${drawHidden(fields, 'attachments', '1234')}</div>`),
    sample: '<p>It has cells.</p>',
  },
  ...DRAGGING,
  Information: {
    type: 'description',
    text: () => '<p>The next questions are about <b>salt</b>.</p>',
  },
};

/** The same types, with settings that few sites and teachers use. */
export const UNUSUAL_QUESTIONS: Readonly<Record<string, SchoolQuestion>> = {
  'Words for gaps, without a frame': {
    type: 'gapselect',
    isBare: true,
    text: fields =>
      `<p>Roots need ${drawHiddenLabel(fields, 'p1', 'Gap 1')}${drawSelect(fields, 'p1', { '': ' ', 1: 'air', 2: 'light' })}.</p>`,
    right: { p1: '1' },
  },
  'Fields without a frame': {
    type: 'multianswer',
    isBare: true,
    text: fields =>
      `<p>Ice is frozen ${drawHiddenLabel(fields, 'sub1_answer', 'Answer 1')}${drawInput(fields, 'sub1_answer')}.</p>`,
    right: { sub1_answer: 'water' },
  },
  'A number in the text, with its unit below': {
    type: 'numerical',
    text: fields =>
      `<p>A litre of water weighs ${drawHiddenLabel(fields, 'answer', 'Answer')}${drawInput(fields, 'answer')}.</p>`,
    answer: fields =>
      `${drawHiddenLabel(fields, 'unit', 'Select one unit')}${drawSelect(fields, 'unit', UNITS)}`,
    right: { answer: '1', unit: 'kg' },
  },
  'Pairs of tables': {
    type: 'match',
    text: () => '<p>Where do you find this much sugar?</p>',
    answer: drawPairs([
      '<table><tbody><tr><td>Glucose</td><td>7 %</td></tr></tbody></table>',
      '<table><tbody><tr><td>Starch</td><td>17 %</td></tr></tbody></table>',
    ]),
    right: { sub0: '2', sub1: '1' },
  },
  'Of a type that only this site has': {
    type: 'unknown',
    text: () => '<p>What is this leaf called?</p>',
    answer: drawLine,
    right: { answer: 'ivy' },
  },
  'A text with a form': {
    type: 'essay',
    text: () => '<p>Draft a form that asks for the parts of a plant.</p>',
    answer: drawEssay('qtype_essay_editor', '1'),
    sample: '<p>Which parts? <input name="elements" title="Part"> <input name="id" title="Number"></p>',
  },
};

export const QUESTIONS: Readonly<Record<string, SchoolQuestion>> = {
  ...USUAL_QUESTIONS,
  ...UNUSUAL_QUESTIONS,
};

function drawLine(fields: QuestionFields): string {
  return `<div class="ablock"><label for="${nameOf(fields, 'answer')}">Answer:</label>
    <span class="answer">${drawInput(fields, 'answer')}</span></div>`;
}

function drawPairs(texts: string[]): (fields: QuestionFields) => string {
  return fields => {
    const rows = texts.map(
      (text, index) => `<tr class="r${index}"><td class="text"><p>${text}</p></td>
        <td class="control ${markOf(fields, `sub${index}`)}"><label class="accesshide"
        for="${nameOf(fields, `sub${index}`)}">Answer ${index + 1}</label>${drawSelect(fields, `sub${index}`, PLACES)}</td></tr>`,
    );

    return `<table class="answer"><tbody>${rows.join('')}</tbody></table>`;
  };
}

function drawEssay(classes: string, format: string): (fields: QuestionFields) => string {
  return fields => {
    const text = fields.answers['answer'] ?? '';
    const isPlain = format === '2';

    return fields.isOver
      ? `<div class="qtype_essay_response readonly ${classes}">${isPlain ? escape(text) : text}</div>`
      : `<div><textarea id="${nameOf(fields, 'answer')}" name="${nameOf(fields, 'answer')}" class="${classes}"
        rows="15">${escape(text)}</textarea></div>${drawHidden(fields, 'answerformat', format)}`;
  };
}

/** A label for screen readers. */
function drawHiddenLabel(fields: QuestionFields, name: string, text: string): string {
  return `<label class="accesshide" for="${nameOf(fields, name)}">${text}</label>`;
}
