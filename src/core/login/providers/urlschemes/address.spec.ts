import { parseCustomAddress, splitUsername } from './address';

const S = 'orvanemobile://';

it.each([
  ['https://campus.example', undefined],
  ['', undefined],
  [`${S}token=YWJj==/#/`, ['token', 'YWJj==']],
  [`${S}token=a/b%3D%3D`, ['token', 'a/b==']],
  [
    `${S}link=https//campus.example/mod/quiz/view.php?id=3`,
    ['link', 'https://campus.example/mod/quiz/view.php?id=3'],
  ],
  [`${S}link=https%3A%2F%2Fcampus.example%2Fmy%2F/`, ['link', 'https://campus.example/my/']],
  // Common encoders don't encode slashes, and careful authors encode the site's address separately.
  [`${S}link=http%3A//campus.example/view.php%3Fid%3D2`, ['link', 'http://campus.example/view.php?id=2']],
  [
    `${S}http%3A%2F%2Fcampus.example%2Fsite?redirect=%2Fmy%2F%3Fa%3D1`,
    ['plain', 'http://campus.example/site?redirect=%2Fmy%2F%3Fa%3D1'],
  ],
  [`${S}ada@campus.example/#`, ['plain', 'ada@campus.example']],
  // Encoded characters inside of a parameter stay encoded.
  [
    `${S}campus.example?redirect=%2Fview.php%3Fd%3D3%26parent%3D5`,
    ['plain', 'campus.example?redirect=%2Fview.php%3Fd%3D3%26parent%3D5'],
  ],
  // An address that is encoded as a whole is decoded once.
  [`${S}campus.example%3Fredirect%3D%252Fmy%2526`, ['plain', 'campus.example?redirect=%2Fmy%26']],
  [`${S}100%`, ['plain', '100%']],
])('reads "%s"', (address, expected) => {
  const { form, content } = parseCustomAddress(address) ?? {};

  expect(form && [form, content]).toEqual(expected);
});

it.each([
  ['https://ada@campus.example/my?to=bob@x.example', ['ada', 'https://campus.example/my?to=bob@x.example']],
  ['ada@campus.example', ['ada', 'campus.example']],
  ['https://campus.example/~ada@home', [undefined, 'https://campus.example/~ada@home']],
  // Each of these has another host than it seems.
  ['http://x@campus.example@evil.example', undefined],
  ['https://campus.example:secret@evil.example', undefined],
  ['https://campus.example\t@x@evil.example', undefined],
  ['https:///campus.example@evil.example', undefined],
  ['', undefined],
])('the user name of "%s"', (address, expected) => {
  const split = () => splitUsername(address);
  if (expected) {
    expect(split()).toEqual({ username: expected[0], rest: expected[1] });
  } else {
    expect(split).toThrow();
  }
});
