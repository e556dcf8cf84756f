import { escape } from '../escape';
import { drawIcon, markOf, nameOf } from './fields';
import type { QuestionFields, SchoolQuestion } from './question';

/** A drawing of 600 by 400 pixels. */
export const PLANT = '/pluginfile.php/120/question/bgimage/plant.svg';

/** The places on the plant, as the page's script gets them. */
const PLACES = [
  { group: 1, text: 'At the top', xy: '330,20' },
  { group: 1, text: 'On the left', xy: '60,130' },
  { group: 2, text: '', xy: '380,285' },
];

/** Questions in which items are dragged to places, by name. */
export const DRAGGING: Readonly<Record<string, SchoolQuestion>> = {
  'Words into a text': {
    type: 'ddwtos',
    text: fields =>
      `<p>Water comes in through the ${drawGap(fields, 1, 1)}, rises in the ${drawGap(fields, 2, 1)}, and leaves
        through the ${drawGap(fields, 3, 1)} by ${drawGap(fields, 4, 2)}.</p>`,
    answer: fields =>
      `<div class="answercontainer${fields.isOver ? ' readonly' : ''}">
        <div class="user-select-none draggrouphomes1">${drawHomes('span', 1, ['root', '<em>stem</em>', 'leaf &lt;b&gt;'])}</div>
        <div class="user-select-none draggrouphomes2">${drawHomes('span', 2, ['day', 'night'], 'infinite')}</div>
      </div>${['p1', 'p2', 'p3', 'p4'].map(name => drawField(fields, name, '0')).join('')}`,
    right: { p1: '1', p2: '2', p3: '3', p4: '1' },
    invalid: { answers: { p1: '1', p4: '1' }, error: 'Please put an answer in each box.' },
    feedback: 'The stem carries both ways.',
  },
  'Names on a picture': {
    type: 'ddimageortext',
    text: () => '<p>What is what?</p>',
    answer: fields =>
      `<div class="ddarea"><div class="droparea"><img class="dropbackground" src="${fields.root}${PLANT}" alt="A plant">
        <div class="dropzones"></div></div><div class="dragitems">
        <div class="dragitemgroup1">${drawHomes('div', 1, ['Flower', 'Leaf', 'Thorn'])}</div>
        <div class="dragitemgroup2"><img class="group2 draghome dragitemhomes4 choice1 infinite"
          src="${fields.root}/pluginfile.php/120/question/dragimage/soil.png" alt="Soil"></div></div>
        ${PLACES.map((_place, index) => drawField(fields, `p${index + 1}`, '')).join('')}</div>`,
    right: { p1: '1', p2: '2', p3: '1' },
    invalid: { answers: { p2: '1' }, error: 'Please put an answer in each place.' },
    script: fields => {
      const places = PLACES.map((place, index) => [
        index + 1,
        { ...place, fieldname: nameOf(fields, `p${index + 1}`) },
      ]);

      return drawStart(fields, 'ddimageortext', fields.isOver, Object.fromEntries(places));
    },
  },
  'Markers on a picture': {
    type: 'ddmarker',
    text: () => '<p>Mark the flower, and two leaves.</p>',
    answer: fields =>
      `<div class="ddarea"><div class="droparea"><img class="dropbackground" alt="A plant">
        <div class="markertexts"></div></div><div class="dragitems">
        ${['Flower', 'Leaf'].map((text, index) => `<span class="draghome choice${index + 1}"><span class="markertext">${text}</span></span>`).join('')}
        </div></div>${fields.isOver ? '<div class="wrongparts">Look at the markers beside the shapes again.</div>' : ''}
        <div class="ddform">${drawField(fields, 'c1', '', 'choices choice1 noofdrags1')}
        ${drawField(fields, 'c2', '', 'choices choice2 noofdrags0 infinite')}</div>`,
    right: { c1: '300,70', c2: '215,180;400,225' },
    script: fields =>
      drawStart(
        fields,
        'ddmarker',
        fields.root + PLANT,
        fields.isOver,
        fields.isOver
          ? [
              { markertext: 'Flower', shape: 'circle', coords: '300,70;45' },
              {
                markertext: '<a href="#">Leaf</a>',
                shape: 'polygon',
                coords: '120,190;215,140;300,230;200,230',
              },
              { markertext: '', shape: 'rectangle', coords: '310,190;180,80' },
            ]
          : [],
      ),
  },
};

function drawGap(fields: QuestionFields, no: number, group: number): string {
  const name = `p${no}`;

  return `<span class="place${no} drop active group${group} ${markOf(fields, name)}">&nbsp;</span>${drawIcon(fields, name)}`;
}

function drawHomes(tag: string, group: number, texts: string[], kind = ''): string {
  const homes = texts.map(
    (text, index) =>
      `<${tag} class="draghome group${group} dragitemhomes${index + 1} choice${index + 1} ${kind}">${text}</${tag}>`,
  );

  return homes.join(' ');
}

function drawField(fields: QuestionFields, name: string, empty: string, classes = 'placeinput'): string {
  const fullName = nameOf(fields, name);

  return `<input type="hidden" name="${fullName}" id="${fullName.replace(':', '_')}" class="${classes}"
    value="${escape(fields.answers[name] ?? empty)}">`;
}

/** The script call that makes the items movable on the site's own page. */
function drawStart({ usageId, slot }: QuestionFields, type: string, ...values: unknown[]): string {
  const list = [`question-${usageId}-${slot}`, ...values].map(value => JSON.stringify(value));

  return `require(["qtype_${type}/question"], function(amd) { amd.init(${list.join(', ')}); });`;
}
