import { expectAccessible } from './accessible';
import { logIn } from './app';
import { expect, test } from './fixtures';

test('a second window waits for the first, and then goes on with its session', async ({ context, page }) => {
  await logIn(page, 'student');
  await expect(page.locator('page-core-mainmenu')).toBeVisible();

  const second = await context.newPage();
  await second.goto('/');
  await expect(second.getByRole('alert')).toContainText('open in another window');
  await expectAccessible(second);

  await page.close();
  await expect(second.locator('page-core-mainmenu')).toBeVisible();
});

test('a browser that keeps nothing is told of before anybody types', async ({ context, page }) => {
  await context.route('**/workers/sqlite.js', route => route.fulfill({ status: 404 }));
  await page.goto('/');

  await expect(page.getByRole('alert')).toContainText("can't keep anything");
});
