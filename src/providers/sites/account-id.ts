import type { CoreSite, CoreSiteInfo } from '@classes/site';
import { md5 } from '../utils/text/md5';
import { isSameServer } from '../utils/url/ownership';
import type { CoreStoredSite } from './store';

/** The id that a new account has. Sites name their accounts by it in push messages. */
export function createAccountId(siteUrl: string, username: string): string {
  return md5(siteUrl + username);
}

/**
 * The id of the account that a login belongs to: a stored one, or a new one. A server may claim to be any site, so an
 * account is found again only at the server where it was made.
 *
 * @param renewedId The account whose own page has led here. It stays the same when its site has moved: under another id,
 * the work that waits to be sent would be lost.
 */
export function findAccountId(candidate: CoreSite, stored: CoreStoredSite[], renewedId?: string): string {
  const siteUrl = candidate.getURL();
  const info = candidate.getInfo()!;
  const usualIds = [info.siteurl, siteUrl].map(address => createAccountId(address, info.username));
  const accounts = stored.filter(
    account =>
      (account.id === renewedId || isSameServer(siteUrl, account.siteUrl)) &&
      // What is stored of the user may no longer be readable.
      (account.info ? isSamePerson(account.info, info) : usualIds.includes(account.id)),
  );
  const account = accounts.find(({ id }) => id === renewedId) ?? accounts[0];
  if (account) {
    return account.id;
  }

  // Another server may have got the usual id. The address that was reached makes one then.
  let newId = usualIds[0];
  for (let address = siteUrl; stored.some(({ id }) => id === newId); address += '/') {
    newId = createAccountId(address, info.username);
  }

  return newId;
}

/**
 * People get other user names, and those of people who have left. Their ids begin anew when a school sets up its site anew;
 * then their keys for files differ, too. Whoever has taken over an address finds out the id alone at once.
 *
 * @param one The person who is known already.
 */
export function isSamePerson(one: CoreSiteInfo, other: CoreSiteInfo): boolean {
  const keys = [one, other].map(info => forgetKey(info).keyMark);

  return one.userid === other.userid && (one.username === other.username || !keys[0] || keys[0] === keys[1]);
}

/** Leaves of the key, which opens the user's files, only what it can be known by. */
export function forgetKey({ userprivateaccesskey: key, ...info }: CoreSiteInfo): CoreSiteInfo {
  return key ? { ...info, keyMark: md5(key) } : info;
}
