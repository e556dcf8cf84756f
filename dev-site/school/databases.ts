import type { AddonModDataField, AddonModDataTemplates } from '../../src/addon/mod/data/site-functions';
import { inTwoLanguages } from '../languages';

/** The contents of one field of an entry, as sites store them. */
export interface SchoolContent {
  content?: string;
  content1?: string;
  /** Paths. */
  files?: string[];
}

export interface SchoolEntry {
  id: number;
  userId: number;
  groupId: number;
  /** Unix seconds. */
  created: number;
  /** Unix seconds. */
  modified: number;
  isApproved: boolean;
  /** Ids of its tags. */
  tags: number[];
  /** By the ids of the fields. */
  contents: Record<number, SchoolContent>;
}

export interface SchoolDatabase {
  /** The course module. */
  cmid: number;
  fields: Omit<AddonModDataField, 'dataid'>[];
  templates: AddonModDataTemplates & { csstemplate?: string };
  entries: SchoolEntry[];
}

const DAY = 24 * 3600;

/** The order and the ids of the fields of `SOURCES`. */
const FIELDS: [type: string, name: string, params?: string[]][] = [
  ['text', 'Title'],
  ['textarea', 'What it tells'],
  ['menu', 'Kind', ['Letter\r\nMap\r\nInscription']],
  ['radiobutton', 'Language', ['Greek\r\nLatin\r\nPunic & others']],
  ['checkbox', 'Places', ['Tyre\r\nCarthage\r\nOstia']],
  ['multimenu', 'Goods', ['Grain\r\nOil\r\nPurple < red']],
  ['number', 'Pages'],
  ['url', 'Link'],
  ['date', 'Seen on'],
  ['latlong', 'Found at'],
  ['picture', 'Picture', ['300', '', '1000000']],
  ['file', 'File', ['', '', '1000000']],
];

/**
 * Written by hand, as teachers do: a table across three templates, tags in attributes, and characters with a special
 * meaning.
 */
const TEMPLATES: SchoolDatabase['templates'] = {
  listtemplateheader: '<table class="sources"><tbody><tr><th>Source</th><th>About it</th></tr>',
  listtemplate: `<tr class="kind-[[Kind]]">
    <td><a href="##moreurl##">[[Title]]</a><br>##approvalstatus##</td>
    <td>[[What it tells]] {{ 7 * 6 }} @ [[Kind]]</td>
    <td>##more## ##edit## ##delete## ##approve## ##disapprove## ##comments##</td></tr>`,
  listtemplatefooter: '</tbody></table><p>More in our library.</p>',
  csstemplate: '.sources th { text-align: start } .sources td { vertical-align: top }',
};

export function makeDatabases(): SchoolDatabase[] {
  const now = Math.floor(Date.now() / 1000);
  const fields = FIELDS.map(([type, name, [param1 = '', param2 = '', param3 = ''] = []], index) => ({
    id: 601 + index,
    type,
    name,
    required: index === 0,
    param1,
    param2,
    param3,
  }));
  const entry = (
    id: number,
    userId: number,
    title: string,
    kind: string,
    text: string,
    isApproved = true,
  ): SchoolEntry => ({
    id,
    userId,
    groupId: 0,
    created: now - (40 - id) * DAY,
    modified: now - (40 - id) * DAY,
    isApproved,
    tags: id === 1 ? [7] : [],
    contents: { 601: { content: title }, 602: { content: text }, 603: { content: kind } },
  });

  return [
    {
      cmid: 206,
      fields,
      templates: TEMPLATES,
      entries: [
        entry(1, 5, 'Letter of a grain merchant', 'Letter', '<p>He waits for <b>three ships</b>.</p>'),
        entry(
          2,
          3,
          inTwoLanguages('Chart of the coast', 'Kıyı haritası'),
          'Map',
          inTwoLanguages('<p>Every harbour has its sign.</p>', '<p>Her limanın bir işareti var.</p>'),
        ),
        entry(
          3,
          5,
          'Stone at the harbour {{ 1 + 1 }} <img src=x onerror=alert(1)>',
          'Inscription',
          '<p>A vow.</p>',
          false,
        ),
      ],
    },
  ];
}
