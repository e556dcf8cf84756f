import { CoreSite, CoreSiteRequestPreSets } from '@classes/site';
import { AS_WRITTEN, FRESH, STORED, getCachePreSets } from '@classes/site/presets';
import { CoreCourseActivityRecords } from '@core/course/classes/activity-records';
import { timeoutPromise } from '@providers/utils/async';
import { isWebServiceError, orFail } from '@providers/utils/utils/errors';
import { arrayToObject } from '@providers/utils/utils/records';
import type { AddonModWorkshopAssessmentFormData } from '../records';
import {
  AddonModWorkshopAccessData,
  AddonModWorkshopAssessmentAnswer,
  AddonModWorkshopAssessmentParams,
  AddonModWorkshopAssessmentRecord,
  AddonModWorkshopAssessmentsAnswer,
  AddonModWorkshopData,
  AddonModWorkshopFormAnswer,
  AddonModWorkshopFormParams,
  AddonModWorkshopGradesData,
  AddonModWorkshopGradesReportData,
  AddonModWorkshopParams,
  AddonModWorkshopPhaseData,
  AddonModWorkshopReportAnswer,
  AddonModWorkshopReportParams,
  AddonModWorkshopReportRow,
  AddonModWorkshopReviewerParams,
  AddonModWorkshopSubmissionAnswer,
  AddonModWorkshopSubmissionParams,
  AddonModWorkshopSubmissionRecord,
  AddonModWorkshopSubmissionsAnswer,
  AddonModWorkshopSubmissionsParams,
  AddonModWorkshopUserPlanAnswer,
  GET_ACCESS_INFORMATION,
  GET_ASSESSMENT,
  GET_ASSESSMENT_FORM,
  GET_GRADES,
  GET_GRADES_REPORT,
  GET_REVIEWER_ASSESSMENTS,
  GET_SUBMISSION,
  GET_SUBMISSIONS,
  GET_SUBMISSION_ASSESSMENTS,
  GET_USER_PLAN,
  GET_WORKSHOPS,
} from '../site-functions';
import { parseForm } from './assessment-form';
import { AddonModWorkshopStoredAnswers } from './stored-answers';

/** Milliseconds that a silent site gets before a form begins with what is stored. */
const PATIENCE = 10_000;

/** For a form. What was stored only serves without a connection. */
const FOR_FORM: CoreSiteRequestPreSets = { ...AS_WRITTEN, getFromCache: false };

/**
 * Asks sites about workshops. Many questions have two flags: with `offline`, a stored answer of any age serves; with
 * `ignoreCache`, only what the site says now will do. Without a site id, it means the current site.
 */
export abstract class AddonModWorkshopReads extends AddonModWorkshopStoredAnswers {
  /** The rows of a page of the report. Downloaded pages are only found with the same number. */
  static readonly PER_PAGE = 10;

  readonly records = new CoreCourseActivityRecords<AddonModWorkshopData>(
    AddonModWorkshopStoredAnswers.COMPONENT,
    'workshop',
    GET_WORKSHOPS,
    {
      follow: async (now, before) => {
        if (now.phase !== before.phase) {
          await this.invalidateWorkshopWSData(now.id);
        }
      },
    },
  );

  /** @param forceCache Whether a stored answer of any age serves. */
  getWorkshop(
    courseId: number,
    cmId: number,
    siteId?: string,
    forceCache = false,
  ): Promise<AddonModWorkshopData> {
    return this.records.get(courseId, cmId, siteId, getCachePreSets(forceCache));
  }

  /** @param forceCache Whether a stored answer of any age serves. */
  getWorkshopById(
    courseId: number,
    id: number,
    siteId?: string,
    forceCache = false,
  ): Promise<AddonModWorkshopData> {
    return this.records.find(courseId, 'id', id, siteId, getCachePreSets(forceCache));
  }

  getWorkshopAccessInformation(
    workshopId: number,
    offline?: boolean,
    ignoreCache?: boolean,
    siteId?: string,
  ): Promise<AddonModWorkshopAccessData> {
    const params: AddonModWorkshopParams = { workshopid: workshopId };

    return this.read(GET_ACCESS_INFORMATION, params, siteId, {
      cacheKey: this.getWorkshopAccessInformationDataCacheKey(workshopId),
      ...getCachePreSets(offline, ignoreCache),
    });
  }

  /** What there is to do in each phase, by the codes of the phases. Fails without a message when the site doesn't tell. */
  async getUserPlanPhases(
    workshopId: number,
    offline?: boolean,
    ignoreCache?: boolean,
    siteId?: string,
  ): Promise<Record<string, AddonModWorkshopPhaseData>> {
    const params: AddonModWorkshopParams = { workshopid: workshopId };
    const { userplan } = await this.read<AddonModWorkshopUserPlanAnswer>(GET_USER_PLAN, params, siteId, {
      cacheKey: this.getUserPlanDataCacheKey(workshopId),
      updateFrequency: CoreSite.FREQUENCY_OFTEN,
      ...getCachePreSets(offline, ignoreCache),
    });

    return arrayToObject(orFail(userplan?.phases), 'code');
  }

