import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright';
import { buildAssets } from '../build-assets.mjs';
import { serveApp } from './app-server.mjs';
import { ensureBrowser } from './browser.mjs';
import { buildApp, isBuilt } from './build-app.mjs';
import { SITE_SETTING, buildDevSite } from './dev-site.mjs';

/** Sections of courses: the ids of the course and the section. */
const BIOLOGY = [2, 20];
const MEMBRANES = [2, 21];
const MITOSIS = [2, 22];
const SUBMISSIONS = [2, 23];
const WORKSHOPS = [2, 24];
const HISTORY = [3, 30];
const SOURCES = [3, 31];

/** The timeout for a tap and for the steps before it, in milliseconds. */
const PATIENCE = { timeout: 45_000 };
/** A page is complete after this many milliseconds without a request. */
const REST = 1200;
/** Milliseconds after which an answer counts as lost. */
const LOST = 3000;
/** Milliseconds. After this time, stored answers are outdated. */
const NIGHT = 13 * 3_600_000;

/** How the site behaves from the tap on. For the silent site, everything was opened the day before. */
const LINES = [{ delay: 300 }, { delay: 1000 }, { silent: true }];

/**
 * The limits for taps: how many answers may wait for each other, and the seconds on a dead line, before and after the app
 * has recognised it.
 */
const AIMS = {
  opening: { inARow: 3, again: 1, dead: 5, known: 2 },
  /** Before a form opens, the app asks the site. */
  form: { inARow: 3, again: 1, dead: 12, known: 2 },
  /** An attempt asks the site each time. */
  playing: { inARow: 3, dead: 12, known: 2 },
  sending: { inARow: 2, dead: 12, known: 2 },
};
/** Seconds until the page must react, on any line. */
const SIGN = 0.4;

const QUESTION = 'page-addon-mod-quiz-player addon-mod-quiz-question-card';
const HOME = 'addon-block-myoverview core-courses-course-progress';

