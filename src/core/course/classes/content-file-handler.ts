import type { CorePluginFileHandler } from '@providers/plugin-file-delegate';

/**
 * Handles the files of a resource. Their addresses contain a revision, which increases with every change of the resource.
 * Without the revision, an address always refers to the same file.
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
