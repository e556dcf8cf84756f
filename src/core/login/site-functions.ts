import type { CoreWSWarning } from '../../providers/site-functions';

/** The launch page of a site's browser login, where its public configuration names none. */
export const LAUNCH_PAGE = '/admin/tool/mobile/launch.php';

/**
 * Stands between the parts of what a site hands back at the end of a browser login: a signature, the token and the
 * private token. Chosen, as is the signature: the MD5 digest of the site's own address followed by the launch's passport.
 */
export const RETURN_SEPARATOR = ':::';

/** Parameters and answer of "core_auth_request_password_reset". */
export interface PasswordResetParams {
  username?: string;
  email?: string;
}

export interface PasswordResetAnswer {
  /** "dataerror", "emailpasswordconfirmnotsent", "emailpasswordconfirmnoemail", or another text for success. */
  status: string;
  /** The site's message for the user, with markup. */
  notice: string;
  warnings?: CoreWSWarning[];
}

/** Parameters and answer of "core_auth_is_minor". */
export interface IsMinorParams {
  age: number;
  country: string;
}

export interface IsMinorAnswer {
  status: boolean;
}

/** Chosen: "core_auth_is_age_digital_consent_verification_enabled" takes nothing. */
export interface AgeVerificationAnswer {
  status: boolean;
}

/** Chosen: "auth_email_get_signup_settings" takes nothing. */
export interface SignupSettings {
  namefields: string[];
  passwordpolicy?: string;
  sitepolicy?: string;
  defaultcity?: string;
  country?: string;
  profilefields?: SignupProfileField[];
  recaptchapublickey?: string;
}

export interface SignupProfileField {
  id?: number;
  shortname?: string;
  name?: string;
  datatype?: string;
  categoryid?: number;
  categoryname?: string;
  signup?: boolean | number;
  required?: boolean | number;
  defaultdata?: string;
  param1?: string;
  param2?: string;
  param3?: string;
}

/** Chosen: "auth_email_signup_user". */
export interface SignupParams {
  username: string;
  password: string;
  email: string;
  city: string;
  country: string;
  /** The name fields that the site asks for, such as `firstname` and `lastname`. */
  [namefield: string]: unknown;
  recaptcharesponse?: string;
  customprofilefields?: { type: string; name: string; value: unknown }[];
}

export interface SignupAnswer {
  success: boolean;
  warnings?: CoreWSWarning[];
}

/** Chosen: "core_user_agree_site_policy" takes nothing. It runs with the user's token. */
export interface AgreePolicyAnswer {
  status: boolean;
  warnings?: CoreWSWarning[];
}
