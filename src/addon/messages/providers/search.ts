import type { CoreSite } from '@classes/site';
import type {
  AddonMessagesConversationMember,
  AddonMessagesMessageResults,
  AddonMessagesUserResult,
  AddonMessagesUserResults,
} from '../records';
import {
  AddonMessagesSearchMessagesAnswer,
  AddonMessagesSearchParams,
  AddonMessagesSearchUsersAnswer,
  AddonMessagesUserFound,
  CONVERSATION_TYPES,
  SEARCH_CONTACTS,
  SEARCH_MESSAGES,
  SEARCH_USERS,
} from '../site-functions';
import { AddonMessagesPeople } from './people';

const LIMIT_SEARCH = 50;
/** How many users of each kind the first search for everything gives. */
const LIMIT_INITIAL_USER_SEARCH = 3;

/** Finds people and messages. Nothing of it is stored. */
export abstract class AddonMessagesSearch extends AddonMessagesPeople {
  static readonly LIMIT_SEARCH = LIMIT_SEARCH;
  static readonly LIMIT_INITIAL_USER_SEARCH = LIMIT_INITIAL_USER_SEARCH;

  /** @param limitFrom How many of each kind are known already. */
  async searchUsers(
    text: string,
    limitFrom = 0,
    limitNum = LIMIT_SEARCH,
    siteId?: string,
  ): Promise<AddonMessagesUserResults> {
    const site = await this.sites.getSite(siteId);
    const { contacts, noncontacts } = await this.search<AddonMessagesSearchUsersAnswer>(
      SEARCH_USERS,
      text,
      limitFrom,
      limitNum,
      site,
    );
    this.keepUsers([...contacts, ...noncontacts], site);

    return {
      contacts: contacts.slice(0, limitNum).map(toUserResult),
      nonContacts: noncontacts.slice(0, limitNum).map(toUserResult),
      canLoadMoreContacts: contacts.length > limitNum,
      canLoadMoreNonContacts: noncontacts.length > limitNum,
    };
  }

  /** @param limitFrom How many are known already. */
  async searchMessages(
    text: string,
    limitFrom = 0,
    limitNum = LIMIT_SEARCH,
    siteId?: string,
  ): Promise<AddonMessagesMessageResults> {
    const site = await this.sites.getSite(siteId);
    const { contacts } = await this.search<AddonMessagesSearchMessagesAnswer>(
      SEARCH_MESSAGES,
      text,
      limitFrom,
      limitNum,
      site,
    );

    return { messages: contacts.slice(0, limitNum), canLoadMore: contacts.length > limitNum };
  }

  /** Searches the names of everybody to whom the user may write. */
  async searchContacts(text: string, siteId?: string): Promise<AddonMessagesConversationMember[]> {
    const site = await this.sites.getSite(siteId);

    return site.read(SEARCH_CONTACTS, { searchtext: text, onlymycourses: 0 }, { getFromCache: false });
  }

  /** Asks for one more than wanted, which tells whether others follow. */
  private search<Answer>(
    name: string,
    text: string,
    limitFrom: number,
    limitNum: number,
    site: CoreSite,
  ): Promise<Answer> {
    const params: AddonMessagesSearchParams = {
      userid: site.getUserId()!,
      search: text,
      limitfrom: limitFrom,
      limitnum: limitNum + 1,
    };

    return site.read(name, params, { getFromCache: false });
  }
}

function toUserResult(user: AddonMessagesUserFound): AddonMessagesUserResult {
  const shared = user.conversations?.find(({ type }) => type === CONVERSATION_TYPES.individual);

  return { ...user, conversationid: shared?.id };
}
