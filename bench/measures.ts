import { HTTP_INTERCEPTORS, provideHttpClient, withInterceptorsFromDi } from '@angular/common/http';
import { Component, provideZoneChangeDetection } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { provideIonicAngular } from '@ionic/angular/provide';
import { provideTranslateService } from '@ngx-translate/core';
import { CoreInterceptor } from '@classes/interceptor';
import { CoreSite } from '@classes/site';
import { GET_USER_GROUPS_IN_COURSE } from '@providers/site-functions';
import { CoreSitesProvider } from '@providers/sites';

const TIMES = 1000;
const MANY_ANSWERS = 10_000;

/** Nothing to see: the services are what matters. */
@Component({ selector: 'core-app-root', template: '' })
class Services {}

/** `scripts/bench.mjs` calls it. */
Object.assign(window, { measure });

/** Measures a site with its real database. Gives milliseconds, or a text, by what was done. */
async function measure(): Promise<Record<string, number | string>> {
  const site = await openSite();
  const db = site.getDb();
  const read = (courseid: number) => site.read(GET_USER_GROUPS_IN_COURSE, { courseid });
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

  return results;
}

async function openSite(): Promise<CoreSite> {
  const { injector } = await bootstrapApplication(Services, {
    providers: [
      provideZoneChangeDetection(),
      provideHttpClient(withInterceptorsFromDi()),
      { provide: HTTP_INTERCEPTORS, useClass: CoreInterceptor, multi: true },
      provideIonicAngular(),
      provideTranslateService(),
    ],
  });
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
