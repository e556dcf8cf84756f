/** One field of a content's parameters, as a library describes it. What only editors need isn't named here. */
export interface CoreH5PField {
  name?: string;
  type: string;
  /** A choice may have any value; so may those in a group that is optional. */
  optional?: boolean;
  /** Of a group. */
  fields?: CoreH5PField[];
  /** Whether a group is a content of its own, which has an id. */
  isSubContent?: boolean;
  /** What a list consists of. */
  field?: CoreH5PField;
  /** Of a number. A list only has `max`. */
  min?: number | string;
  max?: number | string;
  step?: number;
  decimals?: number;
  /** Elements that may stand in a text. Without the list, it has none. */
  tags?: string[];
  font?: Partial<Record<CoreH5PFontStyle, boolean>>;
  maxLength?: number;
  options?: CoreH5POption[];
  multiple?: boolean;
  /** Members that stay although nothing describes them. */
  extraAttributes?: string[];
}

export type CoreH5PFontStyle = 'size' | 'family' | 'color' | 'background' | 'spacing' | 'height';

/** A value that can be chosen, or several under one heading. */
export interface CoreH5POption {
  type?: 'optgroup';
  value?: string | number;
  options?: CoreH5POption[];
}

const LICENSES = ['CC BY', 'CC BY-SA', 'CC BY-ND', 'CC BY-NC', 'CC BY-NC-SA', 'CC BY-NC-ND'];

/** What is known of a content that stands in another one. */
export const METADATA_FIELDS: CoreH5PField[] = [
  { name: 'title', type: 'text' },
  {
    name: 'license',
    type: 'select',
    options: choices('U', ...LICENSES, 'CC0 1.0', 'CC PDM', 'GNU GPL', 'PD', 'ODC PDDL', 'C'),
  },
  { name: 'licenseVersion', type: 'select', optional: true },
  { name: 'yearFrom', type: 'number', min: '-9999', max: '9999' },
  { name: 'yearTo', type: 'number', min: '-9999', max: '9999' },
  { name: 'source', type: 'text' },
  {
    name: 'authors',
    type: 'list',
    field: {
      type: 'group',
      fields: [
        { name: 'name', type: 'text' },
        { name: 'role', type: 'select', options: choices('Author', 'Editor', 'Licensee', 'Originator') },
      ],
    },
  },
  { name: 'licenseExtras', type: 'text' },
  {
    name: 'changes',
    type: 'list',
    field: {
      type: 'group',
      fields: [
        { name: 'date', type: 'text' },
        { name: 'author', type: 'text' },
        { name: 'log', type: 'text' },
      ],
    },
  },
  { name: 'authorComments', type: 'text' },
  { name: 'contentType', type: 'text' },
  { name: 'defaultLanguage', type: 'text' },
];

/** Whose work a picture, sound or film is. */
export const COPYRIGHT_FIELD: CoreH5PField = {
  type: 'group',
  fields: [
    { name: 'title', type: 'text' },
    { name: 'author', type: 'text' },
    { name: 'year', type: 'text' },
    { name: 'source', type: 'text' },
    { name: 'license', type: 'select', options: choices('U', ...LICENSES, 'GNU GPL', 'PD', 'C') },
    { name: 'version', type: 'select' },
  ],
};

function choices(...values: string[]): CoreH5POption[] {
  return values.map(value => ({ value }));
}
