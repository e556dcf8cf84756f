import { escapeHTML } from '@providers/utils/text/escape';
import { clone } from '@providers/utils/utils/clone';
import type {
  CoreH5PAddonLibrary,
  CoreH5PDependencyMap,
  CoreH5PLoadedLibrary,
} from '../providers/h5p/parameters';
import { libraryFromString } from '../providers/utils';
import { escapeOnce, filterXss } from './html-filter';
import { COPYRIGHT_FIELD, CoreH5PField, CoreH5PFontStyle, CoreH5POption, METADATA_FIELDS } from './semantics';

/** Finds installed libraries. */
export interface CoreH5PLibraryFinder {
  loadLibrary(
    machineName: string,
    majorVersion: number,
    minorVersion: number,
    siteId: string,
  ): Promise<CoreH5PLoadedLibrary>;
  findLibraryDependencies(
    dependencies: CoreH5PDependencyMap,
    library: Partial<CoreH5PLoadedLibrary>,
    nextWeight: number,
    editor: boolean,
    siteId: string,
  ): Promise<number>;
}

/** Elements that are also allowed if another one is. */
const TAGS_ALONG: Record<string, string[]> = {
  table: ['tr', 'td', 'th', 'colgroup', 'thead', 'tbody', 'tfoot'],
  b: ['strong'],
  i: ['em'],
  ul: ['li'],
  ol: ['li'],
  del: ['s'],
  strike: ['s'],
};

