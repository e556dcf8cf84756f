import { inject } from '@angular/core';
import { CoreEventsProvider } from '@providers/events';
import { parseJSON } from '@providers/utils/text/plain';
import { extractUrlParams } from '@providers/utils/url/params';
import type {
  AddonModLessonEolValue,
  AddonModLessonFinishRetakeResult,
  AddonModLessonPlay,
  AddonModLessonProcessPageResult,
} from '../records';
import {
  AddonModLessonFinishAnswer,
  AddonModLessonFinishParams,
  AddonModLessonLaunchAnswer,
  AddonModLessonLaunchParams,
  AddonModLessonPageData,
  AddonModLessonProcessAnswer,
  AddonModLessonProcessParams,
  FINISH_RETAKE,
  LAUNCH_RETAKE,
  PROCESS_PAGE,
} from '../site-functions';
import { AddonModLessonDevice } from './device';
import { toParam } from './reads';

/** Data of the event `DATA_SENT_EVENT`. */
export interface AddonModLessonDataSentData {
  lessonId: number;
  type: 'launch' | 'process' | 'finish';
}

/** Plays lessons. The site judges what is answered, and says how it goes on, or the device does. */
export abstract class AddonModLessonPlaying extends AddonModLessonDevice {
  /** Something that was done in a lesson has reached its site. */
  static readonly DATA_SENT_EVENT = 'addon_mod_lesson_data_sent';

  private readonly events = inject(CoreEventsProvider);

  /**
   * Has the site begin a retake, or take it up again.
   *
   * @param pageId The page to go on with. Absent to begin at the front.
   * @param review Whether the user looks at the retake that is just over. Sites allow that for an hour.
   */
  async launchRetake(
    id: number,
    password?: string,
    pageId?: number,
    review = false,
    siteId = this.sites.getCurrentSiteId(),
  ): Promise<AddonModLessonLaunchAnswer> {
    const params: AddonModLessonLaunchParams = {
      lessonid: id,
      ...toParam(password),
      ...(typeof pageId === 'number' && { pageid: pageId }),
      review: review ? 1 : 0,
    };

    return this.send(LAUNCH_RETAKE, params, 'launch', siteId);
  }

  /** @param data What the form of the page holds, or the button that was pressed. */
  async processPage(
    play: AddonModLessonPlay,
    pageData: AddonModLessonPageData,
    data: Record<string, unknown>,
  ): Promise<AddonModLessonProcessPageResult> {
    if (play.offline) {
      return this.processPageOffline(play, pageData, data);
    }
    const { isimmediate, ...answer } = await this.processPageOnline(play, pageData.page.id, data);

    return {
      ...answer,
      buttons: isimmediate ? [] : [{ pageId: answer.newpageid, label: 'addon.mod_lesson.continue' }],
      offline: false,
    };
  }

  /** @param outOfTime Whether the time is over. */
  async finishRetake(play: AddonModLessonPlay, outOfTime = false): Promise<AddonModLessonFinishRetakeResult> {
    if (play.offline) {
      return this.finishRetakeOffline(play, outOfTime);
    }
    const { lesson, password, review, siteId } = play;
    const params: AddonModLessonFinishParams = {
      lessonid: lesson.id,
      ...toParam(password),
      outoftime: outOfTime ? 1 : 0,
      review: review ? 1 : 0,
    };
    const { data } = await this.send<AddonModLessonFinishAnswer>(FINISH_RETAKE, params, 'finish', siteId);

    return { data: Object.fromEntries(data.map(value => [value.name, parseEolValue(value)])) };
  }

  private processPageOnline(
    { lesson, password, review, siteId }: AddonModLessonPlay,
    pageId: number,
    data: Record<string, unknown>,
  ): Promise<AddonModLessonProcessAnswer> {
    const params: AddonModLessonProcessParams = {
      lessonid: lesson.id,
      pageid: pageId,
      data: Object.entries(data).map(([name, value]) => ({ name, value: toText(value) })),
      ...toParam(password),
      review: review ? 1 : 0,
    };

    return this.send(PROCESS_PAGE, params, 'process', siteId);
  }

  private async send<Answer>(
    name: string,
    params: object,
    type: AddonModLessonDataSentData['type'],
    siteId: string,
  ): Promise<Answer> {
    const site = await this.sites.getSite(siteId);
    const answer = await site.write<Answer>(name, params);
    const lessonId = (params as { lessonid: number }).lessonid;
    const data: AddonModLessonDataSentData = { lessonId, type };
    this.events.trigger(AddonModLessonPlaying.DATA_SENT_EVENT, data, siteId);

    return answer;
  }
}

function parseEolValue({
  name,
  value,
  message,
}: AddonModLessonFinishAnswer['data'][number]): AddonModLessonEolValue {
  const parsed = parseJSON(value);

  return {
    name,
    value: parsed,
    message,
    ...(name === 'reviewlesson' && { pageid: Number(extractUrlParams(String(parsed))['pageid']) }),
  };
}

/** Ticked boxes are sent as those of a form on the site. */
function toText(value: unknown): string {
  return value === true ? '1' : String(value ?? '');
}
