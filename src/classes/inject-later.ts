import { Injector, ProviderToken, inject } from '@angular/core';

/**
 * Looks a service up on first use. Where two services need each other, the one that needs the other less takes it
 * this way; the token comes from a function because the other file may still be loading.
 */
export function injectLater<T>(token: () => ProviderToken<T>): () => T {
  const injector = inject(Injector);
  let service: T | undefined;

  return () => (service ??= injector.get(token()));
}
