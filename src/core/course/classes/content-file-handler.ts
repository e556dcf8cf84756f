import type { CorePluginFileHandler } from '@providers/plugin-file-delegate';

/**
 * Knows the files that a resource hands out. Their addresses carry a revision, which every change to the resource raises:
 * without it, an address names the same file for good.
 */
export class CoreCourseContentFileHandler implements CorePluginFileHandler {
  readonly component: string;
  private readonly revision: RegExp;

  /** @param modName The type of module, such as "folder". */
  constructor(
    readonly name: string,
    modName: string,
  ) {
    this.component = `mod_${modName}`;
    this.revision = new RegExp(`/${this.component}/content/(\\d+)/`);
  }

  isEnabled(): boolean {
    return true;
  }

  getComponentRevisionRegExp(): RegExp {
    return this.revision;
  }

  getComponentRevisionReplace(): string {
    return `/${this.component}/content/0/`;
  }
}
