import { createHash } from 'node:crypto';
import { LAUNCH_PAGE } from '../../src/core/login/site-functions';
import type {
  CoreAutoLoginKeyAnswer,
  CoreAutoLoginKeyParams,
  CoreSiteConfigAnswer,
  CoreSiteInfo,
  CoreSitePublicConfig,
} from '../../src/providers/site-functions';
import { CallContext, PublicFunctions, Refusal, Sent, UserCallContext, UserFunctions } from '../call';
import type { SchoolUser } from '../school/people';
import type { SiteState } from '../state';

export const STANDARD_SERVICE = 'orvane_mobile_app';

/** Whether the site issues tokens for a service: the second one needs the server extension. */
export function isOffered(service: string, { controls }: SiteState): boolean {
  return service === STANDARD_SERVICE || (service === EXTENDED_SERVICE && !!controls.extension);
}
/** The service of the server extension. */
export const EXTENDED_SERVICE = 'zuder_ezezev';

const SITE_NAME = 'Varnholt Pelmar College';

export const PUBLIC_SITE_FUNCTIONS: PublicFunctions = {
  tool_mobile_get_public_config: (_params, { state, root }): CoreSitePublicConfig => ({
    wwwroot: root,
    httpswwwroot: root.startsWith('https') ? root : '',
    sitename: SITE_NAME,
    enablewebservices: 1,
    enablemobilewebservice: 1,
    maintenanceenabled: state.controls.maintenance ? 1 : 0,
    maintenancemessage: state.controls.maintenance ? 'We are back at noon.' : '',
    typeoflogin: 1,
    launchurl: `${root}${LAUNCH_PAGE}`,
    registerauth: 'email',
    authinstructions: '<p>Students get their user name from the office.</p>',
    supportname: 'Help desk',
    supportemail: 'help@pelmar.varnholt.example',
    identityproviders: [
      {
        name: 'Varnholt account',
        iconurl: `${root}/pix/provider.png`,
        url: `${root}/auth/oauth2/login.php?id=1`,
      },
    ],
    tool_mobile_disabledfeatures: '',
    ...state.controls.config,
  }),
};

export const SITE_FUNCTIONS: UserFunctions = {
  tool_mobile_get_config: (_params, { state, root }): CoreSiteConfigAnswer => {
    const settings = {
      sitename: SITE_NAME,
      sitepolicy: `${root}/policy.html`,
      tool_mobile_disabledfeatures: '',
      mygradesurl: `${root}/grade/report/overview/index.php`,
      tool_mobile_custommenuitems: 'Library|https://library.varnholt.example/|browser',
      ...state.controls.settings,
    };

    return { settings: Object.entries(settings).map(([name, value]) => ({ name, value })) };
  },
  tool_mobile_get_autologin_key: (
    { privatetoken }: Sent<CoreAutoLoginKeyParams>,
    { state, root, user },
  ): CoreAutoLoginKeyAnswer => {
    const isOwn = state.sessions.some(one => one.userId === user.id && one.privateToken === privatetoken);
    if (!isOwn) {
      throw new Refusal('invalidprivatetoken', 'This private token is not yours.');
    }

    return { autologinurl: `${root}/admin/tool/mobile/autologin.php`, key: state.makeKey(user) };
  },
};

/** The information about the site and the user, without the list of functions. */
export function describeSite({ state, root, user }: UserCallContext): CoreSiteInfo {
  const { id, username, firstname, lastname } = user;

  return {
    siteurl: root,
    sitename: SITE_NAME,
    username,
    userid: id,
    firstname,
    lastname,
    lang: 'en',
    fullname: fullName(user),
    userpictureurl: pictureUrl(user, { state, root }),
    advancedfeatures: [{ name: 'messaging', value: 1 }],
    siteid: 1,
    ...(state.controls.oldRelease
      ? { version: '2016052300', release: '3.1 (Build: 20160523)' }
      : { version: '2020061500', release: '3.9 (Build: 20200615)' }),
    userprivateaccesskey: accessKey(user),
    userhomepage: 1,
    userquota: 100 * 1024 * 1024,
    usermaxuploadfilesize: state.controls.maxUpload,
    usercanmanageownfiles: true,
    downloadfiles: 1,
    uploadfiles: 1,
    ...state.controls.info,
  };
}

export function fullName({ firstname, lastname }: SchoolUser): string {
  return `${firstname} ${lastname}`.trim();
}

/** Users without a picture get the theme's, which needs no token. */
export function pictureUrl({ id, picture }: SchoolUser, { root }: CallContext): string {
  const name = picture === true ? 'f1' : picture;

  return name ? `${root}/pluginfile.php/${id}/user/icon/${name}` : `${root}/theme/image.php/sea/core/1/u/f1`;
}

/** The key that opens the user's files without a token. */
export function accessKey({ id }: SchoolUser): string {
  return createHash('md5').update(`files of ${id}`).digest('hex');
}