/** By name: the limits, the steps before the tap, the tap, and the element that has to appear or disappear. */
const TAPS = {
  'open a forum': open(BIOLOGY, 'Questions & answers', 'addon-mod-forum-index ion-item'),
  'open a wiki': open(MEMBRANES, 'Laboratory journal', 'addon-mod-wiki-index core-format-text'),
  'open a database': open(
    SOURCES,
    'Our collection of sources',
    'addon-mod-data-index addon-mod-data-field-plugin',
  ),
  'open a page': open(MEMBRANES, 'How osmosis works', 'addon-mod-page-index core-format-text'),
  'open a book': open(HISTORY, 'Ports and ships', 'addon-mod-book-index core-format-text'),
  'open a folder': open(MEMBRANES, 'Microscope pictures', 'addon-mod-folder-index core-file'),
  'open a choice': open(MEMBRANES, 'What shall we look at next?', 'addon-mod-choice-index ion-item'),
  'open an assignment': open(SUBMISSIONS, 'Drawings', 'addon-mod-assign-submission ion-button'),
  'open a quiz': open(MITOSIS, 'Every kind of question', 'addon-mod-quiz-index ion-button', 'form'),
  'open a lesson': open(MITOSIS, 'The phases of mitosis', 'addon-mod-lesson-index ion-button', 'form'),
  'open a glossary': open(BIOLOGY, 'Words of the cell', 'addon-mod-glossary-index ion-item'),
  'open a feedback': open(MITOSIS, 'How was this unit?', 'addon-mod-feedback-index ion-button'),
  'open a workshop': open(WORKSHOPS, 'Why is it green?', 'addon-mod-workshop-index ion-button'),
  'open a survey': open(SOURCES, 'How should we learn?', 'addon-mod-survey-index ion-button'),
  'open a chat': open(HISTORY, 'Office hour', 'addon-mod-chat-index ion-button'),
  'open a course': {
    aim: 'opening',
    before: [openCourse(HISTORY)],
    tap: openCourse(BIOLOGY),
    shown: 'page-core-course-section core-course-module:has-text("Questions & answers")',
  },
  'open a discussion': {
    aim: 'opening',
    before: [openCourse(BIOLOGY), openActivity('Questions & answers')],
    tap: press('addon-mod-forum-index ion-item', 'What is the difference between osmosis'),
    shown: 'addon-mod-forum-post',
  },
  'play a quiz on the device': {
    aim: 'playing',
    before: [openCourse(MITOSIS), openActivity('Every kind of question')],
    tap: playQuiz(),
    shown: QUESTION,
  },
  'open the calendar': {
    aim: 'opening',
    before: [openCourse(HISTORY)],
    tap: push('AddonCalendarIndexPage'),
    shown: 'addon-calendar-calendar td',
  },
  'open the messages': {
    aim: 'opening',
    before: [openCourse(HISTORY)],
    tap: push('AddonMessagesGroupConversationsPage'),
    shown: 'addon-messages-row',
  },
  'open the notifications': {
    aim: 'opening',
    before: [openCourse(HISTORY)],
    tap: push('AddonNotificationsListPage'),
    shown: 'page-addon-notifications-list ion-item, page-addon-notifications-list ion-card',
  },
  'send a choice': {
    aim: 'sending',
    before: [
      openCourse(MEMBRANES),
      openActivity('What shall we look at next?'),
      press('addon-mod-choice-index ion-item', /./),
    ],
    tap: pressButton('Save my choice'),
  },
  'send a post': {
    aim: 'sending',
    before: [
      openCourse(BIOLOGY),
      openActivity('Questions & answers'),
      press('addon-mod-forum-index ion-item', 'What is the difference between osmosis'),
      pressButton(/^Reply/),
      write('I have it.'),
    ],
    tap: pressButton('Post'),
    gone: 'addon-mod-forum-post core-rich-text-editor',
  },
  'start a discussion': {
    aim: 'sending',
    before: [
      openCourse(BIOLOGY),
      openActivity('Questions & answers'),
      pressButton('New discussion'),
      fill('Subject', 'Which pencil?'),
      write('For the next drawing.'),
    ],
    tap: pressButton('Post'),
    gone: 'page-addon-mod-forum-new-discussion',
  },
  'hand in a text': {
    aim: 'sending',
    before: [
      openCourse(SUBMISSIONS),
      openActivity('Drawings'),
      pressButton(/^(Add|Edit) submission$/),
      write('A leaf, from above.'),
    ],
    tap: pressButton('Save'),
    gone: 'page-addon-mod-assign-edit',
  },
  'save a wiki page': {
    aim: 'sending',
    before: [
      openCourse(SOURCES),
      openActivity('Ports we know'),
      chooseInMenu('Edit'),
      write('It was a cold day.'),
    ],
    tap: pressButton('Save'),
    gone: 'page-addon-mod-wiki-edit',
  },
  'save a word of a glossary': {
    aim: 'sending',
    before: [
      openCourse(BIOLOGY),
      openActivity('Words of the cell'),
      pressButton('New entry'),
      fill('Word', 'Tonoplast'),
      write('The skin of a vacuole.'),
    ],
    tap: pressButton('Save'),
    gone: 'page-addon-mod-glossary-edit',
  },
  'save an entry of a database': {
    aim: 'sending',
    before: [
      openCourse(SOURCES),
      openActivity('Our collection of sources'),
      pressButton('New entry'),
      fill('Title', 'A vase'),
    ],
    tap: pressButton('Save'),
    gone: 'page-addon-mod-data-edit',
  },
  'save a new event': {
    aim: 'sending',
    before: [push('AddonCalendarEditEventPage'), fill('Event title', 'Dentist')],
    tap: pressButton('Save'),
    gone: 'page-addon-calendar-edit-event',
  },
  'tick an activity off': {
    aim: 'sending',
    before: [openCourse(MEMBRANES)],
    tap: tick('How osmosis works'),
  },
};

/**
 * Measures ordinary taps of a student on three lines, and shows a table. "In a row" counts the answers that wait for each
 * other until the user has what they wanted; it hardly depends on other programs. A cross marks values beyond their
 * limit.
 *
 * @param wanted Parts of the names of the taps. Without any, all are measured.
 */
export async function showTaps(wanted) {
  if (!(await isBuilt('--define', SITE_SETTING))) {
    await buildAssets();
    await buildApp('--define', SITE_SETTING);
  }
  const taps = Object.entries(TAPS).filter(
    ([name]) => !wanted.length || wanted.some(part => name.includes(part)),
  );
  const { startDevSite } = await buildDevSite();
  const [quick, slow, dead] = await Promise.all(
    LINES.map(async line => measureLine(await startDevSite(), taps, line)),
  );

  showRow('', 'in a row', '0.3 s', '1 s', 'again', 'dead line', 'then', 'a sign');
  const questions = [];
  for (const [name, { aim }] of taps) {
    const [a, b, c] = [quick, slow, dead].map(results => results.get(name));
    const aims = AIMS[aim];
    showRow(
      name,
      judge(b.inARow, aims.inARow, 0),
      judge(a.time),
      judge(b.time),
      judge(b.again, aims.again),
      judge(c.time, aims.dead),
      judge(c.again, aims.known),
      judge(Math.max(...[a, b, c].map(({ sign }) => sign ?? 0)), SIGN),
    );
    if (b.inARow > aims.inARow) {
      questions.push(`\n${name}:`, ...b.questions.map(names => `  ${names.join(', ')}`));
    }
  }
  console.log(questions.join('\n'));
}