  /**
   * @param userId Whose. 0 for all that the user may see.
   * @param groupId 0 for all groups.
   */
  async getSubmissions(
    workshopId: number,
    userId = 0,
    groupId = 0,
    offline?: boolean,
    ignoreCache?: boolean,
    siteId?: string,
  ): Promise<AddonModWorkshopSubmissionRecord[]> {
    const params: AddonModWorkshopSubmissionsParams = {
      workshopid: workshopId,
      userid: userId,
      groupid: groupId,
    };
    const answer = await this.read<AddonModWorkshopSubmissionsAnswer>(GET_SUBMISSIONS, params, siteId, {
      cacheKey: this.getSubmissionsDataCacheKey(workshopId, userId, groupId),
      updateFrequency: CoreSite.FREQUENCY_OFTEN,
      ...getCachePreSets(offline, ignoreCache),
    });

    return answer.submissions;
  }

  getSubmission(
    workshopId: number,
    submissionId: number,
    offline?: boolean,
    ignoreCache?: boolean,
    siteId?: string,
  ): Promise<AddonModWorkshopSubmissionRecord> {
    return this.readSubmission(submissionId, siteId, {
      cacheKey: this.getSubmissionDataCacheKey(workshopId, submissionId),
      ...getCachePreSets(offline, ignoreCache),
    });
  }

  /** The same as it was written, and as the site has it now. */
  getWrittenSubmission(submissionId: number, siteId?: string): Promise<AddonModWorkshopSubmissionRecord> {
    return this.readSubmission(submissionId, siteId, { ...FRESH, ...AS_WRITTEN, saveToCache: false });
  }

  /**
   * The same for a form in which it, or what is said of it, is changed.
   *
   * @param ignoreCache Whether only what the site says now will do.
   */
  getSubmissionToEdit(
    workshopId: number,
    submissionId: number,
    siteId?: string,
    ignoreCache = false,
  ): Promise<AddonModWorkshopSubmissionRecord> {
    return this.readSubmission(submissionId, siteId, {
      cacheKey: this.getSubmissionDataCacheKey(workshopId, submissionId),
      ...FOR_FORM,
      ...getCachePreSets(false, ignoreCache),
    });
  }

  getGrades(
    workshopId: number,
    siteId?: string,
    preSets: CoreSiteRequestPreSets = {},
  ): Promise<AddonModWorkshopGradesData> {
    const params: AddonModWorkshopParams = { workshopid: workshopId };

    return this.read(GET_GRADES, params, siteId, {
      cacheKey: this.getGradesDataCacheKey(workshopId),
      ...preSets,
    });
  }

  /**
   * A page of the report. Fails without a message when the site gives none.
   *
   * @param groupId 0 leaves it to the site.
   * @param perPage 0 for as many as always.
   */
  async getGradesReport(
    workshopId: number,
    groupId = 0,
    page = 0,
    perPage = 0,
    offline?: boolean,
    ignoreCache?: boolean,
    siteId?: string,
  ): Promise<AddonModWorkshopGradesReportData> {
    const params: AddonModWorkshopReportParams = {
      workshopid: workshopId,
      groupid: groupId,
      page,
      perpage: perPage || AddonModWorkshopReads.PER_PAGE,
    };
    const { report } = await this.read<AddonModWorkshopReportAnswer>(GET_GRADES_REPORT, params, siteId, {
      cacheKey: this.getGradesReportDataCacheKey(workshopId, groupId),
      updateFrequency: CoreSite.FREQUENCY_OFTEN,
      ...getCachePreSets(offline, ignoreCache),
    });

    return orFail(report);
  }

  /** All rows of the report, in as many pages as it takes. */
  async fetchAllGradeReports(
    workshopId: number,
    groupId = 0,
    perPage = 0,
    forceCache = false,
    ignoreCache = false,
    siteId = this.sites.getCurrentSiteId(),
  ): Promise<AddonModWorkshopReportRow[]> {
    const rows: AddonModWorkshopReportRow[] = [];
    let isLast = false;
    for (let page = 0; !isLast; page++) {
      const { grades } = await this.getGradesReport(
        workshopId,
        groupId,
        page,
        perPage,
        forceCache,
        ignoreCache,
        siteId,
      );
      rows.push(...grades);
      isLast = grades.length < (perPage || AddonModWorkshopReads.PER_PAGE);
    }

    return rows;
  }

  /** The assessments that a submission has received. */
  getSubmissionAssessments(
    workshopId: number,
    submissionId: number,
    offline?: boolean,
    ignoreCache?: boolean,
    siteId?: string,
  ): Promise<AddonModWorkshopAssessmentRecord[]> {
    const params: AddonModWorkshopSubmissionParams = { submissionid: submissionId };

    return this.readAssessments(GET_SUBMISSION_ASSESSMENTS, params, siteId, {
      cacheKey: this.getSubmissionAssessmentsDataCacheKey(workshopId, submissionId),
      ...getCachePreSets(offline, ignoreCache),
    });
  }

