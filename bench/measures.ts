import { HTTP_INTERCEPTORS, provideHttpClient, withInterceptorsFromDi } from '@angular/common/http';
import {
  ApplicationRef,
  Component,
  Injector,
  createComponent,
  provideZoneChangeDetection,
} from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { provideIonicAngular } from '@ionic/angular/provide';
import { provideTranslateService } from '@ngx-translate/core';
import { CoreInterceptor } from '@classes/interceptor';
import { CoreSite } from '@classes/site';
import type { SQLiteDB } from '@classes/sqlitedb';
import { CoreCourseResourcePrefetchHandlerBase } from '@core/course/classes/resource-prefetch-handler';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseHelperProvider } from '@core/course/providers/helper';
import { CoreCourseModulePrefetchDelegate } from '@core/course/providers/module-prefetch-delegate';
import { CoreFilepoolProvider } from '@providers/filepool';
import { CoreNavParams, CoreNavStack } from '@providers/navigator';
import { GET_USER_GROUPS_IN_COURSE } from '@providers/site-functions';
import { CoreSitesProvider } from '@providers/sites';
import { LARGE_COURSE } from '../dev-site/school/courses';
import { measureOldDevice } from './semester';

const TIMES = 1000;
const MANY_ANSWERS = 10_000;
const BIOLOGY = 2;
const LONG_DISCUSSION = 10401;
/** A phone shows fewer at a time. */
const SHOWN_POSTS = 10;

/** The component is empty: only its services are needed. */
@Component({ selector: 'core-app-root', template: '' })
class Services {}

/** `scripts/bench.mjs` calls it. */
Object.assign(window, { measure, measureSemester });

/** Measures a site with its real database. Returns milliseconds or texts, by the name of the measurement. */
async function measure(): Promise<Record<string, number | string>> {
  const app = await startServices();
  const { injector } = app;
  const site = await openSite(injector);
  const db = site.getDb();
  const read = (courseid: number) =>
    site.read(GET_USER_GROUPS_IN_COURSE, { courseid, userid: site.getUserId() });
  const results: Record<string, number | string> = {};

  results['10 reads at once from the site'] = await time(() => inParallel(10, read));
  results['  requests that they took'] = String(countCalls());

  results['database round trip'] = (await time(() => inTurn(TIMES, () => db.execute('SELECT 1')))) / TIMES;
  results[`${TIMES} stored answers, one after another`] = await time(() => inTurn(TIMES, i => read(i % 10)));

  const { data } = await db.getRecord('wscache');
  await db.executeBatch(
    Array.from({ length: MANY_ANSWERS }, (_, i) => [
      'INSERT INTO wscache (id, key, expirationTime, data) VALUES (?, ?, ?, ?)',
      [`bench${i}`, `bench:${i}`, Date.now(), data],
    ]),
  );
  results[`  the same among ${MANY_ANSWERS} others`] = await time(() => inTurn(TIMES, i => read(i % 10)));

  const write = (i: number) => site.setLocalSiteConfig(`bench${i}`, i);
  results[`${TIMES} writes, one after another`] = await time(() => inTurn(TIMES, write));
  results[`${TIMES} writes at once`] = await time(() => inParallel(TIMES, write));

  await measureDownloads(injector, db, results);
  await measureDiscussion(app, results);

  return results;
}

async function measureSemester(): Promise<Record<string, number | string>> {
  const { injector } = await startServices();

  return measureOldDevice(injector, await openSite(injector), time);
}