function showRow(name, ...values) {
  console.log(name.padEnd(30) + values.map(value => value.padStart(11)).join(''));
}

/** Returns the measurements of each tap, by name. A tap that failed has no time. */
async function measureLine(site, taps, line) {
  const results = new Map();
  const server = await serveApp({ port: 0, sitePort: site.port });
  const profile = await mkdtemp(join(tmpdir(), 'orvane-taps-'));
  const context = await chromium.launchPersistentContext(profile, {
    executablePath: ensureBrowser(),
    viewport: { width: 390, height: 844 },
  });
  try {
    const [page] = context.pages();
    await page.addInitScript('console.debug = console.log = console.info = () => {}');
    await page.goto(`http://localhost:${server.address().port}/`);
    await logIn(page);
    const calls = watchCalls(page);
    const good = { delay: 0, silent: false };
    if (line.silent) {
      // After a change, the app waits longer for the site's answer.
      for (const [, tap] of taps) {
        await perform(page, tap, calls, undefined, !tap.shown).catch(() => undefined);
      }
      await page.addInitScript(`{ const now = Date.now; Date.now = () => now() + ${NIGHT}; }`);
    }
    for (const [name, tap] of taps) {
      try {
        await enter(page, site, good, calls);
        const first = await perform(page, tap, calls, () => site.state.control(line));
        results.set(name, first);
        if (line.silent || tap.shown) {
          first.again = (await perform(page, tap, calls)).time;
        }
      } catch (error) {
        console.error(`${name} (${JSON.stringify(line)}): ${error.message.split('\n')[0]}`);
        results.set(name, results.get(name) ?? {});
      }
    }
  } finally {
    await context.close();
    server.close();
    await site.stop();
    await rm(profile, { recursive: true, force: true });
  }

  return results;
}

async function logIn(page) {
  const fields = page.locator('ion-input input');
  await fields.nth(0).fill('student');
  await fields.nth(1).fill('student');
  await fields.nth(1).press('Enter');
  await page.locator(HOME).first().waitFor(PATIENCE);
}

/** Opens the app again on a good line, so that it doesn't know yet how the line will be. */
async function enter(page, site, good, calls) {
  site.state.control(good);
  await page.reload();
  await page.locator(HOME).first().waitFor(PATIENCE);
  await calls.rest();
}

/**
 * Taps, and returns the seconds until the user has what they wanted, with the calls meanwhile.
 *
 * @param begin Called right before the tap.
 * @param isOnlyPrepared Whether to stop before the tap.
 */
async function perform(page, { before = [], tap, shown, gone }, calls, begin, isOnlyPrepared) {
  for (const step of before) {
    await step(page);
    await page.locator('.core-nav-busy').first().waitFor({ state: 'detached' });
  }
  if (isOnlyPrepared) {
    return undefined;
  }
  if (begin) {
    await calls.rest();
    begin();
  }
  await page.evaluate(SIGNS);
  const start = Date.now();
  await tap(page);
  if (shown) {
    await page.locator(shown).filter({ visible: true }).first().waitFor(PATIENCE);
  } else {
    await untilSent(page, gone);
  }
  const end = Date.now();
  const questions = calls.getRows(start, end);

  return {
    time: (end - start) / 1000,
    inARow: questions.length,
    questions,
    sign: (await page.evaluate('firstSign')) / 1000,
  };
}

/** Lets the page record the milliseconds from the next click to the first visible change. */
const SIGNS = `{
  firstSign = 0;
  const clicked = () => {
    const start = performance.now();
    const observer = new MutationObserver(() => {
      firstSign = performance.now() - start;
      observer.disconnect();
    });
    observer.observe(document.body, { childList: true, subtree: true });
  };
  addEventListener('click', clicked, { capture: true, once: true });
}`;

