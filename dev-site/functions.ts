import type {
  CoreActivityAllowedGroupsAnswer,
  CoreActivityGroupModeAnswer,
  CoreAutoLoginKeyAnswer,
  CoreCallExternalFunctionsAnswer,
  CoreSiteConfigAnswer,
  CoreSiteInfo,
  CoreSitePublicConfig,
  CoreUserGroupsInCourseAnswer,
} from '../src/providers/site-functions';
import type {
  AgeVerificationAnswer,
  AgreePolicyAnswer,
  IsMinorAnswer,
  PasswordResetAnswer,
  SignupAnswer,
  SignupSettings,
} from '../src/core/login/site-functions';
import { LAUNCH_PAGE } from '../src/core/login/site-functions';
import type { SchoolUser } from './school';
import type { SiteState } from './state';

export interface CallContext {
  state: SiteState;
  /** The site's address, as the caller reaches it. */
  root: string;
  /** Whoever holds the token; nobody before the login. */
  user?: SchoolUser;
}

export type SiteFunction = (params: Record<string, any>, context: CallContext) => unknown;

/** The answer with which a function says no. */
export class Refusal extends Error {
  constructor(
    readonly errorcode: string,
    message: string,
    readonly exception = 'site_exception',
  ) {
    super(message);
  }
}

/** What may be called without a token. */
export const PUBLIC_FUNCTIONS: Record<string, SiteFunction> = {
  tool_mobile_get_public_config: (_params, context) => publicConfig(context),
  core_auth_request_password_reset: requestPasswordReset,
  core_auth_is_age_digital_consent_verification_enabled: (): AgeVerificationAnswer => ({ status: true }),
  core_auth_is_minor: ({ age }): IsMinorAnswer => ({ status: Number(age) < 16 }),
  auth_email_get_signup_settings: (_params, { root }): SignupSettings => ({
    namefields: ['firstname', 'lastname'],
    passwordpolicy: 'The password must have at least 8 characters.',
    sitepolicy: `${root}/policy.html`,
    country: 'TR',
    defaultcity: 'Pelmar',
    recaptchapublickey: 'development',
    profilefields: [],
  }),
  auth_email_signup_user: signUp,
};

/** What needs a token, with one exception: whoever can't use the site yet may still call the first ones. */
export const USER_FUNCTIONS: Record<string, SiteFunction> = {
  core_webservice_get_site_info: (_params, context) => siteInfo(context),
  core_user_agree_site_policy: (_params, { user }): AgreePolicyAnswer => {
    delete user!.unfinished;

    return { status: true };
  },
  tool_mobile_get_autologin_key: (_params, { root }): CoreAutoLoginKeyAnswer => ({
    autologinurl: `${root}/admin/tool/mobile/autologin.php`,
    key: 'development',
  }),
  tool_mobile_get_config: (): CoreSiteConfigAnswer => ({
    settings: [
      { name: 'sitename', value: SITE_NAME },
      { name: 'tool_mobile_disabledfeatures', value: '' },
      { name: 'tool_mobile_custommenuitems', value: 'Library|https://library.varnholt.example/|browser' },
    ],
  }),
  core_group_get_activity_allowed_groups: ({ cmid, userid }, { state }): CoreActivityAllowedGroupsAnswer => {
    const course = state.courses.find(({ activities }) => activities.some(one => one.cmid === Number(cmid)));
    const isTeacher = !!course?.teachers.includes(Number(userid));
    const groups = course?.groups.filter(({ members }) => isTeacher || members.includes(Number(userid)));

    return { groups: (groups ?? []).map(({ id, name }) => ({ id, name })), canaccessallgroups: isTeacher };
  },
  core_group_get_activity_group_mode: ({ cmid }, { state }): CoreActivityGroupModeAnswer => {
    const activity = state.courses
      .flatMap(({ activities }) => activities)
      .find(one => one.cmid === Number(cmid));
    if (!activity) {
      throw new Refusal('invalidcoursemodule', 'This activity does not exist.');
    }

    return { groupmode: activity.groupmode };
  },
  core_group_get_user_groups_in_course: ({ courseid, userid }, { state }): CoreUserGroupsInCourseAnswer => ({
    groups: (state.courses.find(({ id }) => id === Number(courseid))?.groups ?? [])
      .filter(({ members }) => members.includes(Number(userid)))
      .map(({ id, name }) => ({ id, name })),
  }),
  tool_mobile_call_external_functions: ({ requests }, context): CoreCallExternalFunctionsAnswer => ({
    responses: ((requests ?? []) as { methodname: string; args: string }[]).map(({ methodname, args }) => {
      try {
        return { error: false, data: callFunction(methodname, JSON.parse(args || '{}'), context) };
      } catch (error) {
        return { error: true, exception: describeRefusal(error) };
      }
    }),
  }),
};

