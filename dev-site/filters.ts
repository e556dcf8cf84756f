import type { CallContext } from './call';
import { escapeName } from './escape';
import { chooseLanguage } from './languages';
import { makeGlossaries } from './school/glossaries';

/** What goes along with every question of the app about the texts of its answer. */
export interface TextSettings {
  /** "false" for texts as they were written. */
  orvanewssettingfilter?: string;
  /** "false" for the sign that stands for the folder of their files. */
  orvanewssettingfileurl?: string;
}

const FILE_SIGN = '@@PLUGINFILE@@';
/** Such a sign, with the folder that it stands for. */
const FOLDER = /@@(\/[^@"]*)@@/g;

/** The functions whose names are HTML, like their texts. Those of people, tags and settings aren't. */
const WITH_HTML_NAMES = /^(core_(calendar|course|enrol|group)|gradereport|mod)_/;
const NAMES = new Set([
  'activityname',
  'categoryname',
  'concept',
  'coursename',
  'displayname',
  'groupname',
  'itemname',
  'name',
  'shortname',
  'subject',
  'submissiontitle',
  'title',
]);

/** What is no place for a link, a single tag, or the text between them. */
const PARTS = /<(a|button|h\d|iframe|option|script|select|style|svg|textarea)\b[^]*?<\/\1>|<[^>]*>|[^<]+/gi;
const FORMULA = /\\\(.+?\\\)|\\\[.+?\\\]/gs;

/** Tells in a text where its files are. */
export function embedFiles(text: string, folder: string): string {
  return text.replaceAll(FILE_SIGN, `@@${folder}@@`);
}

/** Makes an answer ready for its reader, as the filters of sites do. */
export function filterAnswer(
  answer: unknown,
  functionName: string,
  settings: TextSettings,
  context: CallContext,
): unknown {
  const hasHtmlNames = WITH_HTML_NAMES.test(functionName);
  const change = (text: string, name: string): string => {
    const escaped = hasHtmlNames && NAMES.has(name) ? escapeName(text) : text;
    const filtered =
      settings.orvanewssettingfilter === 'false' ? escaped : filterText(escaped, name, context);

    return filtered.replace(FOLDER, (_sign, folder: string) =>
      settings.orvanewssettingfileurl === 'false'
        ? FILE_SIGN
        : `${context.root}/webservice/pluginfile.php${folder}`,
    );
  };

  return changeTexts(answer, change);
}

function changeTexts(value: unknown, change: (text: string, name: string) => string, name = ''): unknown {
  if (typeof value === 'string') {
    return change(value, name);
  }
  if (Array.isArray(value)) {
    return value.map(item => changeTexts(item, change, name));
  }

  return value && typeof value === 'object'
    ? Object.fromEntries(
        Object.entries(value).map(([key, item]) => [
          key,
          key === 'tags' ? item : changeTexts(item, change, key),
        ]),
      )
    : value;
}

function filterText(text: string, name: string, { state, root }: CallContext): string {
  const chosen = chooseLanguage(text, state.controls.info.lang ?? 'en');
  if (!chosen.includes('<p') || name.includes('template')) {
    return chosen;
  }

  return chosen.replace(PARTS, part => (part.startsWith('<') ? part : markFormulas(linkWords(part, root))));
}

function markFormulas(text: string): string {
  return text.replace(FORMULA, formula => `<span class="nolink">${formula}</span>`);
}

/** The words of the school's glossaries, by which other texts lead to them. */
const WORDS = new Map(
  makeGlossaries().flatMap(({ cmid, entries }) =>
    entries
      .filter(({ concept }) => !concept.includes('<'))
      .map(({ concept, id }) => [concept.toLowerCase(), { id, concept, cmid }] as const),
  ),
);
const WORD = new RegExp(`(?<![\\p{L}\\\\&#])(?:${[...WORDS.keys()].join('|')})(?!\\p{L})`, 'giu');

function linkWords(text: string, root: string): string {
  return text.replace(WORD, found => {
    const { id, concept, cmid } = WORDS.get(found.toLowerCase())!;

    return `<a href="${root}/mod/glossary/showentry.php?eid=${id}&amp;displayformat=dictionary" title="${concept}" class="glossary autolink concept glossaryid${cmid}">${found}</a>`;
  });
}