/** Waits until the form has closed. Answers questions with yes. */
async function untilSent(page, gone) {
  const end = Date.now() + PATIENCE.timeout;
  const yes = page.locator('ion-alert button').last();
  const isThere = async selector => (await page.locator(selector).filter({ visible: true }).count()) > 0;
  do {
    await page.waitForTimeout(50);
    if (await yes.isVisible()) {
      await yes.click({ timeout: 1000 }).catch(() => undefined);
      await page.waitForTimeout(300);
    }
  } while (
    Date.now() < end &&
    ((await isThere('ion-loading, ion-alert')) || (gone && (await isThere(gone))))
  );
}

/** Records the calls of a page to its site. */
function watchCalls(page) {
  const calls = new Map();
  page.on('request', request => {
    if (request.url().includes('/rest/server.php')) {
      calls.set(request, {
        start: Date.now(),
        end: Infinity,
        names: getNames(request.postData() ?? ''),
      });
    }
  });
  const ended = request => calls.has(request) && (calls.get(request).end = Date.now());
  page.on('requestfinished', ended);
  page.on('requestfailed', ended);

  return {
    /** Waits until the page sends no more requests. */
    async rest() {
      // A silent site never answers, so its calls count as finished.
      const getLast = () =>
        Math.max(0, ...Array.from(calls.values(), ({ start, end }) => Math.min(end, start + LOST)));
      const limit = Date.now() + PATIENCE.timeout;
      while (Date.now() - getLast() < REST && Date.now() < limit) {
        await page.waitForTimeout(100);
      }
    },
    /** The names of the calls in a period, grouped in rows: each row had to wait for the one before it. */
    getRows(start, end) {
      const rows = [];
      const past = [];
      for (const call of calls.values()) {
        if (call.start >= start && call.end <= end) {
          const row = Math.max(0, ...past.filter(one => one.end <= call.start).map(one => one.row + 1));
          past.push({ ...call, row });
          (rows[row] ??= []).push(...call.names);
        }
      }

      return rows;
    },
  };
}

function getNames(body) {
  const names = [...decodeURIComponent(body).matchAll(/(?:wsfunction|\[methodname\])=(\w+)/g)].map(
    ([, name]) => name,
  );

  return names.length > 1 ? names.filter(name => !name.endsWith('call_external_functions')) : names;
}

/** Formats a number, with a mark if it is beyond its limit. */
function judge(value, aim = Infinity, digits = 1) {
  return value === undefined || Number.isNaN(value)
    ? '–'
    : `${value > aim ? '✗ ' : ''}${value.toFixed(digits)}`;
}

// The steps of taps.

function open(course, name, shown, aim = 'opening') {
  return { aim, before: [openCourse(course)], tap: openActivity(name), shown };
}

function push(name, params = {}) {
  return page =>
    page.evaluate(
      ([name, params]) => void globalThis.appProvider.getRootNavController().push(name, params),
      [name, params],
    );
}

function openCourse([id, sectionId]) {
  const course = { id, fullname: 'A course', shortname: 'A' };

  return push('CoreCourseSectionPage', { course, sectionId });
}

function openActivity(name) {
  return page =>
    page.locator('core-course-module').getByRole('button', { name, exact: true }).last().click(PATIENCE);
}

function press(selector, text) {
  return page => page.locator(selector).filter({ hasText: text, visible: true }).first().click(PATIENCE);
}

function pressButton(name) {
  return page =>
    page.getByRole('button', { name, exact: true }).filter({ visible: true }).last().click(PATIENCE);
}

/** Starts or continues an attempt. The quiz may show its rules first. */
function playQuiz() {
  return async page => {
    await pressButton(/^(Attempt quiz now|Continue the last attempt)$/)(page);
    const entry = page
      .locator('page-addon-mod-quiz-preflight-modal')
      .getByRole('button', { name: /^(Start attempt|Continue the last attempt)$/ });
    await entry.or(page.locator(QUESTION)).filter({ visible: true }).first().waitFor(PATIENCE);
    if (await entry.isVisible()) {
      await entry.click();
    }
  };
}

function tick(name) {
  return page =>
    page
      .locator('core-course-module')
      .filter({ hasText: name, visible: true })
      .getByRole('checkbox')
      .last()
      .click(PATIENCE);
}

function write(text) {
  return page => page.locator('core-rich-text-editor [contenteditable]').last().fill(text, PATIENCE);
}

function fill(label, text) {
  return page => page.getByLabel(label).and(page.locator('input')).last().fill(text, PATIENCE);
}

function chooseInMenu(entry) {
  return async page => {
    await page.getByRole('button', { name: 'Options', exact: true }).last().click(PATIENCE);
    await page.locator('ion-popover').getByText(entry, { exact: true }).click(PATIENCE);
  };
}
