import { createHash } from 'node:crypto';
import { RETURN_SEPARATOR } from '../src/core/login/site-functions';
import type { SiteState } from './state';

/** The few pages of the site that the app sends people to. Each gets the query of its address. */
export const PAGES: Record<string, (query: URLSearchParams, root: string, state: SiteState) => string> = {
  '/': () => page('Varnholt Pelmar College', '<p>This is the development site. The app is the way in.</p>'),
  '/policy.html': () =>
    page('Site policy', '<p>Be kind, cite your sources, and keep your password to yourself.</p>'),
  '/login/change_password.php': () =>
    page(
      'Change your password',
      `<form method="post"><label>New password <input type="password" name="password" required></label>
       <label>User name <input name="username" required></label><button>Save</button></form>`,
    ),
  '/login/forgot_password.php': () => page('Forgotten password', '<p>Ask the help desk.</p>'),
  '/login/verify_age_location.php': () =>
    page('Age and place', '<p>Younger people need a parent for this.</p>'),
  '/user/edit.php': () => page('Your profile', '<p>Complete your profile here.</p>'),
  '/webservice/recaptcha.php': () =>
    page(
      'Security question',
      `<p>Are you a person?</p>
       <button onclick="recaptchacallback('right')">Yes</button>
       <button onclick="recaptchacallback('wrong')">No</button>
       <button onclick="recaptchaexpiredcallback()">Let the answer expire</button>`,
    ),
  '/admin/tool/mobile/launch.php': launchPage,
  '/admin/tool/mobile/autologin.php': query =>
    page(
      'You are logged in',
      `<p>The app wanted to show you this: ${escape(query.get('urltogo') ?? '')}</p>`,
    ),
  '/auth/oauth2/login.php': (_query, root) => page('Varnholt account', `<p>Log in at ${root}.</p>`),
};

/** The end of a browser login: everybody is a user whose name stands in the address, or the student. */
function launchPage(query: URLSearchParams, root: string, state: SiteState): string {
  const username = query.get('username') ?? 'student';
  const user = state.users.find(one => one.username === username);
  if (!user) {
    return page('Unknown user', '<p>Nobody is known by this name.</p>');
  }
  const address = returnAddress(state, username, root, query.get('passport') ?? '');

  return page(
    'Back to the app',
    `<p>You are logged in.</p><a id="back" href="${address}">Go on in the app</a>`,
  );
}

export function returnAddress(state: SiteState, username: string, root: string, passport: string): string {
  const user = state.users.find(one => one.username === username)!;
  const { token, privateToken } = state.openSession(user);
  const signature = createHash('md5')
    .update(root + passport)
    .digest('hex');
  const text = [signature, token, privateToken].join(RETURN_SEPARATOR);

  return `orvanemobile://token=${Buffer.from(text).toString('base64')}`;
}

function escape(text: string): string {
  return text.replace(/[&<"]/g, character => `&#${character.charCodeAt(0)};`);
}

function page(title: string, body: string): string {
  return `<!doctype html><html lang="en"><meta charset="utf-8">
<meta name="viewport" content="width=device-width"><title>${title}</title>
<style>body{font:1rem/1.5 system-ui;max-width:40rem;margin:2rem auto;padding:0 1rem}label{display:block}</style>
<h1>${title}</h1>${body}</html>`;
}
