import { CoreSecretsProvider } from './secrets';

it('a secret can be read after a restart, as a text that never was one', async () => {
  const stored = await Promise.all([1, 2].map(() => new CoreSecretsProvider().encrypt('Şifre 🔑')));
  expect(stored[0]).not.toBe(stored[1]);

  const secrets = new CoreSecretsProvider();
  const texts = await Promise.all([...stored, 'old text'].map(text => secrets.decrypt(text)));
  expect(texts).toEqual(['Şifre 🔑', 'Şifre 🔑', 'old text']);
});
