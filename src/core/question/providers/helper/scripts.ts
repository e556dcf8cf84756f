import { escapeForRegex } from '@providers/utils/text/escape';
import { parseJSON } from '@providers/utils/text/plain';
import type { CoreQuestionData } from '../../types';

const SCRIPT = /<script[^>]*>[\s\S]*?<\/script>/g;

/** Extracts the scripts of a question, and the arguments that they would have started with. */
export function extractQuestionScripts(question: CoreQuestionData, usageId: number): void {
  const scripts = question.html?.match(SCRIPT) ?? [];
  question.scriptsCode = scripts.join('');
  question.initObjects = null;
  question.amdArgs = null;
  if (!scripts.length) {
    return;
  }
  question.html = question.html.replace(SCRIPT, '');

  const type = escapeForRegex(question.type);
  const initCall = new RegExp(`O\\.qtype_${type}\\.init_question\\((.*?\\})\\);`, 'g');
  const moduleCall = new RegExp(
    `require\\(\\[["']qtype_${type}/question["']\\], ?function\\(amd\\) ?\\{ ?amd\\.init\\(` +
      `(["'](?:q|question-${usageId}-)${question.slot}["'].*)`,
  );
  for (const script of scripts) {
    const object = [...script.matchAll(initCall)].at(-1);
    const list = moduleCall.exec(script);
    if (object) {
      question.initObjects = parseJSON(object[1], null);
    }
    if (list) {
      question.amdArgs = parseArguments(list[1]);
    }
  }
}

/** Parses the arguments at the start of some code. A string in them may look like the end of the call. */
function parseArguments(code: string): any[] | null {
  for (const { index } of code.matchAll(/\);/g)) {
    const list = parseJSON(`[${code.slice(0, index)}]`, null);
    if (list) {
      return list;
    }
  }

  return null;
}
