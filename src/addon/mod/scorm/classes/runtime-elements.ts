/** What packages may do with an element, and the error code for anything else. */
export interface AddonModScormDataModelElement {
  mod: 'r' | 'w' | 'rw';
  /** The initial value. */
  defaultvalue?: string;
  /** Whether the initial value comes from the site, for each user and each part of a package. */
  isFromSite?: boolean;
  /** The format of allowed values. */
  format?: RegExp;
  /** The lowest and the highest allowed number. */
  range?: readonly [number, number];
  writeerror: '402' | '403' | '405';
}

/** The index in the name of an element of a list. */
export const CMI_INDEX = /[._](\d+)./g;

export const ERROR_STRINGS: ReadonlyMap<string, string> = new Map([
  ['0', 'No error'],
  ['101', 'General exception'],
  ['201', 'Invalid argument error'],
  ['202', 'Element cannot have children'],
  ['203', 'Element not an array - cannot have count'],
  ['301', 'Not initialized'],
  ['401', 'Not implemented error'],
  ['402', 'Invalid set value, element is a keyword'],
  ['403', 'Element is read only'],
  ['404', 'Element is write only'],
  ['405', 'Incorrect data type'],
]);

export const SCORE_CHILDREN = 'raw,min,max';

const CMI_STRING_256 = /^[^]{0,255}$/;
const CMI_STRING_4096 = /^[^]{0,4096}$/;
const CMI_TIME = /^[0-2]\d:[0-5]\d:[0-5]\d(\.\d{1,2})?$/;
const CMI_TIMESPAN = /^\d{2,4}:\d\d:\d\d(\.\d{1,2})?$/;
const CMI_SINTEGER = /^-?\d+$/;
const CMI_DECIMAL = /^-?\d{0,3}(\.\d*)?$/;
const CMI_IDENTIFIER = /^[!-~]{0,255}$/;
const CMI_FEEDBACK = CMI_STRING_256;

const CMI_STATUS = /^(passed|completed|failed|incomplete|browsed)$/;
const CMI_STATUS_2 = /^(passed|completed|failed|incomplete|browsed|not attempted)$/;
const CMI_EXIT = /^(time-out|suspend|logout|)$/;
const CMI_TYPE = /^(true-false|choice|fill-in|matching|performance|sequencing|likert|numeric)$/;
const CMI_RESULT = /^(correct|wrong|unanticipated|neutral|\d{0,3}(\.\d*)?)$/;
const NAV_EVENT = /^(previous|continue)$/;

const SCORE_RANGE = [0, 100] as const;
const AUDIO_RANGE = [-1, 100] as const;
const SPEED_RANGE = [-100, 100] as const;
const WEIGHTING_RANGE = [-100, 100] as const;
const TEXT_RANGE = [-1, 1] as const;

const GIVEN: AddonModScormDataModelElement = { mod: 'r', isFromSite: true, writeerror: '403' };

