import type { CoreSite, CoreSiteInfo } from '@classes/site';
import { md5 } from '../utils/text/md5';
import { isSameServer } from '../utils/url/ownership';
import type { CoreStoredSite } from './store';

/** The id of a new account. Sites identify accounts by it in push messages. */
export function createAccountId(siteUrl: string, username: string): string {
  return md5(siteUrl + username);
}

/**
 * The id of the account for a login: a stored one, or a new one. A server may pretend to be any site, so an account is
 * only found again on the server where it was created.
 *
 * @param renewedId The account whose own page has opened the login. It keeps its id if its site has moved: with another
 * one, its unsent work would be lost.
 */
export function findAccountId(candidate: CoreSite, stored: CoreStoredSite[], renewedId?: string): string {
  const siteUrl = candidate.getURL();
  const info = candidate.getInfo()!;
  const usualIds = [info.siteurl, siteUrl].map(address => createAccountId(address, info.username));
  const accounts = stored.filter(
    account =>
      (account.id === renewedId || isSameServer(siteUrl, account.siteUrl)) &&
      // The stored information of the user may be unreadable.
      (account.info ? isSamePerson(account.info, info) : usualIds.includes(account.id)),
  );
  const account = accounts.find(({ id }) => id === renewedId) ?? accounts[0];
  if (account) {
    return account.id;
  }

  // Another server may have the usual id. Then the address that was reached is used for a new one.
  let newId = usualIds[0];
  for (let address = siteUrl; stored.some(({ id }) => id === newId); address += '/') {
    newId = createAccountId(address, info.username);
  }

  return newId;
}

/**
 * User names may change, and may be given to others. Ids start again when a school sets up its site again, but then the
 * keys for files differ too. Somebody who has taken over an address can only find out the id.
 *
 * @param one The known person.
 */
export function isSamePerson(one: CoreSiteInfo, other: CoreSiteInfo): boolean {
  const keys = [one, other].map(info => forgetKey(info).keyMark);

  return one.userid === other.userid && (one.username === other.username || !keys[0] || keys[0] === keys[1]);
}

/** Replaces the key that opens the user's files with a hash, by which it can be recognised. */
export function forgetKey({ userprivateaccesskey: key, ...info }: CoreSiteInfo): CoreSiteInfo {
  return key ? { ...info, keyMark: md5(key) } : info;
}
