import type { Locator, Page } from '@playwright/test';
import type { SchoolAttempt } from '../dev-site/quizzes/attempt';
import { expectAccessible } from './accessible';
import { logIn, openActivity, openSection } from './app';
import { expect, test } from './fixtures';

const BIOLOGY = 'Biology: the living cell';

test.beforeEach(async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 844 });
});

test('a student sits an exam with a password, a time limit and no way back', async ({ page }) => {
  await logIn(page, 'student');
  await openSection(page, BIOLOGY);
  await openActivity(page, 'Exam: the cell');
  await page.getByRole('button', { name: 'Attempt quiz now' }).click();
  const password = page.getByLabel('Quiz password', { exact: true });
  await password.fill('membrane');
  await expectAccessible(page);
  await password.press('Enter');

  await test.step('answers go to the site with each page', async () => {
    await expect(page.getByRole('timer')).toContainText(/00:19:\d\d/);
    await question(page, 1).getByRole('radio', { name: 'Water' }).click();
    await expectAccessible(page);
    await next(page);
    await question(page, 2).getByRole('radio', { name: 'True' }).click();
    await question(page, 3).getByRole('textbox').fill('Cells & more');
    await expect(page.getByRole('button', { name: 'Previous' })).toHaveCount(0);
    await next(page);
    await question(page, 4).getByRole('textbox').fill('water');
    await next(page);
  });

  await test.step('the summary tells what is answered, and hands it in', async () => {
    await expect(page.getByRole('row')).toHaveText([/Status/, /1 Answer saved/, /2/, /3/, /4 Answer saved/]);
    await expectAccessible(page);
    await page.getByRole('button', { name: 'Submit all and finish' }).click();
    await page.getByRole('button', { name: 'OK' }).click();
    // This site shows no review of it.
    await expect(page.getByText('No more attempts are allowed')).toBeVisible();
    await expectAccessible(page);
    expect(await readAnswers(page)).toEqual([
      'finished',
      { answer: '1' },
      { answer: '1' },
      { answer: '<p>Cells &amp; more</p>', answerformat: '1' },
      { answer: 'water' },
    ]);
  });
});

/** The card of a question, by its place in the attempt. */
function question(page: Page, slot: number): Locator {
  return page.locator(`#addon-mod_quiz-question-${slot}`);
}

async function next(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Next' }).last().click();
  await expect(page.locator('ion-loading')).toHaveCount(0);
}

/** The state of the newest attempt on the site, and what was sent to each question. */
async function readAnswers(page: Page): Promise<unknown[]> {
  const attempts: SchoolAttempt[] = await (await page.request.get('/site/dev/attempts')).json();
  const { state, questions } = attempts.at(-1)!;

  return [state, ...questions.map(({ answers, saved }) => saved ?? answers)];
}
