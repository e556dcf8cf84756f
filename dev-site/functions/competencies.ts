import {
  AddonCompetencyCompetency,
  AddonCompetencyCourseCompetencies,
  AddonCompetencyCourseModule,
  AddonCompetencyCourseParams,
  AddonCompetencyInCourseParams,
  AddonCompetencyInPlanParams,
  AddonCompetencyPath,
  AddonCompetencyPlan,
  AddonCompetencyPlanDetail,
  AddonCompetencyPlanParams,
  AddonCompetencySummary,
  AddonCompetencySummaryParams,
  AddonCompetencyUserCompetency,
  AddonCompetencyUserCompetencySummary,
  AddonCompetencyUserPlansAnswer,
  AddonCompetencyUserPlansParams,
  GET_COMPETENCY_IN_COURSE,
  GET_COMPETENCY_IN_PLAN,
  GET_COMPETENCY_SUMMARY,
  GET_COURSE_COMPETENCIES,
  GET_PLAN,
  GET_USER_PLANS,
} from '../../src/addon/competency/site-functions';
import { Refusal, Sent, UserCallContext, UserFunctions } from '../call';
import { isEditor, isTeacher, mayEnter } from '../rights';
import {
  COMPETENCIES,
  COURSE_COMPETENCIES,
  FRAMEWORK,
  PLANS,
  RATINGS,
  SchoolCompetency,
  SchoolPlan,
} from '../school/competencies';
import { TEACHERS } from '../school/people';
import { fullName, pictureUrl } from './site';

const DAY = 24 * 3600;

export const COMPETENCY_FUNCTIONS: UserFunctions = {
  [GET_USER_PLANS]: (
    { userid }: Sent<AddonCompetencyUserPlansParams>,
    context: UserCallContext,
  ): AddonCompetencyUserPlansAnswer => {
    refuseOthers(userid, context);

    return {
      plans: PLANS.filter(({ userId }) => userId === Number(userid)).map(plan => describePlan(plan, context)),
    };
  },
  [GET_PLAN]: (
    { planid }: Sent<AddonCompetencyPlanParams>,
    context: UserCallContext,
  ): AddonCompetencyPlanDetail => {
    const plan = findPlan(planid, context);

    return {
      plan: describePlan(plan, context),
      competencies: plan.competencies.map(id => ({
        competency: describeCompetency(findCompetency(id)),
        usercompetency: describeRating(id, plan.userId),
      })),
      ...countReached(plan.competencies, plan.userId),
    };
  },
  [GET_COMPETENCY_IN_PLAN]: (
    { planid, competencyid }: Sent<AddonCompetencyInPlanParams>,
    context: UserCallContext,
  ) => describeUserCompetency(competencyid, findPlan(planid, context).userId, context),
  [GET_COMPETENCY_IN_COURSE]: (
    { courseid, competencyid, userid }: Sent<AddonCompetencyInCourseParams>,
    context: UserCallContext,
  ): AddonCompetencyUserCompetencySummary => {
    refuseOthers(userid, context);

    return {
      ...describeUserCompetency(competencyid, Number(userid), context),
      coursemodules: listModules(courseid, Number(competencyid), context),
    };
  },
  [GET_COMPETENCY_SUMMARY]: (
    { competencyid }: Sent<AddonCompetencySummaryParams>,
    context: UserCallContext,
  ) => describeSummary(competencyid, context),
  [GET_COURSE_COMPETENCIES]: (
    { courseid, userid }: Sent<AddonCompetencyCourseParams>,
    context: UserCallContext,
  ): AddonCompetencyCourseCompetencies => {
    refuseOthers(userid, context);
    const userId = Number(userid);
    const course = context.state.courses.find(({ id }) => id === Number(courseid))!;
    if (!mayEnter(course, context)) {
      throw new Refusal('requireloginerror', 'You are not enrolled in this course.');
    }
    const teaches = isTeacher(course, context);
    const ids = (COURSE_COMPETENCIES[Number(courseid)] ?? []).map(({ competencyId }) => competencyId);
    const leastproficient = ids.slice(1).map(id => describeCompetency(findCompetency(id)));

    return {
      competencies: ids.map(id => ({
        competency: describeCompetency(findCompetency(id)),
        comppath: describePath(findCompetency(id), context),
        usercompetencycourse: describeRating(id, userId),
        ruleoutcomeoptions: [
          { text: 'Do nothing', selected: false },
          { text: 'Attach evidence', selected: true },
        ],
        coursemodules: listModules(courseid, id, context),
        plans: PLANS.filter(plan => plan.userId === userId && plan.competencies.includes(id)).map(plan => ({
          name: plan.name,
          url: `${context.root}/admin/tool/lp/plan.php?id=${plan.id}`,
          userid: plan.userId,
        })),
      })),
      statistics: {
        ...countReached(ids, userId),
        canbegradedincourse: !teaches,
        canmanagecoursecompetencies: isEditor(course, context),
        leastproficientcount: leastproficient.length,
        leastproficient,
      },
      cangradecompetencies: teaches,
      canmanagecoursecompetencies: isEditor(course, context),
      settings: { pushratingstouserplans: true },
    };
  },
};

