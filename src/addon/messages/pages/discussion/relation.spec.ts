import type { AddonMessagesConversationMember } from '../../records';
import { AddonMessagesRelation } from './relation';

const [ME, ADA] = [1, 2];
const SENT = { contactrequests: [{ userid: ME, requesteduserid: ADA }] };
const RECEIVED = { contactrequests: [{ userid: ADA, requesteduserid: ME }] };

it.each<[string, Partial<AddonMessagesConversationMember> | undefined]>([
  ['message', undefined],
  ['message', { canmessage: true }],
  ['message', { canmessage: true, ...SENT }],
  ['blocked', { isblocked: true, canmessage: true, ...RECEIVED }],
  ['requestReceived', { canmessage: true, ...RECEIVED }],
  ['requestSent', { requirescontact: true, ...SENT }],
  ['requiresContact', { requirescontact: true }],
  ['unable', {}],
])('the text below a conversation is "%s" with %j', (footerType, member) => {
  const relation = new AddonMessagesRelation(ME);
  relation.otherMember = member && { id: ADA, fullname: 'Ada', ...member };
  expect(relation.footerType).toBe(footerType);
});
