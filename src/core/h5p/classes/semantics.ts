/** One field of a content's parameters, as described by its library. Properties that only editors need aren't listed. */
export interface CoreH5PField {
  name?: string;
  type: string;
  /** A select field may then have any value, and so may the fields of an optional group. */
  optional?: boolean;
  /** For groups. */
  fields?: CoreH5PField[];
  /** Whether a group is a content with its own id. */
  isSubContent?: boolean;
  /** The type of a list's items. */
  field?: CoreH5PField;
  /** For numbers. Lists only have `max`. */
  min?: number | string;
  max?: number | string;
  step?: number;
  decimals?: number;
  /** Allowed elements in a text. Without this list, none are allowed. */
  tags?: string[];
  font?: Partial<Record<CoreH5PFontStyle, boolean>>;
  maxLength?: number;
  options?: CoreH5POption[];
  multiple?: boolean;
  /** Properties that are kept although no field describes them. */
  extraAttributes?: string[];
}

export type CoreH5PFontStyle = 'size' | 'family' | 'color' | 'background' | 'spacing' | 'height';

/** An option of a select field, or several under one heading. */
export interface CoreH5POption {
  type?: 'optgroup';
  value?: string | number;
  options?: CoreH5POption[];
}

const LICENSES = ['CC BY', 'CC BY-SA', 'CC BY-ND', 'CC BY-NC', 'CC BY-NC-SA', 'CC BY-NC-ND'];

/** The metadata of a content that is nested in another one. */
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

/** Copyright information of a picture, sound or video. */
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
