import { Page } from '@playwright/test';

/** What a person does with the app, by the words on its buttons. */
export async function logIn(page: Page, username: string, password = username): Promise<void> {
  await page.goto('/');
  await typeCredentials(page, username, password);
}

export async function typeCredentials(page: Page, username: string, password = username): Promise<void> {
  await page.getByPlaceholder('Username').fill(username);
  await page.getByPlaceholder('Password').fill(password);
  await page.getByRole('button', { name: 'Log in', exact: true }).click();
}
