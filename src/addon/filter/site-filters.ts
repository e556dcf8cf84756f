import { CoreFilterDefaultHandler } from '@core/filter/providers/default-filter';

/** The filters that sites apply themselves before they send a text, with their part of the handler's name. */
export const SITE_FILTERS = {
  activitynames: 'ActivityNames',
  algebra: 'Algebra',
  censor: 'Censor',
  data: 'Data',
  emailprotect: 'EmailProtect',
  emoticon: 'Emoticon',
  glossary: 'Glossary',
  tex: 'Tex',
  tidy: 'Tidy',
  urltolink: 'UrlToLink',
};

/** A filter without any work for the app. */
export class AddonFilterSiteHandler extends CoreFilterDefaultHandler {
  constructor(
    override readonly filterName: string,
    override readonly name: string,
  ) {
    super();
  }
}
