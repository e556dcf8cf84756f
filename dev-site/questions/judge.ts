import type { SchoolAnswers, SchoolQuestion } from './question';

/** In these types, a field is 0 while nothing is chosen. */
const PAIRS = ['match', 'randomsamatch', 'ddwtos'];
/** In these types, a partial answer is complete. */
const FREE = ['multichoice', 'ddmarker'];
const NUMBERS = ['numerical', 'calculated', 'calculatedsimple'];
/** The largest distance of a marker from its place, in pixels. */
const REACH = 45;

/** The state of a question with these answers, during the attempt or after it was graded. */
export function judge(question: SchoolQuestion, answers: SchoolAnswers, isOver: boolean): string {
  const { type, right = {}, sample } = question;
  const isGiven = (name: string): boolean =>
    !!answers[name] && !(PAIRS.includes(type) && answers[name] === '0');
  const names = Object.keys(sample === undefined ? right : { answer: sample });
  if (type === 'description') {
    return isOver ? 'finished' : 'todo';
  }
  if (!Object.keys(answers).some(isGiven)) {
    return isOver ? 'gaveup' : 'todo';
  }
  if (!isOver && NUMBERS.includes(type)) {
    return !names.every(isGiven) ? 'todo' : /\d/.test(answers['answer']) ? 'complete' : 'invalid';
  }
  if (!isOver) {
    return FREE.includes(type) || names.every(isGiven) ? 'complete' : 'invalid';
  }
  if (sample !== undefined) {
    return 'needsgrading';
  }
  const hits = names.filter(name => isRight(right[name], answers[name])).length;
  const misses = type === 'multichoice' ? Object.keys(answers).filter(isGiven).length - hits : 0;

  return hits - misses >= names.length ? 'gradedright' : hits > misses ? 'gradedpartial' : 'gradedwrong';
}

function isRight(right: string, answer = ''): boolean {
  if (!right.includes(',')) {
    return answer.toLowerCase() === right.toLowerCase();
  }
  const [wanted, given] = [right, answer].map(text =>
    text.split(';').map(point => point.split(',').map(Number)),
  );

  return (
    wanted.length === given.length &&
    wanted.every(([x, y]) => given.some(point => Math.hypot(point[0] - x, point[1] - y) < REACH))
  );
}
