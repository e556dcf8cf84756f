import {
  ADD_COMMENTS,
  CoreCommentsAddParams,
  CoreCommentsAnswer,
  CoreCommentsCommentData,
  CoreCommentsDeleteParams,
  CoreCommentsGetParams,
  CoreCommentsList,
  DELETE_COMMENTS,
  GET_COMMENTS,
} from '../../src/core/comments/site-functions';
import { Refusal, Sent, UserCallContext, UserFunctions } from '../call';
import { escape } from '../escape';
import { findAllowed, isTeacherOf } from '../rights';
import { getHiddenNumber, makeAssignment } from '../school/assignments';
import { SchoolComment, makeComments } from '../school/comments';
import { CATEGORIES } from '../school/courses';
import { TEACHERS } from '../school/people';
import { SiteState, featureState } from '../state';
import { fullName, pictureUrl } from './site';

const PER_PAGE = 10;

/** The oldest first. */
const getComments = featureState(makeComments);

export const COMMENT_FUNCTIONS: UserFunctions = {
  [GET_COMMENTS]: ({ page, ...list }: Sent<CoreCommentsGetParams>, context): CoreCommentsAnswer => ({
    comments: getComments(context.state)
      .filter(comment => comment.list === nameList(list))
      .reverse()
      .slice(Number(page) * PER_PAGE, (Number(page) + 1) * PER_PAGE)
      .map(comment => describeComment(comment, context)),
    canpost: true,
  }),
  [ADD_COMMENTS]: ({ comments }: Sent<CoreCommentsAddParams>, context): CoreCommentsCommentData[] =>
    comments.map(({ content, ...list }) => {
      refuseMissing(list, context.state);
      const comment: SchoolComment = {
        id: context.state.newId(),
        list: nameList(list),
        userId: context.user.id,
        text: content,
        created: context.state.now(),
      };
      getComments(context.state).push(comment);

      return describeComment(comment, context);
    }),
  [DELETE_COMMENTS]: ({ comments: ids }: Sent<CoreCommentsDeleteParams>, context) => {
    const comments = getComments(context.state);
    for (const id of ids) {
      const index = comments.findIndex(comment => comment.id === Number(id));
      if (index < 0) {
        throw new Refusal('invalidrecord', 'This comment does not exist.');
      }
      if (!canDelete(comments[index], context)) {
        throw new Refusal('nopermissiontodelentry', 'You may not delete this comment.');
      }
      comments.splice(index, 1);
    }

    return null;
  },
};

function describeComment(comment: SchoolComment, context: UserCallContext): CoreCommentsCommentData {
  const { id, userId, text, created } = comment;
  const author = context.state.users.find(user => user.id === userId)!;
  const number = findHiddenNumber(comment, context);

  return {
    id,
    content: `<div class="text_to_html">${escape(text).replace(/\n/g, '<br>')}</div>`,
    timecreated: created,
    userid: userId,
    fullname: number ? `Participant ${number}` : fullName(author),
    profileimageurl: pictureUrl(number ? { ...author, picture: false } : author, context),
    delete: canDelete(comment, context),
  };
}

/** The number that replaces the name of a student in an anonymous assignment. The id of the user isn't replaced. */
function findHiddenNumber(
  { list, userId }: SchoolComment,
  { state, user }: UserCallContext,
): number | undefined {
  const [level, instance] = list.split(':');
  const { module, course } = (level === 'module' && state.findModule(Number(instance))) || {};
  const isHidden = module?.modname === 'assign' && !!makeAssignment(module.cmid).settings.blindmarking;

  return isHidden && userId !== user.id && course!.students.includes(userId)
    ? getHiddenNumber(course!, userId)
    : undefined;
}

function canDelete({ userId, list }: SchoolComment, context: UserCallContext): boolean {
  const [level, instance] = list.split(':');
  const isTeacher =
    level === 'module' ? isTeacherOf(Number(instance), context) : TEACHERS.includes(context.user.id);

  return userId === context.user.id || isTeacher;
}

/** Refuses a call about a context that doesn't exist, such as a deleted activity. */
export function refuseMissing(
  { contextlevel, instanceid }: Sent<Pick<CoreCommentsList, 'contextlevel' | 'instanceid'>>,
  state: SiteState,
): void {
  const id = Number(instanceid);
  if (contextlevel === 'module') {
    findAllowed(state, site => site.findModule(id));
  }
  const isSame = (one: { id: number }): boolean => one.id === id;
  const finders: Record<string, () => boolean> = {
    user: () => state.users.some(isSame),
    coursecat: () => CATEGORIES.some(isSame),
    course: () => state.courses.some(isSame),
  };
  if (finders[contextlevel]?.() === false) {
    throw new Refusal('invalidrecord', `There is no ${contextlevel} with the id ${instanceid}.`);
  }
}

function nameList({ contextlevel, instanceid, component, itemid, area }: Sent<CoreCommentsList>): string {
  return [contextlevel, instanceid, component, itemid, area].join(':');
}