  /**
   * The assessments that a reviewer has given, or shall give.
   *
   * @param userId 0 for the user.
   */
  getReviewerAssessments(
    workshopId: number,
    userId = 0,
    offline?: boolean,
    ignoreCache?: boolean,
    siteId?: string,
  ): Promise<AddonModWorkshopAssessmentRecord[]> {
    const params: AddonModWorkshopReviewerParams = { workshopid: workshopId, userid: userId };

    return this.readAssessments(GET_REVIEWER_ASSESSMENTS, params, siteId, {
      cacheKey: this.getReviewerAssessmentsDataCacheKey(workshopId, userId),
      ...getCachePreSets(offline, ignoreCache),
    });
  }

  /** Fails without a message when the site gives none. */
  async getAssessment(
    workshopId: number,
    assessmentId: number,
    siteId?: string,
    preSets: CoreSiteRequestPreSets = {},
  ): Promise<AddonModWorkshopAssessmentRecord> {
    const params: AddonModWorkshopAssessmentParams = { assessmentid: assessmentId };
    const { assessment } = await this.read<AddonModWorkshopAssessmentAnswer>(GET_ASSESSMENT, params, siteId, {
      cacheKey: this.getAssessmentDataCacheKey(workshopId, assessmentId),
      ...preSets,
    });

    return orFail(assessment);
  }

  /**
   * The same for a form in which it, or what is said of it, is changed.
   *
   * @param ignoreCache Whether only what the site says now will do.
   */
  getAssessmentToEdit(
    workshopId: number,
    assessmentId: number,
    siteId?: string,
    ignoreCache = false,
  ): Promise<AddonModWorkshopAssessmentRecord> {
    return this.getAssessment(workshopId, assessmentId, siteId, {
      ...FOR_FORM,
      ...getCachePreSets(false, ignoreCache),
    });
  }

  /**
   * The same together with what was given to each dimension. Both are as the site has them now, or both as they were stored:
   * older grades beside a newer record would take the place of what was given since.
   *
   * @param ignoreCache Whether only what the site says now will do.
   */
  async getAssessmentToFill(
    workshopId: number,
    assessmentId: number,
    siteId?: string,
    ignoreCache = false,
  ): Promise<[AddonModWorkshopAssessmentRecord, AddonModWorkshopAssessmentFormData]> {
    const read = async (
      preSets: CoreSiteRequestPreSets,
    ): Promise<[AddonModWorkshopAssessmentRecord, AddonModWorkshopAssessmentFormData]> => {
      // In this order: what is stored of the record is never newer than the grades when the line breaks in between.
      const form = await this.readForm(workshopId, assessmentId, undefined, siteId, preSets);

      return [
        await this.getAssessment(workshopId, assessmentId, siteId, { ...AS_WRITTEN, ...preSets }),
        form,
      ];
    };
    const fresh = read(FRESH);
    try {
      return await (ignoreCache ? fresh : timeoutPromise(fresh, PATIENCE));
    } catch (error) {
      if (ignoreCache || isWebServiceError(error)) {
        throw error;
      }

      return read(STORED).catch(() => fresh);
    }
  }

  /** @param mode "assessment", or "preview" for a form that can't be filled in. */
  getAssessmentForm(
    workshopId: number,
    assessmentId: number,
    mode?: string,
    offline?: boolean,
    ignoreCache?: boolean,
    siteId?: string,
  ): Promise<AddonModWorkshopAssessmentFormData> {
    return this.readForm(workshopId, assessmentId, mode, siteId, getCachePreSets(offline, ignoreCache));
  }

  private async readForm(
    workshopId: number,
    assessmentId: number,
    mode = 'assessment',
    siteId: string | undefined,
    preSets: CoreSiteRequestPreSets,
  ): Promise<AddonModWorkshopAssessmentFormData> {
    const params: AddonModWorkshopFormParams = { assessmentid: assessmentId, mode };
    const answer = await this.read<AddonModWorkshopFormAnswer>(GET_ASSESSMENT_FORM, params, siteId, {
      cacheKey: this.getAssessmentFormDataCacheKey(workshopId, assessmentId, mode),
      ...preSets,
    });

    return parseForm(answer);
  }

  private async readSubmission(
    submissionId: number,
    siteId: string | undefined,
    preSets: CoreSiteRequestPreSets,
  ): Promise<AddonModWorkshopSubmissionRecord> {
    const params: AddonModWorkshopSubmissionParams = { submissionid: submissionId };

    return (await this.read<AddonModWorkshopSubmissionAnswer>(GET_SUBMISSION, params, siteId, preSets))
      .submission;
  }

  private async readAssessments(
    name: string,
    params: object,
    siteId: string | undefined,
    preSets: CoreSiteRequestPreSets,
  ): Promise<AddonModWorkshopAssessmentRecord[]> {
    return (await this.read<AddonModWorkshopAssessmentsAnswer>(name, params, siteId, preSets)).assessments;
  }

  private async read<Answer>(
    name: string,
    params: object,
    siteId: string | undefined,
    preSets: CoreSiteRequestPreSets,
  ): Promise<Answer> {
    return (await this.sites.getSite(siteId)).read<Answer>(name, params, preSets);
  }
}
