import { CoreSecretsProvider } from './secrets';

it('a key that couldn’t be stored on a full disk is created when there is space', async () => {
  await new Promise(resolve => (indexedDB.deleteDatabase('orvane-secrets').onsuccess = resolve));
  const secrets = new CoreSecretsProvider();
  const full = vi.spyOn(IDBObjectStore.prototype, 'add').mockImplementation(function (this: IDBObjectStore) {
    return this.get('nothing');
  });
  await expect(secrets.encrypt('secret')).rejects.toMatchObject({ name: 'QuotaExceededError' });

  full.mockRestore();
  expect(await secrets.decrypt(await secrets.encrypt('secret'))).toBe('secret');
});

it('a secret can be read after a restart, and so can a text that was stored unencrypted', async () => {
  const stored = await Promise.all([1, 2].map(() => new CoreSecretsProvider().encrypt('Şifre 🔑')));
  expect(stored[0]).not.toBe(stored[1]);

  const secrets = new CoreSecretsProvider();
  const texts = await Promise.all([...stored, 'old text'].map(text => secrets.decrypt(text)));
  expect(texts).toEqual(['Şifre 🔑', 'Şifre 🔑', 'old text']);
});