function describePlan(
  { id, userId, name, description, status, dueIn, template }: SchoolPlan,
  { state }: UserCallContext,
): AddonCompetencyPlan {
  return {
    id,
    name,
    description,
    userid: userId,
    status,
    duedate: dueIn && state.now() + dueIn * DAY,
    ...(template && { template: { shortname: template } }),
  };
}

function describeUserCompetency(
  competencyId: string,
  userId: number,
  context: UserCallContext,
): AddonCompetencyUserCompetencySummary {
  const id = Number(competencyId);
  const ratings = RATINGS.filter(rating => rating.competencyId === id && rating.userId === userId);

  return {
    competency: describeSummary(competencyId, context),
    userid: userId,
    usercompetency: ratings.length ? describeRating(id, userId) : undefined,
    evidence: ratings.map(({ teacherId, grade, note }, index) => {
      const teacher = context.state.users.find(user => user.id === teacherId)!;

      return {
        id: id * 10 + index,
        actionuser: {
          id: teacherId,
          fullname: fullName(teacher),
          profileimageurl: pictureUrl(teacher, context),
        },
        timemodified: context.state.now() - 3 * DAY,
        gradename: grade,
        description: 'The competency was rated by hand.',
        note,
      };
    }),
  };
}

function describeSummary(competencyId: string, context: UserCallContext): AddonCompetencySummary {
  const competency = findCompetency(Number(competencyId));
  const related = competency.related ?? [];

  return {
    competency: describeCompetency(competency),
    comppath: describePath(competency, context),
    hasrelatedcompetencies: related.length > 0,
    relatedcompetencies: related.map(id => describeCompetency(findCompetency(id))),
  };
}

function describeCompetency({
  id,
  shortname,
  idnumber,
  description,
}: SchoolCompetency): AddonCompetencyCompetency {
  return { id, shortname, idnumber, description };
}

/** There are at most two levels. */
function describePath({ parentId }: SchoolCompetency, { root, user }: UserCallContext): AddonCompetencyPath {
  const parent = parentId && findCompetency(parentId);

  return {
    framework: FRAMEWORK,
    ancestors: parent ? [{ id: parent.id, name: parent.shortname, last: true }] : [],
    showlinks: TEACHERS.includes(user.id),
    pluginbaseurl: `${root}/admin/tool/lp`,
    pagecontextid: 1,
  };
}

function describeRating(competencyId: number, userId: number): AddonCompetencyUserCompetency {
  const rating = RATINGS.find(one => one.competencyId === competencyId && one.userId === userId);

  return {
    status: rating?.reviewStatus ?? 0,
    proficiency: rating?.isProficient ?? null,
    gradename: rating?.grade ?? '-',
  };
}

function countReached(
  competencyIds: number[],
  userId: number,
): Pick<
  AddonCompetencyPlanDetail,
  | 'competencycount'
  | 'proficientcompetencycount'
  | 'proficientcompetencypercentage'
  | 'proficientcompetencypercentageformatted'
> {
  const reached = competencyIds.filter(id => describeRating(id, userId).proficiency).length;
  const percentage = competencyIds.length && (reached / competencyIds.length) * 100;

  return {
    competencycount: competencyIds.length,
    proficientcompetencycount: reached,
    proficientcompetencypercentage: percentage,
    proficientcompetencypercentageformatted: `${Math.round(percentage)}`,
  };
}

function listModules(
  courseId: string,
  competencyId: number,
  { state, root }: UserCallContext,
): AddonCompetencyCourseModule[] {
  const entry = COURSE_COMPETENCIES[Number(courseId)]?.find(one => one.competencyId === competencyId);

  return (entry?.modules ?? [])
    .flatMap(cmid => state.findModule(cmid)?.module ?? [])
    .map(({ cmid, name, modname }) => ({
      id: cmid,
      name,
      url: `${root}/mod/${modname}/view.php?id=${cmid}`,
      iconurl: `${root}/theme/image.php/sea/${modname}/1/icon`,
    }));
}

function findPlan(id: string, context: UserCallContext): SchoolPlan {
  const plan = PLANS.find(one => one.id === Number(id));
  if (!plan) {
    throw new Refusal('invalidrecord', 'This learning plan does not exist.');
  }
  refuseOthers(String(plan.userId), context);

  return plan;
}

function findCompetency(id: number): SchoolCompetency {
  const competency = COMPETENCIES.find(one => one.id === id);
  if (!competency) {
    throw new Refusal('invalidrecord', 'This competency does not exist.');
  }

  return competency;
}

/** Students may only see their own data, and teachers that of their students. */
function refuseOthers(userId: string, context: UserCallContext): void {
  const isOwnStudent = context.state.courses.some(
    course => course.students.includes(Number(userId)) && isTeacher(course, context),
  );
  if (Number(userId) !== context.user.id && !isOwnStudent) {
    throw new Refusal('nopermissions', 'You cannot see the competencies of others.');
  }
}
