import { FRESH } from '@classes/site/presets';
import { logIn, useSchool } from '@testing/school';
import { TestServer } from '@testing/server';

it.each([
  ['www.localhost', undefined],
  ['other.localhost', 'core.login.sitehasredirect'],
])('a site that redirects to %s', async (host, message) => {
  useSchool();
  const server = new TestServer();
  const site = await logIn('student', server);
  const { calls } = await server.control({ movedTo: server.url.replace('localhost', host) });
  const read = () => site.read('core_enrol_get_users_courses', { userid: site.getUserId() }, FRESH);

  expect(
    await read().then(
      () => undefined,
      error => error,
    ),
  ).toEqual(message && { message });
  // The token hasn't reached a server with another name.
  expect((await server.control()).calls.length - calls.length).toBe(message ? 0 : 1);
});
