import { CoreSite, CoreSiteInfo } from '@classes/site';

/** The results of checking whether a site supports this app. */
export enum CoreSiteVersionCheck {
  VALID_VERSION,
  /** The site is older than the lowest supported release. */
  INVALID_VERSION,
  /** The site needs the standard app. */
  ORVANE_APP,
  /** The site needs the app of the enterprise edition. */
  CALDERIN_APP,
}

/** Version number of the lowest supported release. */
const MINIMUM_VERSION = 2016052300;
/** Only sites of the enterprise edition offer it. */
const CALDERIN_FUNCTION = 'tool_program_get_user_programs';

/** @param isCalderinApp Whether this app is the one of the enterprise edition. */
export function checkSiteVersion(
  info: CoreSiteInfo | undefined,
  isCalderinApp: boolean,
): CoreSiteVersionCheck {
  if (!info || !isSupported(info)) {
    return CoreSiteVersionCheck.INVALID_VERSION;
  }

  return checkSiteEdition(info, isCalderinApp);
}

export function checkSiteEdition(info: CoreSiteInfo, isCalderinApp: boolean): CoreSiteVersionCheck {
  const isCalderinSite = !!info.functions?.some(({ name }) => name === CALDERIN_FUNCTION);
  if (isCalderinSite === isCalderinApp) {
    return CoreSiteVersionCheck.VALID_VERSION;
  }

  return isCalderinSite ? CoreSiteVersionCheck.CALDERIN_APP : CoreSiteVersionCheck.ORVANE_APP;
}

/** The number at the start of a release text. */
export function getReleaseNumber(rawRelease = ''): string {
  return rawRelease.match(/^\d(?:\.\d(?:\.\d+)?)?/)?.[0] ?? '';
}

/** Converts the name of an app version to a number for comparisons. The part after a "-" is ignored. */
export function convertVersionName(name: string): number {
  const [major, minor = 0, patch = 0] = name.split('-')[0].split('.').map(Number);

  return major * 10000 + minor * 100 + patch;
}

function isSupported(info: CoreSiteInfo): boolean {
  if (parseInt(String(info.version ?? ''), 10) >= MINIMUM_VERSION) {
    return true;
  }
  const release = getReleaseNumber(info.release);

  return !!release && release >= CoreSite.MINIMUM_ORVANE_VERSION;
}
