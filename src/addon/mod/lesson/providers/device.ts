import { TYPE_QUESTION, TYPE_STRUCTURE, getPageKind } from '../constants';
import type {
  AddonModLessonFinishRetakeResult,
  AddonModLessonGradeInfo,
  AddonModLessonOfflineData,
  AddonModLessonPagesIndex,
  AddonModLessonPlay,
  AddonModLessonProcessPageResult,
  AddonModLessonViewedContentPages,
} from '../records';
import type {
  AddonModLessonAccessInfo,
  AddonModLessonContentPageView,
  AddonModLessonPageData,
  AddonModLessonRecord,
} from '../site-functions';
import { leaveOutEndless } from './judgement/endless-patterns';
import { makeEndOfLesson } from './judgement/end-of-lesson';
import { AddonModLessonGradedAttempt, computeGrade } from './judgement/grade';
import { judgePage } from './judgement/judge';
import { createPagesIndex } from './judgement/jumps';
import { computeProgress } from './judgement/progress';
import type { AddonModLessonPageAttempt, AddonModLessonPageAttemptRecord } from './offline';
import { AddonModLessonSending } from './sending';

/** What the device says to an answer. */
interface JudgedPage {
  judgement: ReturnType<typeof judgePage>;
  pageIndex: AddonModLessonPagesIndex;
  /** Absent where nothing was answered. */
  attempt?: AddonModLessonPageAttempt;
}

/**
 * Stands in for the site, where a lesson is played on the device: judges answers, says how it goes on, and how far its learner
 * has got.
 */
export abstract class AddonModLessonDevice extends AddonModLessonSending {
  // Where a user stands in a retake.

  async getContentPagesViewed(
    lessonId: number,
    retake: number,
    siteId?: string,
  ): Promise<AddonModLessonViewedContentPages> {
    const [online, offline] = await Promise.all([
      this.getContentPagesViewedOnline(lessonId, retake, false, false, siteId),
      this.offlineStore.getRetakeAttemptsForType(lessonId, retake, TYPE_STRUCTURE, siteId).catch(() => []),
    ]);

    return { online, offline };
  }

  /** Returns undefined where there is none, or it isn't known. */
  async getLastContentPageViewed(
    lessonId: number,
    retake: number,
    siteId?: string,
  ): Promise<AddonModLessonContentPageView | AddonModLessonPageAttemptRecord | undefined> {
    const { online, offline } = await this.getContentPagesViewed(lessonId, retake, siteId).catch(
      (): AddonModLessonViewedContentPages => ({ online: [], offline: [] }),
    );

    // By its own clock, the site may be ahead. What waits here came after what it has.
    return (offline.length ? offline : online).reduce<
      AddonModLessonContentPageView | AddonModLessonPageAttemptRecord | undefined
    >((last, page) => (getTime(page) > getTime(last) ? page : last), undefined);
  }

  /** The page that the user was on last, or was led to. Returns undefined where there is none, or it isn't known. */
  async getLastPageSeen(
    lessonId: number,
    retake: number,
    siteId = this.sites.getCurrentSiteId(),
  ): Promise<number | undefined> {
    const question = await this.offlineStore.getLastQuestionPageAttempt(lessonId, retake, siteId);
    const content = await this.getLastContentPageViewed(lessonId, retake, siteId);

    return content && !(question && 'timeseen' in content) && getTime(content) > getTime(question)
      ? content.newpageid || content.pageid
      : question?.newpageid;
  }

  // What the site would tell with a page.

  async calculateOfflineData(
    lesson: AddonModLessonRecord,
    accessInfo?: Partial<AddonModLessonAccessInfo>,
    password?: string,
    review = false,
    pageIndex?: AddonModLessonPagesIndex,
    siteId?: string,
  ): Promise<AddonModLessonOfflineData> {
    const info = accessInfo ?? {};
    const reviewmode = review || !!info.reviewmode;
    const isLearner = !info.canmanage;
    const [ongoingscore, progress] = await Promise.all([
      isLearner && lesson.ongoing && !reviewmode
        ? this.getOngoingScoreMessage(lesson, info, password, review, pageIndex, siteId)
        : '',
      isLearner && lesson.progressbar
        ? this.calculateProgress(lesson.id, info, password, review, pageIndex, siteId)
        : undefined,
    ]);

    return { reviewmode, progress, ongoingscore };
  }

