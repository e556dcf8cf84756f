import type { CoreAppProvider } from '@providers/app';
import type { CoreDeviceGlobalization } from '../devices/globalization';
import { desktopShell } from '../shells';

export class GlobalizationErrorMock {
  static readonly UNKNOWN_ERROR = 0;
  static readonly FORMATTING_ERROR = 1;
  static readonly PARSING_ERROR = 2;
  static readonly PATTERN_ERROR = 3;

  constructor(
    readonly code: number,
    readonly message: string,
  ) {}
}

/** Returns the user's language. Numbers and dates are formatted elsewhere. */
export class GlobalizationMock implements CoreDeviceGlobalization {
  constructor(private readonly app: CoreAppProvider) {}

  getPreferredLanguage(): Promise<{ value: string }> {
    return this.getLocaleName();
  }

  async getLocaleName(): Promise<{ value: string }> {
    const value = this.getCurrentlocale();
    if (!value) {
      throw new GlobalizationErrorMock(GlobalizationErrorMock.UNKNOWN_ERROR, 'Cannot get language');
    }

    return { value };
  }

  /** A language tag such as "en-US". */
  getCurrentlocale(): string {
    const browserLanguage = (navigator as { userLanguage?: string }).userLanguage || navigator.language;
    try {
      return (this.app.isDesktop() && desktopShell()!.getLocale()) || browserLanguage;
    } catch {
      return browserLanguage;
    }
  }

  readonly dateToString = notSupported;
  readonly stringToDate = notSupported;
  readonly numberToString = notSupported;
  readonly stringToNumber = notSupported;
  readonly getDatePattern = notSupported;
  readonly getDateNames = notSupported;
  readonly getNumberPattern = notSupported;
  readonly getCurrencyPattern = notSupported;
  readonly isDayLightSavingsTime = notSupported;
  readonly getFirstDayOfWeek = notSupported;
}

function notSupported(): Promise<never> {
  return Promise.reject(new GlobalizationErrorMock(GlobalizationErrorMock.UNKNOWN_ERROR, 'Not supported.'));
}
