import type { Injector } from '@angular/core';
import { CoreBlockBaseHandler } from '@core/block/classes/base-block-handler';
import type { CoreBlockHandlerData } from '@core/block/providers/delegate';
import type { CoreBlockRecord } from '@core/block/site-functions';
import type { CorePageParams } from '@providers/navigator';
import type { CoreSitesProvider } from '@providers/sites';

/** A block that the site draws, or one that is only the way to a page. */
interface SiteBlock {
  /** Part of the handler's name, by which sites switch it off. */
  name: string;
  /** The site's name for the block. */
  blockName: string;
  /** Part of the key of its title. */
  folder: string;
  class: string;
  /** Whether people give it a title of their own. */
  hasOwnTitle?: boolean;
  /** What a site switches off together with the block, beside the block itself. */
  feature?: string;
  /** The page that it opens. What the site draws is shown when absent. */
  link?: string;
  getLinkParams?(block: CoreBlockRecord, contextLevel: string, instanceId: number): CorePageParams;
}

const CALENDAR = 'CoreMainMenuDelegate_AddonCalendar';

const forCourseOrUser = (_block: CoreBlockRecord, contextLevel: string, id: number): CorePageParams =>
  contextLevel === 'course' ? { courseId: id } : { userId: id };

export const SITE_BLOCKS: readonly SiteBlock[] = [
  { name: 'Badges', blockName: 'badges', folder: 'badges', class: 'badges' },
  { name: 'BlogMenu', blockName: 'blog_menu', folder: 'blogmenu', class: 'blog-menu' },
  { name: 'BlogTags', blockName: 'blog_tags', folder: 'blogtags', class: 'blog-tags' },
  { name: 'BlogRecent', blockName: 'blog_recent', folder: 'blogrecent', class: 'blog-recent' },
  {
    name: 'CalendarMonth',
    blockName: 'calendar_month',
    folder: 'calendarmonth',
    class: 'calendar-month',
    feature: CALENDAR,
    link: 'AddonCalendarIndexPage',
    getLinkParams: (_block, contextLevel, id) => (contextLevel === 'course' ? { courseId: id } : {}),
  },
  {
    name: 'CalendarUpcoming',
    blockName: 'calendar_upcoming',
    folder: 'calendarupcoming',
    class: 'calendar-upcoming',
    feature: CALENDAR,
    link: 'AddonCalendarIndexPage',
    getLinkParams: (_block, contextLevel, id) => ({
      upcoming: true,
      ...(contextLevel === 'course' && { courseId: id }),
    }),
  },
  {
    name: 'Comments',
    blockName: 'comments',
    folder: 'comments',
    class: 'comments',
    link: 'CoreCommentsViewerPage',
    getLinkParams: (_block, contextLevel, instanceId) => ({
      contextLevel,
      instanceId,
      componentName: 'block_comments',
      itemId: 0,
      area: 'page_comments',
    }),
  },
  {
    name: 'CompletionStatus',
    blockName: 'completionstatus',
    folder: 'completionstatus',
    class: 'completion-status',
    link: 'AddonCourseCompletionReportPage',
    getLinkParams: forCourseOrUser,
  },
  {
    name: 'GlossaryRandom',
    blockName: 'glossary_random',
    folder: 'glossaryrandom',
    class: 'glossary-random',
  },
  { name: 'Html', blockName: 'html', folder: 'html', class: 'html', hasOwnTitle: true },
  { name: 'NewsItems', blockName: 'news_items', folder: 'newsitems', class: 'news-items' },
  { name: 'OnlineUsers', blockName: 'online_users', folder: 'onlineusers', class: 'online-users' },
  {
    name: 'LearningPlans',
    blockName: 'lp',
    folder: 'learningplans',
    class: 'learning-plans',
    link: 'AddonCompetencyPlanListPage',
    getLinkParams: (_block, contextLevel, id) => (contextLevel === 'user' ? { userId: id } : {}),
  },
  {
    name: 'PrivateFiles',
    blockName: 'private_files',
    folder: 'privatefiles',
    class: 'private-files',
    link: 'AddonFilesListPage',
    getLinkParams: () => ({ root: 'my' }),
  },
  {
    name: 'RecentActivity',
    blockName: 'recent_activity',
    folder: 'recentactivity',
    class: 'recent-activity',
  },
  { name: 'RssClient', blockName: 'rss_client', folder: 'rssclient', class: 'rss-client' },
  {
    name: 'SelfCompletion',
    blockName: 'selfcompletion',
    folder: 'selfcompletion',
    class: 'self-completion',
    link: 'AddonCourseCompletionReportPage',
    getLinkParams: forCourseOrUser,
  },
  { name: 'Tags', blockName: 'tags', folder: 'tags', class: 'tags' },
];

export class AddonBlockSiteBlockHandler extends CoreBlockBaseHandler {
  constructor(
    private readonly siteBlock: SiteBlock,
    private readonly sites: CoreSitesProvider,
  ) {
    super();
    this.name = `AddonBlock${siteBlock.name}`;
    this.blockName = siteBlock.blockName;
  }

  override isEnabled(): boolean {
    const { feature } = this.siteBlock;

    return !feature || !this.sites.getCurrentSite()?.isFeatureDisabled(feature);
  }

  override async getDisplayData(
    _injector: Injector,
    block: CoreBlockRecord,
    contextLevel: string,
    instanceId: number,
  ): Promise<CoreBlockHandlerData> {
    const { folder, class: cssClass, hasOwnTitle, link, getLinkParams } = this.siteBlock;

    return {
      title: (hasOwnTitle && block.contents?.title) || `addon.block_${folder}.pluginname`,
      class: `addon-block-${cssClass}`,
      component: link
        ? (await import('@core/block/components/only-title-block/only-title-block'))
            .CoreBlockOnlyTitleComponent
        : (await import('@core/block/components/pre-rendered-block/pre-rendered-block'))
            .CoreBlockPreRenderedComponent,
      link,
      linkParams: getLinkParams?.(block, contextLevel, instanceId),
    };
  }
}
