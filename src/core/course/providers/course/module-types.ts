/** The types of module for which the app has an icon and a name of its own. */
export const CORE_MODULES = [
  'assign',
  'assignment',
  'book',
  'chat',
  'choice',
  'data',
  'database',
  'date',
  'external-tool',
  'feedback',
  'file',
  'folder',
  'forum',
  'glossary',
  'ims',
  'imscp',
  'label',
  'lesson',
  'lti',
  'page',
  'quiz',
  'resource',
  'scorm',
  'survey',
  'url',
  'wiki',
  'workshop',
];

const OTHER = 'external-tool';

export function getModuleIconSrc(moduleName: string, modicon?: string): string {
  const isKnown = CORE_MODULES.includes(moduleName);

  return (!isKnown && modicon) || `assets/img/mod/${isKnown ? moduleName : OTHER}.svg`;
}

/** @param translate Gives a key back that has no text. */
export function translateModuleName(moduleName: string, translate: (key: string) => string): string {
  const name = CORE_MODULES.includes(moduleName) ? moduleName : OTHER;
  const key = `core.mod_${name}`;
  const text = translate(key);

  return text === key ? name : text;
}
