/** The statuses of the items in an attempt, by identifier. */
export type AddonModScormTrackData = ReadonlyMap<string, { status?: string }>;

type Token = '&' | '|' | '~' | '(' | ')' | boolean;

const STATUSES = new Map([
  ['passed', 'passed'],
  ['completed', 'completed'],
  ['failed', 'failed'],
  ['incomplete', 'incomplete'],
  ['browsed', 'browsed'],
  ['not attempted', 'notattempted'],
  ['p', 'passed'],
  ['c', 'completed'],
  ['f', 'failed'],
  ['i', 'incomplete'],
  ['b', 'browsed'],
  ['n', 'notattempted'],
]);

const SEPARATORS = /([&|()~])|\t/;
/** At least so many of these items: "2*{S1,S2,S3}". */
const SET = /^([0-9]+)\*\{(.+)\}$/;
/** Whether an item has a status: 'S1 = passed', 'S1 <> "p"'. */
const COMPARISON = /^(.+)(=|<>)(.+)$/;

/**
 * Whether an expression in AICC script is true in an attempt. Returns undefined for an empty expression, and throws for an invalid
 * one.
 */
export function evalPrerequisites(
  prerequisites: string,
  trackData: AddonModScormTrackData,
): boolean | undefined {
  const tokens = prerequisites
    .replace(/&amp;/gi, '&')
    .split(SEPARATORS)
    // A tab only separates two operands.
    .map(token => token?.trim())
    .filter(token => !!token)
    .map((token): Token => (/^[&|()~]$/.test(token) ? (token as Token) : evalOperand(token, trackData)));
  if (!tokens.length) {
    return undefined;
  }
  const value = readAny(tokens);
  if (tokens.length) {
    throw new Error('The prerequisites go on after their end');
  }

  return value;
}

export function isFulfilled(status?: string): boolean {
  return status === 'completed' || status === 'passed';
}

function evalOperand(operand: string, trackData: AddonModScormTrackData): boolean {
  const isDone = (identifier: string): boolean => isFulfilled(trackData.get(identifier.trim())?.status);
  const [, count, items] = SET.exec(operand) ?? [];
  if (items) {
    return items.split(',').filter(isDone).length >= Number(count);
  }
  const [, identifier, operator, word] = COMPARISON.exec(operand) ?? [];
  if (identifier) {
    const item = trackData.get(identifier.trim());
    const name = word.trim().replace(/["']/g, '');

    return !!item && (item.status === (STATUSES.get(name) ?? name)) === (operator === '=');
  }

  return isDone(operand);
}

// Each of these functions removes the tokens that it has read.

function readAny(tokens: Token[]): boolean {
  let value = readAll(tokens);
  while (tokens[0] === '|') {
    tokens.shift();
    value = readAll(tokens) || value;
  }

  return value;
}

function readAll(tokens: Token[]): boolean {
  let value = readOne(tokens);
  while (tokens[0] === '&') {
    tokens.shift();
    value = readOne(tokens) && value;
  }

  return value;
}

function readOne(tokens: Token[]): boolean {
  const token = tokens.shift();
  if (token === '~') {
    return !readOne(tokens);
  }
  if (token === '(') {
    const value = readAny(tokens);
    if (tokens.shift() !== ')') {
      throw new Error('A bracket in the prerequisites is not closed');
    }

    return value;
  }
  if (typeof token !== 'boolean') {
    throw new Error('An operand is missing in the prerequisites');
  }

  return token;
}
