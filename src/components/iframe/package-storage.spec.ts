import { forgetAccountStorage, getAccountStorage } from './package-storage';

it('a web page that stores too much doesn’t prevent other pages of the account from storing data', () => {
  const storage = getAccountStorage('site');
  storage.answer = 'a';

  expect(() => storage.setItem('videos', 'x'.repeat(1_100_000))).toThrow('full');
  storage.answer = 'b';
  expect({ ...storage }).toEqual({ answer: 'b' });
  forgetAccountStorage('site');
});