  async getOngoingScoreMessage(
    lesson: AddonModLessonRecord,
    accessInfo: Partial<AddonModLessonAccessInfo>,
    password?: string,
    review = false,
    pageIndex?: AddonModLessonPagesIndex,
    siteId?: string,
  ): Promise<string> {
    if (accessInfo.canmanage) {
      return this.translate.instant('addon.mod_lesson.teacherongoingwarning');
    }
    const retake = getRetakeNumber(accessInfo, review);
    const { earned, total, attempts } = await this.lessonGrade(
      lesson,
      retake,
      password,
      review,
      pageIndex,
      siteId,
    );

    return lesson.custom
      ? this.translate.instant('addon.mod_lesson.ongoingcustom', {
          $a: { score: earned, currenthigh: total },
        })
      : this.translate.instant('addon.mod_lesson.ongoingnormal', {
          $a: { correct: earned, viewed: attempts },
        });
  }

  /** The grade of a retake so far, with what is only on the device. */
  async lessonGrade(
    lesson: AddonModLessonRecord,
    retake: number,
    password?: string,
    review = false,
    _pageIndex?: AddonModLessonPagesIndex,
    siteId?: string,
  ): Promise<AddonModLessonGradeInfo> {
    const attempts = await this.getQuestionAttempts(lesson.id, retake, siteId);
    const answered = [...new Set(attempts.map(({ pageid }) => pageid))];
    const pages = await Promise.all(
      answered.map(id => this.getPageData(lesson, id, password, review, true, false, siteId)),
    );

    return computeGrade(lesson, attempts, pages);
  }

  /** How much of the lesson was seen in the retake that is being played, from 0 to 100. */
  async calculateProgress(
    lessonId: number,
    accessInfo: Partial<AddonModLessonAccessInfo>,
    password?: string,
    review = false,
    pageIndex?: AddonModLessonPagesIndex,
    siteId?: string,
  ): Promise<number> {
    const retake = getRetakeNumber(accessInfo, review);
    const [pages, attempts, online, offline] = await Promise.all([
      pageIndex ?? this.getPages(lessonId, password, true, false, siteId).then(createPagesIndex),
      this.getQuestionAttempts(lessonId, retake, siteId),
      this.getContentPagesViewedOnline(lessonId, retake, false, false, siteId).catch(() => []),
      this.offlineStore.getRetakeAttemptsForType(lessonId, retake, TYPE_STRUCTURE, siteId),
    ]);
    const seen = [...attempts.filter(({ correct }) => correct), ...online, ...offline];

    return computeProgress(
      pages,
      seen.map(({ pageid }) => pageid),
    );
  }

  // Playing.

  /** A page as it is shown in a retake that goes on, on the site or on the device. */
  async getPlayedPage(play: AddonModLessonPlay, pageId: number): Promise<AddonModLessonPageData> {
    const { lesson, accessInfo, password, review, offline, siteId } = play;
    const page = await this.getPageData(lesson, pageId, password, review, offline, !offline, siteId);
    if (!offline) {
      return page;
    }
    // What is stored of it tells how far its learner had got then, and so do its notices.
    const { ongoingscore, progress } = await this.calculateOfflineData(
      lesson,
      accessInfo,
      password,
      review,
      undefined,
      siteId,
    );

    return { ...page, messages: [], ongoingscore, progress };
  }

  protected async processPageOffline(
    play: AddonModLessonPlay,
    pageData: AddonModLessonPageData,
    data: Record<string, unknown>,
  ): Promise<AddonModLessonProcessPageResult> {
    const judged = await this.judge(play, pageData, data);
    if (judged.attempt) {
      await this.offlineStore.storePageAttempt(judged.attempt, play.siteId);
    }

    return this.describeJudged(play, judged);
  }

