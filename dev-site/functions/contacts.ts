import {
  AddonMessagesBlockedUsersAnswer,
  AddonMessagesContactsAnswer,
  AddonMessagesConversationMember,
  BLOCK_CONTACTS,
  BLOCK_USER,
  CONFIRM_CONTACT_REQUEST,
  COUNT_CONTACT_REQUESTS,
  CREATE_CONTACTS,
  CREATE_CONTACT_REQUEST,
  DECLINE_CONTACT_REQUEST,
  DELETE_CONTACTS,
  GET_BLOCKED_USERS,
  GET_CONTACTS,
  GET_CONTACT_REQUESTS,
  GET_MEMBER_INFO,
  GET_USER_CONTACTS,
  SEARCH_CONTACTS,
  UNBLOCK_CONTACTS,
  UNBLOCK_USER,
} from '../../src/addon/messages/site-functions';
import { Refusal, UserCallContext, UserFunctions } from '../call';
import { RESERVED, makeContacts } from '../school/conversations';
import { tellContactRequest } from '../school/notifications';
import { featureState } from '../state';
import { notify } from './notifications';
import { fold, getPreference } from './people';
import { fullName, pictureUrl } from './site';

const getState = featureState(makeContacts);

/** The preference for who may write to a user. */
const PRIVACY = 'message_blocknoncontacts';
const ONLY_CONTACTS = '1';

/** Functions that only sites with conversations have. */
export const CONTACT_REQUEST_FUNCTIONS: UserFunctions = {
  [GET_MEMBER_INFO]: ({ userids }: { userids: string[] }, context): AddonMessagesConversationMember[] =>
    userids.map(id => describeMember(Number(id), context)),
  [GET_USER_CONTACTS]: (page: Page, context): AddonMessagesConversationMember[] =>
    cut(listContacts(context), page).map(id => describeMember(id, context)),
  [GET_CONTACT_REQUESTS]: (page: Page, context): AddonMessagesConversationMember[] =>
    cut(listAsking(context), page).map(id => describeMember(id, context)),
  [COUNT_CONTACT_REQUESTS]: (_params, context): number => listAsking(context).length,
  [CREATE_CONTACT_REQUEST]: ({ requesteduserid }: { requesteduserid: string }, context): null => {
    const to = Number(requesteduserid);
    if (isBlocked(to, context.user.id, context)) {
      throw new Refusal('usercantbecontacted', 'This person does not accept your request.');
    }
    const { requests } = getState(context.state);
    if (!requests.some(one => one.from === context.user.id && one.to === to)) {
      requests.push({ from: context.user.id, to });
      notify(to, tellContactRequest(context.user.id, fullName(context.user)), context.state);
    }

    return null;
  },
  [CONFIRM_CONTACT_REQUEST]: ({ userid }: { userid: string }, context): null => {
    dropRequest(Number(userid), context);
    addContact(Number(userid), context);

    return null;
  },
  [DECLINE_CONTACT_REQUEST]: ({ userid }: { userid: string }, context): null => {
    dropRequest(Number(userid), context);

    return null;
  },
  [BLOCK_USER]: ({ blockeduserid }: { blockeduserid: string }, context): null =>
    setBlocked([blockeduserid], true, context),
  [UNBLOCK_USER]: ({ unblockeduserid }: { unblockeduserid: string }, context): null =>
    setBlocked([unblockeduserid], false, context),
};

/** Functions that every site with messages has. */
export const CONTACT_FUNCTIONS: UserFunctions = {
  [GET_CONTACTS]: (_params, context): AddonMessagesContactsAnswer => {
    const contacts = listContacts(context).map(id => describeMember(id, context));

    return {
      online: contacts.filter(({ isonline }) => isonline),
      offline: contacts.filter(({ isonline }) => !isonline),
      strangers: [],
    };
  },
  [GET_BLOCKED_USERS]: (_params, context): AddonMessagesBlockedUsersAnswer => ({
    users: getState(context.state)
      .blocked.filter(({ by }) => by === context.user.id)
      .map(({ whom }) => describeMember(whom, context)),
    warnings: [],
  }),
  [CREATE_CONTACTS]: ({ userids }: { userids: string[] }, context): null => {
    userids.forEach(id => addContact(Number(id), context));

    return null;
  },
  [DELETE_CONTACTS]: ({ userids }: { userids: string[] }, context): null => {
    const state = getState(context.state);
    state.pairs = state.pairs.filter(
      pair => !pair.includes(context.user.id) || !pair.some(id => userids.includes(String(id))),
    );

    return null;
  },
  [BLOCK_CONTACTS]: ({ userids }: { userids: string[] }, context): null => setBlocked(userids, true, context),
  [UNBLOCK_CONTACTS]: ({ userids }: { userids: string[] }, context): null =>
    setBlocked(userids, false, context),
  [SEARCH_CONTACTS]: ({ searchtext }: { searchtext: string }, context): AddonMessagesConversationMember[] =>
    searchPeople(searchtext, context).map(id => describeMember(id, context)),
};

