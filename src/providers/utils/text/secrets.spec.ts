import { maskSecrets } from './secrets';

it('hides the password in a link, and no similar parameter', () => {
  const link = 'Opening https://a.example/mod/lesson/view.php?id=1&userpassword=a%20b&pageid=2';
  expect(maskSecrets(link)).toEqual([link.replace('a%20b', 'secret')]);
});
