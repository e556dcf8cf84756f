import { CoreConfigConstants, CoreConfigSite } from '../../configconstants';
import { mayRunCode } from './trust';

const SCHOOL = 'https://school.example/lms';
const config = CoreConfigConstants as { siteurl: string | CoreConfigSite[] };
const { siteurl } = config;

afterEach(() => (config.siteurl = siteurl));

it.each<[string | CoreConfigSite[], string, boolean, boolean]>([
  [SCHOOL, SCHOOL, true, true],
  [SCHOOL, 'https://www.school.example/lms/', false, true],
  // Without encryption, anybody on the same network could answer.
  [SCHOOL, 'http://school.example/lms', false, false],
  [SCHOOL, 'https://school.example', false, false],
  [SCHOOL, 'https://school.example/lms/~student', false, false],
  [SCHOOL, 'https://school.example.evil.example/lms', false, false],
  [[{ url: 'https://a.example' }, { url: SCHOOL }], SCHOOL, false, true],
  [[{ url: 'https://a.example' }], SCHOOL, false, false],
  ['', SCHOOL, false, true],
  [[], SCHOOL, true, false],
])('in the edition of %j, %s from a link %s may run its code: %s', (edition, url, isFromLink, expected) => {
  config.siteurl = edition;
  expect(mayRunCode(url, isFromLink)).toBe(expected);
});