const COLOR = '(?:#[a-f0-9]{6}|rgba?\\([0-9, ]+\\))';
const STYLES: Record<CoreH5PFontStyle, RegExp> = {
  size: /^font-size: *[\d.]+(?:em|px|%) *;?$/i,
  family: /^font-family:[-a-z0-9," ]+;?$/i,
  color: new RegExp(`^color: *${COLOR} *;?$`, 'i'),
  background: new RegExp(`^background-color: *${COLOR} *;?$`, 'i'),
  spacing: /^letter-spacing: *[\d.]+(?:em|px|%) *;?$/i,
  height: /^line-height: *[\d.]+(?:em|px|%)? *;?$/i,
};
const ALIGNMENT = /^text-align: *(?:center|left|right);?$/i;

/** Path from the content's folder that editors write before the names of its files. */
const FOREIGN_FOLDER = /^(?:\.\.\/){1,2}(?:.*content\/)?(?:\d+|editor)\/(?=.)/;
const SUB_CONTENT_ID = /^\{?[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}\}?$/;

/** The properties that a file has besides its path, by the type of its field. */
const FILE_MEMBERS: Record<string, string[]> = {
  image: ['width', 'height', 'originalImage'],
  video: ['width', 'height', 'codecs', 'quality', 'bitrate'],
};

/**
 * Validates the parameters of one content: converts each value to the type that its library describes, and removes
 * unknown ones. It also collects the libraries that the content uses. Create a new instance for each content.
 *
 * The result of each step replaces the value; null removes it.
 */
export class CoreH5PContentValidator {
  private readonly dependencies: CoreH5PDependencyMap = {};
  private readonly libraries = new Map<string, Promise<CoreH5PLoadedLibrary>>();
  private nextWeight = 1;

  constructor(
    private readonly finder: CoreH5PLibraryFinder,
    private readonly siteId: string,
  ) {}

  getDependencies(): CoreH5PDependencyMap {
    return this.dependencies;
  }

  /** Adds an addon, a library that adds itself to contents. */
  async addon(library: CoreH5PAddonLibrary): Promise<void> {
    delete this.dependencies[`preloaded-${library.machineName}`];
    await this.noteLibrary(library);
  }

  async validateLibrary(value: any, field: CoreH5PField): Promise<unknown> {
    if (!value.library) {
      return undefined;
    }
    const library = await this.loadLibrary(value.library);
    value.params = await this.validateGroup(
      value.params,
      { type: 'group', fields: library.semantics },
      false,
    );
    if (value.metadata) {
      value.metadata = await this.validateMetadata(value.metadata);
    }
    keepMembers(value, ['library', 'params', 'subContentId', 'metadata', ...(field.extraAttributes ?? [])]);
    if (value.subContentId && !SUB_CONTENT_ID.test(value.subContentId)) {
      delete value.subContentId;
    }
    await this.noteLibrary(library);

    return value;
  }

  async validateMetadata(metadata: object): Promise<unknown> {
    const copy = { license: 'U', ...clone(metadata) };

    return this.validateGroup(copy, { type: 'group', fields: METADATA_FIELDS }, false);
  }

  /** @param flatten Whether a group with a single field has the value of that field. */
  async validateGroup(value: any, field: CoreH5PField, flatten = true): Promise<unknown> {
    const fields = field.fields!;
    if (flatten && fields.length === 1 && field.isSubContent !== true) {
      return this.validate(value, fields[0]);
    }
    if (typeof value !== 'object' || value === null || Array.isArray(value)) {
      // An empty list often means a group without values.
      return value?.length ? null : value;
    }
    for (const name of Object.keys(value)) {
      if (field.isSubContent === true && name === 'subContentId') {
        continue;
      }
      const member = fields.find(other => other.name === name);
      const result = member
        ? await this.validate(value[name], field.optional ? { ...member, optional: true } : member)
        : null;
      if (result === null) {
        delete value[name];
      } else {
        value[name] = result;
      }
    }

    return value;
  }

  async validateList(value: any, field: CoreH5PField): Promise<unknown[] | null> {
    const validate = this.getStep(field.field!);
    const entries = getEntries(value).slice(0, field.max === undefined ? undefined : Number(field.max));
    const results: unknown[] = [];
    for (const [name, entry] of entries) {
      if (Array.isArray(value) || /^\s*[+-]?\d/.test(name)) {
        results.push(await validate(entry));
      }
    }
    const kept = results.filter(result => result !== null);

    return kept.length ? kept : null;
  }

  private validate(value: unknown, field: CoreH5PField): unknown {
    return this.getStep(field)(value);
  }

  /** Throws for an unknown type, even if the field has no value. */
  private getStep(field: CoreH5PField): (value: any) => unknown {
    switch (field.type) {
      case 'text':
        return value => validateText(value, field);
      case 'number':
        return value => validateNumber(value, field);
      case 'boolean':
        return value => !!value;
      case 'select':
        return value => validateSelect(value, field);
      case 'list':
        return value => this.validateList(value, field);
      case 'group':
        return value => this.validateGroup(value, field);
      case 'file':
      case 'image':
        return value => this.validateFile(value, field);
      case 'video':
      case 'audio':
        return value => this.validateSources(value, field);
      case 'library':
        return value => this.validateLibrary(value, field);
      default:
        throw new Error(`A content has a field of the unknown type "${field.type}"`);
    }
  }

  private async validateSources(value: any, field: CoreH5PField): Promise<unknown> {
    for (const source of Object.values(value ?? {})) {
      await this.validateFile(source, field);
    }

    return value;
  }

  private async validateFile(value: any, field: CoreH5PField): Promise<unknown> {
    value.path = escapeHTML(value.path.replace(FOREIGN_FOLDER, '').replace(/#tmp$/, ''));
    keepMembers(value, [
      'path',
      'mime',
      'copyright',
      ...(FILE_MEMBERS[field.type] ?? []),
      ...(field.extraAttributes ?? []),
    ]);
    for (const name of ['mime', 'codecs'].filter(text => value[text])) {
      value[name] = escapeHTML(String(value[name]));
    }
    for (const name of ['width', 'height', 'bitrate'].filter(number => number in value)) {
      value[name] = parseInt(value[name], 10);
    }
    if ('quality' in value) {
      const { level, label } = value.quality ?? {};
      if (level && label) {
        value.quality = { level: parseInt(level), label: escapeOnce(String(label)) };
      } else {
        delete value.quality;
      }
    }
    if ('copyright' in value) {
      value.copyright = await this.validateGroup(value.copyright, COPYRIGHT_FIELD);
    }

    return value;
  }

  private loadLibrary(name: string): Promise<CoreH5PLoadedLibrary> {
    let library = this.libraries.get(name);
    if (!library) {
      const ref = libraryFromString(name);
      if (!ref) {
        throw new Error(`"${name}" names no library`);
      }
      const { machineName, majorVersion, minorVersion } = ref;
      library = this.finder.loadLibrary(machineName, majorVersion, minorVersion, this.siteId);
      this.libraries.set(name, library);
    }

    return library;
  }

  /** Adds a library after all its dependencies: they load in this order. */
  private async noteLibrary(library: CoreH5PLoadedLibrary | CoreH5PAddonLibrary): Promise<void> {
    const key = `preloaded-${library.machineName}`;
    if (this.dependencies[key]) {
      return;
    }
    const entry = { library, type: 'preloaded' as const, weight: 0 };
    this.dependencies[key] = entry;
    entry.weight = await this.finder.findLibraryDependencies(
      this.dependencies,
      library,
      this.nextWeight,
      false,
      this.siteId,
    );
    this.nextWeight = entry.weight + 1;
  }
}

function validateText(value: unknown, { tags, font = {}, maxLength }: CoreH5PField): string {
  const text = typeof value === 'string' ? value : '';
  if (!tags) {
    return escapeOnce(text).slice(0, maxLength);
  }
  const allowedTags = ['div', 'span', 'p', 'br', ...tags, ...tags.flatMap(tag => TAGS_ALONG[tag] ?? [])];
  const styles = Object.entries(STYLES)
    .filter(([name]) => font[name as CoreH5PFontStyle] === true)
    .map(([, style]) => style);

  return filterXss(text, allowedTags, [...styles, ALIGNMENT]).slice(0, maxLength);
}

function validateNumber(value: unknown, { min, max, step, decimals }: CoreH5PField): number | string {
  let number: number | string = typeof value === 'object' && value ? 0 : Number(value);
  number = Number.isFinite(number) ? number : 0;
  if (min !== undefined && number < Number(min)) {
    number = min;
  } else if (max !== undefined && number > Number(max)) {
    number = max;
  }
  if (step) {
    const base = Number(min ?? 0);
    const steps = (Number(number) - base) / step;
    // Allows for rounding errors: 0.3 is three steps of 0.1.
    const isOnGrid = Math.abs(steps - Math.round(steps)) < 1e-9;
    number = isOnGrid ? number : base + Math.trunc(steps) * step;
  }

  return decimals === undefined ? number : Number(number).toFixed(decimals);
}

function validateSelect(value: any, { options = [], optional, multiple }: CoreH5PField): string | string[] {
  const valid = options.flatMap(getValues).map(String);
  const isValid = (choice: unknown): boolean =>
    !options.length || !!optional || valid.includes(String(choice));
  const clean = (choice: unknown): string => escapeOnce(String(choice ?? ''));
  if (multiple) {
    return getEntries(value)
      .map(([, choice]) => choice)
      .filter(isValid)
      .map(clean);
  }
  const choice = Array.isArray(value) ? value[0] : value;

  return clean(isValid(choice) ? choice : options[0].value);
}

function getValues({ type, value, options = [] }: CoreH5POption): unknown[] {
  return type === 'optgroup' ? options.map(option => option.value) : value ? [value] : [];
}

/** Parameters may contain an object instead of a list. */
function getEntries(value: any): [string, unknown][] {
  if (value === null || (typeof value === 'string' && value)) {
    throw new Error('A content has something else in the place of a list');
  }

  return Object.entries(value);
}

function keepMembers(value: Record<string, unknown>, names: string[]): void {
  for (const name of Object.keys(value).filter(other => !names.includes(other))) {
    delete value[name];
  }
}
