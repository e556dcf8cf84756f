import type { Locator, Page } from '@playwright/test';
import { expectAccessible } from './accessible';
import { goOffline, openConversation } from './app';
import { expect, test } from './fixtures';
import { press, tabTo } from './keyboard';

async function write(page: Page, ...texts: string[]): Promise<void> {
  for (const text of texts) {
    await page.getByLabel('New message', { exact: true }).fill(text);
    await page.getByLabel('New message', { exact: true }).press('Enter');
  }
}

function getMessages(page: Page, ...texts: string[]): Locator {
  return page.getByRole('listitem').filter({ hasText: new RegExp(texts.join('|')) });
}

/** Checks that the messages appear once each, in this order. */
async function expectMessages(page: Page, ...texts: string[]): Promise<void> {
  await expect(getMessages(page, ...texts)).toHaveText(texts.map(text => new RegExp(text)));
}

test('two people write to each other, also without a connection and over a line that breaks', async ({
  takeDevice,
  site,
}) => {
  const [deniz, elif] = [await takeDevice('student'), await takeDevice('student2')];
  await Promise.all([deniz.goto('/'), elif.goto('/')]);
  await openConversation(deniz, 'Elif Kaya');
  const marker = deniz.getByRole('list', { name: 'Messages' }).getByText('New messages');
  await expect(marker).toBeVisible();
  await expectAccessible(deniz);
  // By keyboard alone.
  await tabTo(elif, 'Dashboard (tab)', 'Shift+Tab');
  await press(elif, 'Messages (tab)', 'ArrowRight');
  await press(elif, 'Private');
  await press(elif, 'Deniz Aydın');
  await tabTo(elif, 'New message');

  await write(deniz, 'Message one', 'Message two <img src=x onerror=alert(1)>');
  await expectMessages(elif, 'Message one', 'Message two <img src=x onerror=alert\\(1\\)>');
  await expect(elif.locator('.core-for-readers[role="status"]')).toContainText('New message: Message ');
  await expect(deniz.getByLabel('New message', { exact: true })).toBeFocused();

  // The site stores the message, but its answer gets lost.
  site.control({ loseAnswerOf: ['core_message_send_messages_to_conversation'] });
  await write(deniz, 'Message three');
  await expectMessages(elif, 'Message three');
  await goOffline(deniz);
  await write(deniz, 'Message four', 'Message five');
  const waiting = getMessages(deniz, 'Message four', 'Message five').getByRole('img', { name: 'Not sent' });
  await expect(waiting).toHaveCount(2);
  await write(elif, 'Answer');
  await deniz.reload();
  await openConversation(deniz, 'Elif Kaya');
  await expect(waiting).toHaveCount(2);
  await expect(marker).toHaveCount(0);
  await expect(deniz.getByLabel('New message', { exact: true })).toHaveValue('');
  await deniz.context().setOffline(false);

  const all = ['Message one', 'Message two', 'Message three'];
  await expectMessages(elif, ...all, 'Answer', 'Message four', 'Message five');
  await expectMessages(deniz, ...all, 'Answer', 'Message four', 'Message five');
  await expect(waiting).toHaveCount(0);

  site.control({ refuse: { core_message_send_messages_to_conversation: 'nopermission' } });
  await write(deniz, 'Message six\nand more');
  await deniz.getByRole('button', { name: 'OK' }).click();
  await expect(deniz.getByLabel('New message', { exact: true })).toHaveValue('Message six\nand more');
  await expect(getMessages(deniz, 'Message six')).toHaveCount(0);
  // The text is still there after the app was closed and opened.
  await deniz.reload();
  await openConversation(deniz, 'Elif Kaya');
  await expect(deniz.getByLabel('New message', { exact: true })).toHaveValue('Message six\nand more');

  await Promise.all([deniz.context().close(), elif.context().close()]);
});