  protected async judge(
    { lesson, courseId, accessInfo, password, review, siteId }: AddonModLessonPlay,
    pageData: AddonModLessonPageData,
    data: Record<string, unknown>,
  ): Promise<JudgedPage> {
    const { id, qtype } = pageData.page;
    const retake = getRetakeNumber(accessInfo, review);
    const [pages, jumps, attempts, judgedPage] = await Promise.all([
      this.getPages(lesson.id, password, true, false, siteId),
      this.getPagesPossibleJumps(lesson.id, true, false, siteId),
      this.getQuestionAttempts(lesson.id, retake, siteId),
      leaveOutEndless(pageData, data['answer']),
    ]);
    const pageIndex = createPagesIndex(pages);
    const earlierAttempts = attempts.filter(({ pageid }) => pageid === id).length;
    const judgement = judgePage(
      { lesson, pageData: judgedPage, pageIndex, jumps, earlierAttempts },
      data,
      key => this.translate.instant(key),
    );
    const attempt: AddonModLessonPageAttempt = {
      lessonid: lesson.id,
      courseid: courseId,
      retake,
      pageid: id,
      type: getPageKind(qtype),
      data,
      newpageid: judgement.newpageid,
      correct: judgement.correctanswer,
      answerid: judgement.answerid,
      useranswer: judgement.studentanswer,
    };

    return { judgement, pageIndex, ...(!judgement.noanswer && { attempt }) };
  }

  /** Says what has become of an attempt that waits on the device. */
  protected async describeJudged(
    { lesson, accessInfo, password, review, siteId }: AddonModLessonPlay,
    { judgement, pageIndex }: JudgedPage,
  ): Promise<AddonModLessonProcessPageResult> {
    const { newpageid, noanswer, correctanswer, feedback, buttons } = judgement;
    const { ongoingscore, reviewmode } = await this.calculateOfflineData(
      lesson,
      accessInfo,
      password,
      review,
      pageIndex,
      siteId,
    );

    return {
      newpageid,
      noanswer,
      correctanswer,
      feedback,
      buttons,
      ongoingscore,
      reviewmode,
      offline: true,
    };
  }

  /** It can be called again, to see what it says. */
  protected async finishRetakeOffline(
    { lesson, courseId, accessInfo, password, review, siteId }: AddonModLessonPlay,
    outOfTime: boolean,
  ): Promise<AddonModLessonFinishRetakeResult> {
    const retake = getRetakeNumber(accessInfo, review);
    const stored = await this.offlineStore.findRetake(lesson.id, siteId);
    const isFinished = stored?.retake === retake && !!stored.finished;
    if (!isFinished) {
      await this.offlineStore.setRetakeFinished(lesson.id, courseId, retake, outOfTime, siteId);
    }
    const [grade, progress] = await Promise.all([
      this.lessonGrade(lesson, retake, password, review, undefined, siteId),
      this.calculateProgress(lesson.id, accessInfo, password, review, undefined, siteId),
    ]);
    const ended = {
      lesson,
      accessInfo,
      grade,
      progress,
      outOfTime: isFinished ? !!stored.outoftime : outOfTime,
    };

    return makeEndOfLesson(ended, (key, params) => this.translate.instant(key, params));
  }

  /** The answers of a retake in their order. Those on the device came after those that the site has. */
  private async getQuestionAttempts(
    lessonId: number,
    retake: number,
    siteId?: string,
  ): Promise<AddonModLessonGradedAttempt[]> {
    const [online, offline] = await Promise.all([
      // Without a connection, nothing may be known of a retake that is new since the download.
      this.getQuestionsAttemptsOnline(lessonId, retake, false, undefined, false, false, siteId).catch(
        () => [],
      ),
      this.offlineStore.getRetakeAttemptsForType(lessonId, retake, TYPE_QUESTION, siteId),
    ]);

    return [...online, ...offline];
  }
}

/** A review shows the last finished retake, and not the next one. */
function getRetakeNumber({ attemptscount = 0 }: Partial<AddonModLessonAccessInfo>, review: boolean): number {
  return review ? attemptscount - 1 : attemptscount;
}

/** Unix seconds. */
function getTime(page?: AddonModLessonContentPageView | AddonModLessonPageAttemptRecord): number {
  return (page && ('timeseen' in page ? page.timeseen : page.timemodified)) || 0;
}
