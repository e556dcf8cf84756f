/** Texts that a record may not have. */
const TEXTS = new Set([
  'city',
  'completed',
  'country',
  'description',
  'details',
  'externalurl',
  'feedback',
  'feedbackauthor',
  'feedbackreviewer',
  'footer',
  'fullmessagehtml',
  'groupname',
  'interests',
  'intro',
  'link',
  'location',
  'submissiongroupname',
  'submissionstatement',
  'summary',
  'title',
  'uniquehash',
]);

/** Lists that a record may not have. */
const LISTS = new Set([
  'attachmentfiles',
  'attachments',
  'contacts',
  'contentfiles',
  'customfields',
  'introattachments',
  'itemfiles',
  'overviewfiles',
  'previousattempts',
  'submissiongroupmemberswhoneedtosubmit',
  'tags',
  'usergroups',
]);

/** Sites have several ways to leave out a text or a list. This one uses them in turn. */
export function leaveGaps(value: unknown, place = 0): unknown {
  if (Array.isArray(value)) {
    return value.map(leaveGaps);
  }
  if (!value || typeof value !== 'object') {
    return value;
  }
  const turn = (Number((value as { id?: number }).id) || place) % 3;

  return Object.fromEntries(
    Object.entries(value).flatMap(([name, item]) => {
      const isMissing =
        (TEXTS.has(name) && item === '') || (LISTS.has(name) && Array.isArray(item) && !item.length);
      if (!isMissing || turn === 0) {
        return [[name, leaveGaps(item)]];
      }

      return turn === 1 && item === '' ? [[name, null]] : [];
    }),
  );
}
