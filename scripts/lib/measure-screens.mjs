/** Milliseconds without work after which a screen counts as loaded. */
const REST = 700;
const PATIENCE = 120_000;

/**
 * The tap that opens each screen of a large school, and an element that it must show. `LARGE` in
 * `dev-site/school/large.ts` has the ids.
 */
const SCREENS = {
  'a page of 50 questions': [
    [openActivity(4, 'Limits')],
    press('addon-mod-quiz-index ion-button', /attempt/i),
    'page-addon-mod-quiz-player core-question',
  ],
  'Home with 300 courses': [[], page => page.reload(), 'addon-block-myoverview core-courses-course-progress'],
  'my courses': [
    [],
    push('CoreCoursesMyCoursesPage'),
    'page-core-courses-my-courses core-courses-course-progress',
  ],
  'all courses': [
    [],
    push('CoreCoursesAvailableCoursesPage'),
    'page-core-courses-available-courses ion-item',
  ],
  'grades of all courses': [[], push('CoreGradesCoursesPage'), 'page-core-grades-courses ion-item'],
  'a course with 1,000 activities': [[], openCourse(9), 'page-core-course-section core-course-module'],
  'grades of 150 activities': [[], push('CoreGradesCoursePage', { courseId: 901 }), 'core-grades-course tr'],
  '500 participants': [[], push('CoreUserParticipantsPage', { courseId: 4 }), 'core-user-participant'],
  '200 conversations': [[], push('AddonMessagesGroupConversationsPage'), 'addon-messages-row'],
  '300 notifications': [[], push('AddonNotificationsListPage'), 'page-addon-notifications-list ion-item'],
  'a month with 200 events': [[], push('AddonCalendarIndexPage'), 'addon-calendar-calendar td'],
  'upcoming events': [[], push('AddonCalendarListPage'), 'page-addon-calendar-list addon-calendar-event-row'],
  'a blog of 500 entries': [[], push('AddonBlogEntriesPage'), 'addon-blog-entries ion-card'],
  'a glossary of 2,000 words': [
    [openCourse(900)],
    tap('Large glossary'),
    'addon-mod-glossary-index ion-item',
  ],
  'a database of 60 entries': [
    [openCourse(900)],
    tap('Large database'),
    'addon-mod-data-index addon-mod-data-field-plugin',
  ],
  'a folder of 300 files': [[openCourse(900)], tap('Large folder'), 'addon-mod-folder-index core-file'],
  'a wiki of 300 pages': [[openCourse(900)], tap('Large wiki'), 'addon-mod-wiki-index core-format-text'],
  'a chat of 1,200 messages': [
    [openCourse(900), tap('Large chat'), press('addon-mod-chat-index ion-button', /sessions/i)],
    press('page-addon-mod-chat-sessions ion-card ion-item', /./),
    'page-addon-mod-chat-session-messages addon-mod-chat-message-block',
  ],
  'a form of 100 questions': [
    [openCourse(900), tap('Large feedback')],
    press('addon-mod-feedback-index ion-button', /questions/i),
    'addon-mod-feedback-question',
  ],
  'a workshop with 100 works': [
    [openCourse(900)],
    tap('Large workshop'),
    'addon-mod-workshop-submission ion-avatar',
  ],
  '100 competencies': [
    [],
    push('AddonCompetencyCourseCompetenciesPage', { courseId: 900 }),
    'addon-competency-course ion-card',
  ],
  '100 badges': [[], push('AddonBadgesUserBadgesPage'), 'page-addon-badges-user-badges ion-item'],
};

/** The limits for each screen: milliseconds of the processor at full speed, and calls of one site function. */
const AIMS = ['  the aim', 500, 1000, 50, '30'];

/**
 * Opens the screens of a large school, whose data is stored. Returns for each one the milliseconds of processor time
 * until it is shown, and until it has nothing left to do, which hardly depend on other programs. Also returns the longest
 * task, and how often the same site function was called.
 */
export async function measureScreens(page, { state }) {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  // 0 if no task takes 50 milliseconds or more.
  await page.addInitScript(`
    longestTask = 0;
    new PerformanceObserver(list => {
      longestTask = Math.max(longestTask, ...list.getEntries().map(({ duration }) => duration));
    }).observe({ type: 'longtask' });
  `);
  const rows = [['', 'there', 'quiet', 'longest task', 'most questions'], AIMS];
  for (const [name, [before, open, shown]] of Object.entries(SCREENS)) {
    const run = async () => {
      await page.reload();
      await page.locator('addon-block-myoverview core-courses-course-progress').first().waitFor();
      await untilQuiet(session);
      for (const step of before) {
        await step(page);
        await untilQuiet(session);
      }
      const [start, calls] = [await readTime(session), state.calls.length];
      await page.evaluate('longestTask = 0');
      await open(page);
      await page.locator(shown).first().waitFor({ timeout: PATIENCE });
      const there = await readTime(session);
      await untilQuiet(session);
      const end = await readTime(session);
      // The times of a page that was reloaded begin at 0 again.
      const origin = there < start ? 0 : start;

      return [
        there - origin,
        end - origin,
        await page.evaluate('longestTask'),
        countMost(state.calls.slice(calls)),
      ];
    };
    const first = await run();
    rows.push([`  ${name}`, ...(await run()).slice(0, 3), first[3]]);
  }

  return rows;
}

function countMost(calls) {
  const counts = new Map();
  calls.forEach(name => counts.set(name, (counts.get(name) ?? 0) + 1));
  const [name, count] = [...counts].sort(([, a], [, b]) => b - a)[0] ?? [];

  return count > 1 ? `${count} × ${name}` : '';
}

async function readTime(session) {
  const { metrics } = await session.send('Performance.getMetrics');

  return metrics.find(({ name }) => name === 'TaskDuration').value * 1000;
}

async function untilQuiet(session) {
  const end = Date.now() + PATIENCE;
  for (let last = -Infinity, now = 0; now - last > 15 && Date.now() < end;) {
    last = await readTime(session);
    await new Promise(resolve => setTimeout(resolve, REST));
    now = await readTime(session);
  }
}

function push(name, params = {}) {
  return page =>
    page.evaluate(
      ([name, params]) => void globalThis.appProvider.getRootNavController().push(name, params),
      [name, params],
    );
}

function openCourse(id) {
  return push('CoreCourseSectionPage', { course: { id, fullname: 'A course', shortname: 'A' } });
}

function press(selector, text) {
  return page =>
    page.locator(selector).filter({ hasText: text, visible: true }).first().click({ timeout: PATIENCE });
}

function tap(name) {
  return page =>
    page.locator('core-course-module').getByRole('button', { name, exact: true }).first().click();
}

function openActivity(courseId, name) {
  return async page => {
    await openCourse(courseId)(page);
    await tap(name)(page);
  };
}