/** Measures how long the page of a large course takes to show the download state of all activities. */
async function measureDownloads(
  injector: Injector,
  db: SQLiteDB,
  results: Record<string, number | string>,
): Promise<void> {
  const registry = injector.get(CoreCourseModulePrefetchDelegate);
  const helper = injector.get(CoreCourseHelperProvider);
  const pool = injector.get(CoreFilepoolProvider);
  for (const modName of ['forum', 'page', 'quiz', 'resource']) {
    const base = CoreCourseResourcePrefetchHandlerBase;
    const handler = Injector.create({ providers: [base], parent: injector }).get(base);
    registry.registerHandler(Object.assign(handler, { name: modName, modName, component: modName }));
  }
  await registry.updateHandlers();
  const sections = await injector.get(CoreCourseProvider).getSections(LARGE_COURSE, false, true);
  const modules = sections.flatMap(section => section.modules ?? []);
  await db.executeBatch(
    modules.map(({ id, modname }) => [
      'INSERT INTO filepool_packages (id, component, componentId, status, downloadTime) VALUES (?, ?, ?, ?, ?)',
      [pool.getPackageId(modname, id), modname, String(id), 'downloaded', 1],
    ]),
  );

  const readAll = () => helper.calculateSectionsStatus(sections, LARGE_COURSE);
  results[`download states of ${modules.length} activities, with a question to the site`] =
    await time(readAll);
  registry.clearStatusCache();
  results['  the same from what is stored'] = await time(readAll);
  results['  the same once more'] = await time(readAll);
}

/** Measures how long a discussion with 500 replies takes to show, and whether the page reacts to taps meanwhile. */
async function measureDiscussion(
  app: ApplicationRef,
  results: Record<string, number | string>,
): Promise<void> {
  const page = await import('@addon/mod/forum/pages/discussion/discussion');
  const tasks: number[] = [];
  const observer = new PerformanceObserver(list =>
    tasks.push(...list.getEntries().map(entry => entry.duration)),
  );
  observer.observe({ type: 'longtask' });
  const host = document.body.appendChild(document.createElement('div'));
  const params = { discussionId: LONG_DISCUSSION, courseId: BIOLOGY };
  const view = createComponent(page.AddonModForumDiscussionPage, {
    environmentInjector: app.injector,
    elementInjector: Injector.create({
      providers: [
        { provide: CoreNavParams, useValue: new CoreNavParams(params) },
        { provide: CoreNavStack, useValue: {} },
      ],
    }),
    hostElement: host,
  });
  results['a discussion with 500 replies'] = await time(async () => {
    app.attachView(view.hostView);
    while (host.querySelectorAll('addon-mod-forum-post').length < SHOWN_POSTS) {
      await new Promise(resolve => setTimeout(resolve, 5));
    }
  });
  await new Promise(resolve => setTimeout(resolve, 500));
  observer.disconnect();
  results['  its longest task'] = tasks.length ? Math.max(...tasks) : 'below 50 ms';
  view.destroy();
}

function startServices(): Promise<ApplicationRef> {
  return bootstrapApplication(Services, {
    providers: [
      provideZoneChangeDetection(),
      provideHttpClient(withInterceptorsFromDi()),
      { provide: HTTP_INTERCEPTORS, useClass: CoreInterceptor, multi: true },
      provideIonicAngular(),
      provideTranslateService(),
    ],
  });
}

async function openSite(injector: Injector): Promise<CoreSite> {
  const sites = injector.get(CoreSitesProvider);
  const { siteUrl, token, privateToken } = await sites.getUserToken(
    `${location.origin}/site`,
    'student',
    'student',
  );

  return sites.getSite(await sites.newSite(siteUrl, token, privateToken));
}

async function time(work: () => Promise<unknown>): Promise<number> {
  performance.clearResourceTimings();
  const start = performance.now();
  await work();

  return performance.now() - start;
}

function countCalls(): number {
  return performance.getEntriesByType('resource').filter(({ name }) => name.includes('/rest/server.php'))
    .length;
}

async function inTurn(times: number, work: (i: number) => Promise<unknown>): Promise<void> {
  for (let i = 0; i < times; i++) {
    await work(i);
  }
}

async function inParallel(times: number, work: (i: number) => Promise<unknown>): Promise<void> {
  await Promise.all(Array.from({ length: times }, (_, i) => work(i)));
}
