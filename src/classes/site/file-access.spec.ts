import { DROPPED, TestSite } from '@testing/site';
import { CoreSite } from '../site';

const FILE = 'https://site.example/pluginfile.php/12/mod_x/content/0/f.pdf';
const BY_KEY = 'https://site.example/tokenpluginfile.php/key1/12/mod_x/content/0/f.pdf';
const BY_TOKEN = 'https://site.example/webservice/pluginfile.php/12/mod_x/content/0/f.pdf?token=token1';

let server: TestSite;
let site: CoreSite;
let asked: string[];
let answer: unknown;

beforeEach(async () => {
  server = new TestSite();
  site = await server.start({});
  site.setInfo({ ...site.getInfo()!, userprivateaccesskey: 'key1' });
  asked = [];
  answer = '';
  server.scripts[new URL(BY_KEY).pathname] = ({ method, url }) => {
    asked.push(`${method} ${url}`);

    return answer;
  };
});

it('the site is asked once whether files open with the access key', async () => {
  const urls = await Promise.all([FILE, FILE].map(url => site.checkAndFixPluginfileURL(url)));

  expect(urls).toEqual([BY_KEY, BY_KEY]);
  expect(asked).toEqual([`HEAD ${BY_KEY}`]);
});

it('files open with the token where the access key does not work', async () => {
  server.app.online = false;
  expect(await site.checkTokenPluginFile(FILE)).toBe(true);

  server.app.online = true;
  answer = DROPPED;
  expect(await site.checkAndFixPluginfileURL(FILE)).toBe(BY_TOKEN);
  expect(await site.checkAndFixPluginfileURL(FILE)).toBe(BY_TOKEN);
  expect(asked).toHaveLength(1);
});

it('files open if the site returns only their path, and local ones stay as they are', async () => {
  expect(await site.checkAndFixPluginfileURL(new URL(FILE).pathname)).toBe(BY_KEY);

  const local = new URL('local-files/f.pdf', document.baseURI).pathname;
  expect(site.fixPluginfileURL(local)).toBe(local);
});

it('only addresses of the site get credentials, and only over https', () => {
  site.setInfo({ ...site.getInfo()!, siteurl: 'https://alias.example' });
  const path = '/pluginfile.php/1/f';

  expect(
    ['http://site.example', 'https://alias.example', 'https://evil.example'].map(root =>
      site.fixPluginfileURL(root + path),
    ),
  ).toEqual([
    'https://site.example/tokenpluginfile.php/key1/1/f',
    'https://alias.example/tokenpluginfile.php/key1/1/f',
    `https://evil.example${path}`,
  ]);

  site.setInfo({ ...site.getInfo()!, siteurl: 'http://alias.example' });
  expect(site.fixPluginfileURL(`http://alias.example${path}`)).toBe(`http://alias.example${path}`);
});
