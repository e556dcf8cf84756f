import type { Locator, Page } from '@playwright/test';
import { expectAccessible } from './accessible';
import { logIn, openCourse } from './app';
import { expect, test } from './fixtures';

test.beforeEach(async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 844 });
  await logIn(page, 'student');
});

const activity = (page: Page, name: string): Locator =>
  page.locator('core-course-module').getByRole('button', { name, exact: true });
const goBack = (page: Page): Promise<void> => page.getByRole('button', { name: 'Back' }).last().click();

async function openActivity(page: Page, name: string): Promise<void> {
  await activity(page, name).click();
  await expect(page.locator('core-course-activity-page').getByText(name).first()).toBeVisible();
}

async function expectPicture(picture: Locator): Promise<void> {
  await expect
    .poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth))
    .toBeGreaterThan(0);
}

test('files open, whatever they are and whatever they are called', async ({ page, site }) => {
  await openCourse(page, 'The library');
  await openActivity(page, 'Tour of a ship');
  const frame = page.frameLocator('core-iframe iframe');
  await expect(frame.getByText('There are 12 sailors on board.')).toBeVisible();
  await expectPicture(frame.getByRole('img', { name: 'The ship' }));
  await frame.getByText('Go below').click();
  await expect(frame.getByText('Mind your head.')).toBeVisible();
  await goBack(page);

  await openActivity(page, 'Mosaic');
  await expectPicture(page.locator('addon-mod-resource-index img'));
  await goBack(page);

  await openActivity(page, 'Half price: 50 % off #1');
  await expectAccessible(page);
  const viewed = (): number => site.calls.filter(name => name === 'mod_resource_view_resource').length;
  await expect.poll(viewed).toBe(3);
  const [file] = await Promise.all([
    page.waitForEvent('popup'),
    page.getByRole('button', { name: 'Open the file' }).last().click(),
  ]);
  // Another view is told only of a file that has opened.
  await expect.poll(viewed).toBe(4);
  await file.close();
  await goBack(page);

  await activity(page, 'Nothing yet').click();
  await expect(page.getByText('There is no file here.')).toBeVisible();
});

test('a tool gets its parameters from a plain browser as the site has sent them', async ({ page }) => {
  await openCourse(page, 'Mathematics: functions and limits');
  await openActivity(page, 'Function plotter');
  const [tool] = await Promise.all([
    page.waitForEvent('popup'),
    page.getByRole('button', { name: 'Open the tool' }).last().click(),
  ]);
  await expect(tool.getByText('custom_formula: "x" < 1 & y > 2')).toBeVisible();
  await expect(tool.getByText('ext_submit')).toHaveCount(0);
});