/** The ids of the other users whose names contain the text. */
export function searchPeople(text: string, { state, user }: UserCallContext): number[] {
  return state.users
    .filter(one => one.id !== user.id && fold(fullName(one)).includes(fold(text)))
    .map(({ id }) => id);
}

export function isContact(userId: number, { state, user }: UserCallContext): boolean {
  return getState(state).pairs.some(pair => pair.includes(userId) && pair.includes(user.id));
}

export function describeMember(id: number, context: UserCallContext): AddonMessagesConversationMember {
  const { state, user } = context;
  const member = state.users.find(one => one.id === id)!;

  return {
    id,
    fullname: fullName(member),
    profileimageurl: pictureUrl(member, context),
    profileimageurlsmall: pictureUrl(member, context),
    isonline: id % 2 === 0,
    showonlinestatus: true,
    isblocked: isBlocked(user.id, id, context),
    iscontact: isContact(id, context),
    isdeleted: false,
    canmessage: !explainSilence(id, context),
    requirescontact: requiresContact(id, context),
    contactrequests: getState(state)
      .requests.filter(({ from, to }) => [from, to].includes(user.id) && [from, to].includes(id))
      .map(({ from, to }) => ({ userid: from, requesteduserid: to })),
  };
}

/** The reason why the user can't write to somebody. `undefined` when they can. */
export function explainSilence(userId: number, context: UserCallContext): string | undefined {
  const { user } = context;
  const isSilent =
    isBlocked(userId, user.id, context) ||
    isBlocked(user.id, userId, context) ||
    (requiresContact(userId, context) && userId !== user.id && !isContact(userId, context));

  return isSilent ? 'You cannot send messages to this person.' : undefined;
}

export function getPrivacy(userId: number, { state }: UserCallContext): number {
  return Number(getPreference(state, userId, PRIVACY) ?? (RESERVED.includes(userId) ? ONLY_CONTACTS : 0));
}

interface Page {
  limitfrom: string;
  limitnum: string;
}

function cut(ids: number[], { limitfrom, limitnum }: Page): number[] {
  return ids.slice(Number(limitfrom), Number(limitfrom) + Number(limitnum));
}

function requiresContact(userId: number, context: UserCallContext): boolean {
  return getPrivacy(userId, context) === Number(ONLY_CONTACTS);
}

function isBlocked(by: number, whom: number, { state }: UserCallContext): boolean {
  return getState(state).blocked.some(one => one.by === by && one.whom === whom);
}

function setBlocked(userIds: string[], isOn: boolean, { state, user }: UserCallContext): null {
  const contacts = getState(state);
  contacts.blocked = [
    ...contacts.blocked.filter(({ by, whom }) => by !== user.id || !userIds.includes(String(whom))),
    ...(isOn ? userIds.map(id => ({ by: user.id, whom: Number(id) })) : []),
  ];

  return null;
}

function listContacts({ state, user }: UserCallContext): number[] {
  return getState(state)
    .pairs.filter(pair => pair.includes(user.id))
    .map(([a, b]) => (a === user.id ? b : a));
}

/** The ids of the users who have asked to be a contact of the user. */
function listAsking({ state, user }: UserCallContext): number[] {
  return getState(state)
    .requests.filter(({ to }) => to === user.id)
    .map(({ from }) => from);
}

function addContact(userId: number, context: UserCallContext): void {
  if (!isContact(userId, context)) {
    getState(context.state).pairs.push([context.user.id, userId]);
  }
}

function dropRequest(userId: number, { state, user }: UserCallContext): void {
  const contacts = getState(state);
  const requests = contacts.requests.filter(({ from, to }) => from !== userId || to !== user.id);
  if (requests.length === contacts.requests.length) {
    throw new Refusal('errorcontactrequestdoesnotexist', 'There is no such request.');
  }
  contacts.requests = requests;
}