const SITE_NAME = 'Varnholt Pelmar College';

/** What a user can call whose account isn't ready yet. */
const ALWAYS_ALLOWED = [
  'core_webservice_get_site_info',
  'core_user_agree_site_policy',
  'tool_mobile_get_autologin_key',
];

const UNFINISHED_MESSAGES = {
  forcepasswordchangenotice: 'You must change your password to proceed.',
  usernotfullysetup: 'Your account is not fully set up yet.',
  sitepolicynotagreed: 'You have not agreed to the site policy.',
};

export function callFunction(name: string, params: Record<string, any>, context: CallContext): unknown {
  const { state, user } = context;
  state.calls.push(name);
  const run = user ? (USER_FUNCTIONS[name] ?? PUBLIC_FUNCTIONS[name]) : PUBLIC_FUNCTIONS[name];
  if (!run || state.controls.without.includes(name)) {
    throw new Refusal('invalidrecord', `Can't find the function ${name}.`, 'dml_missing_record_exception');
  }
  const refusal = state.controls.refuse[name];
  if (refusal) {
    throw new Refusal(refusal, 'The site was told to refuse this.');
  }
  if (user?.unfinished && !ALWAYS_ALLOWED.includes(name) && !PUBLIC_FUNCTIONS[name]) {
    throw new Refusal(user.unfinished, UNFINISHED_MESSAGES[user.unfinished]);
  }

  return run(params, context);
}

export function describeRefusal(error: unknown): { exception: string; errorcode: string; message: string } {
  const { exception = 'error', errorcode = 'error', message } = error as Refusal;

  return { exception, errorcode, message };
}

function publicConfig({ state, root }: CallContext): CoreSitePublicConfig {
  return {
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
        iconurl: `${root}/pix/provider.svg`,
        url: `${root}/auth/oauth2/login.php?id=1`,
      },
    ],
    tool_mobile_disabledfeatures: '',
    ...state.controls.config,
  };
}

function siteInfo({ state, root, user }: CallContext): CoreSiteInfo {
  const { id, username, firstname, lastname } = user!;
  const functions = { ...PUBLIC_FUNCTIONS, ...USER_FUNCTIONS };

  return {
    siteurl: root,
    sitename: SITE_NAME,
    username,
    userid: id,
    firstname,
    lastname,
    fullname: `${firstname} ${lastname}`,
    userpictureurl: `${root}/pluginfile.php/${id}/user/icon/f1`,
    functions: Object.keys(functions)
      .filter(name => !state.controls.without.includes(name))
      .map(name => ({ name, version: '2020061500' })),
    advancedfeatures: [{ name: 'messaging', value: 1 }],
    siteid: 1,
    version: '2020061500',
    release: '3.9 (Build: 20200615)',
    userprivateaccesskey: state.sessions.find(({ userId }) => userId === id)?.token.slice(0, 16),
    userhomepage: 1,
    userquota: 100 * 1024 * 1024,
    usermaxuploadfilesize: 50 * 1024 * 1024,
    usercanmanageownfiles: true,
    downloadfiles: 1,
    uploadfiles: 1,
  };
}

function requestPasswordReset(
  { username, email }: Record<string, any>,
  { state }: CallContext,
): PasswordResetAnswer {
  if (!username && !email) {
    return {
      status: 'dataerror',
      notice: '',
      warnings: [
        { item: 'username', warningcode: 'fieldmissing', message: 'Type a user name or an address.' },
      ],
    };
  }
  const user = state.users.find(one => one.username === username || one.email === email);

  return user
    ? { status: 'emailresetconfirmsent', notice: '<p>We have sent you a message. Follow the link in it.</p>' }
    : { status: 'emailpasswordconfirmnotsent', notice: '<p>Nobody is known by this name or address.</p>' };
}

function signUp(params: Record<string, any>, { state }: CallContext): SignupAnswer {
  const warn = (item: string, message: string): SignupAnswer => ({
    success: false,
    warnings: [{ item, itemid: 0, warningcode: 'fielderror', message }],
  });
  if (state.users.some(({ username }) => username === params.username)) {
    return warn('username', 'This user name is taken.');
  }
  if (String(params.password).length < 8) {
    return warn('password', 'The password must have at least 8 characters.');
  }
  if (params.recaptcharesponse !== 'right') {
    return warn('recaptcharesponse', 'The answer to the security question is wrong.');
  }

  const { username, password, firstname, lastname, email } = params;
  state.users.push({ id: state.newId(), username, password, firstname, lastname, email, note: 'signed up' });

  return { success: true };
}
