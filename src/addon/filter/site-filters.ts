import { CoreFilterDefaultHandler } from '@core/filter/providers/default-filter';

/** The filters whose work sites do themselves before they give a text away, with their part of the handler's name. */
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

/** Leaves nothing for the app to do. */
export class AddonFilterSiteHandler extends CoreFilterDefaultHandler {
  constructor(
    override readonly filterName: string,
    override readonly name: string,
  ) {
    super();
  }
}
