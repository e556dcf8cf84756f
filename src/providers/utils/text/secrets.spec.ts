import { maskSecrets } from './secrets';

it('hides the password that a link brings, and no word that is like it', () => {
  const link = 'Opening https://a.example/mod/lesson/view.php?id=1&userpassword=a%20b&pageid=2';
  expect(maskSecrets(link)).toEqual([link.replace('a%20b', 'secret')]);
});