/** All elements by name, with "n" instead of each index. */
export const ELEMENTS: ReadonlyMap<string, AddonModScormDataModelElement> = new Map([
  [
    'cmi._children',
    keyword('core,suspend_data,launch_data,comments,objectives,student_data,student_preference,interactions'),
  ],
  ['cmi._version', keyword('3.4')],
  [
    'cmi.core._children',
    keyword(
      'student_id,student_name,lesson_location,credit,lesson_status,entry,score,total_time,lesson_mode,exit,session_time',
    ),
  ],
  ['cmi.core.student_id', GIVEN],
  ['cmi.core.student_name', GIVEN],
  ['cmi.core.lesson_location', kept(CMI_STRING_256)],
  ['cmi.core.credit', GIVEN],
  ['cmi.core.lesson_status', kept(CMI_STATUS)],
  ['cmi.core.entry', GIVEN],
  ['cmi.core.score._children', keyword(SCORE_CHILDREN)],
  ['cmi.core.score.raw', kept(CMI_DECIMAL, SCORE_RANGE)],
  ['cmi.core.score.max', kept(CMI_DECIMAL, SCORE_RANGE)],
  ['cmi.core.score.min', kept(CMI_DECIMAL, SCORE_RANGE)],
  ['cmi.core.total_time', GIVEN],
  ['cmi.core.lesson_mode', GIVEN],
  ['cmi.core.exit', { ...kept(CMI_EXIT), mod: 'w' }],
  ['cmi.core.session_time', { ...told(CMI_TIMESPAN), defaultvalue: '00:00:00' }],
  ['cmi.suspend_data', kept(CMI_STRING_4096)],
  ['cmi.launch_data', GIVEN],
  ['cmi.comments', kept(CMI_STRING_4096)],
  ['cmi.evaluation.comments._count', keyword('0')],
  ['cmi.evaluation.comments._children', keyword('content,location,time')],
  ['cmi.evaluation.comments.n.content', listed(CMI_STRING_256, '')],
  ['cmi.evaluation.comments.n.location', listed(CMI_STRING_256, '')],
  ['cmi.evaluation.comments.n.time', listed(CMI_TIME, '')],
  ['cmi.comments_from_lms', { mod: 'r', writeerror: '403' }],
  ['cmi.objectives._children', keyword('id,score,status')],
  ['cmi.objectives._count', keyword('0')],
  ['cmi.objectives.n.id', listed(CMI_IDENTIFIER)],
  ['cmi.objectives.n.score._children', keyword()],
  ['cmi.objectives.n.score.raw', { ...listed(CMI_DECIMAL, ''), range: SCORE_RANGE }],
  ['cmi.objectives.n.score.min', { ...listed(CMI_DECIMAL, ''), range: SCORE_RANGE }],
  ['cmi.objectives.n.score.max', { ...listed(CMI_DECIMAL, ''), range: SCORE_RANGE }],
  ['cmi.objectives.n.status', listed(CMI_STATUS_2)],
  ['cmi.student_data._children', keyword('mastery_score,max_time_allowed,time_limit_action')],
  ['cmi.student_data.mastery_score', GIVEN],
  ['cmi.student_data.max_time_allowed', GIVEN],
  ['cmi.student_data.time_limit_action', GIVEN],
  ['cmi.student_preference._children', keyword('audio,language,speed,text')],
  ['cmi.student_preference.audio', kept(CMI_SINTEGER, AUDIO_RANGE)],
  ['cmi.student_preference.language', kept(CMI_STRING_256)],
  ['cmi.student_preference.speed', kept(CMI_SINTEGER, SPEED_RANGE)],
  ['cmi.student_preference.text', kept(CMI_SINTEGER, TEXT_RANGE)],
  [
    'cmi.interactions._children',
    keyword('id,objectives,time,type,correct_responses,weighting,student_response,result,latency'),
  ],
  ['cmi.interactions._count', keyword('0')],
  ['cmi.interactions.n.id', told(CMI_IDENTIFIER)],
  ['cmi.interactions.n.objectives._count', keyword('0')],
  ['cmi.interactions.n.objectives.n.id', told(CMI_IDENTIFIER)],
  ['cmi.interactions.n.time', told(CMI_TIME)],
  ['cmi.interactions.n.type', told(CMI_TYPE)],
  ['cmi.interactions.n.correct_responses._count', keyword('0')],
  ['cmi.interactions.n.correct_responses.n.pattern', told(CMI_FEEDBACK)],
  ['cmi.interactions.n.weighting', { ...told(CMI_DECIMAL), range: WEIGHTING_RANGE }],
  ['cmi.interactions.n.student_response', told(CMI_FEEDBACK)],
  ['cmi.interactions.n.result', told(CMI_RESULT)],
  ['cmi.interactions.n.latency', told(CMI_TIMESPAN)],
  ['nav.event', { ...told(NAV_EVENT), defaultvalue: '' }],
]);

/** An element that describes the runtime itself. */
function keyword(defaultvalue?: string): AddonModScormDataModelElement {
  return { mod: 'r', defaultvalue, writeerror: '402' };
}

/** An element that the site returns the next time. */
function kept(format: RegExp, range?: readonly [number, number]): AddonModScormDataModelElement {
  return { mod: 'rw', isFromSite: true, format, range, writeerror: '405' };
}

function listed(format: RegExp, defaultvalue?: string): AddonModScormDataModelElement {
  return { mod: 'rw', defaultvalue, format, writeerror: '405' };
}

/** An element that packages can write but not read. */
function told(format: RegExp): AddonModScormDataModelElement {
  return { mod: 'w', format, writeerror: '405' };
}
