import { expect, type Locator, type Page } from '@playwright/test';

export interface Person {
  phone: string;
  passcode: string;
}

/** From wherever the page sent somebody who isn't signed in, as that person would do it. */
export async function signIn(page: Page, { phone, passcode }: Person): Promise<void> {
  const field = page.getByLabel('Mobile number');
  const welcome = page.getByRole('button', { name: 'Sign in', exact: true });
  await field.or(welcome).first().waitFor();
  if (await welcome.isVisible()) await welcome.click();
  await field.fill(phone);
  // The button takes no press before a person can have seen it.
  await field.press('Enter');
  await page.getByRole('button', { name: 'Delete' }).waitFor();
  await page.keyboard.type(passcode);
}

export async function signOut(page: Page): Promise<void> {
  await page.getByRole('button', { name: /^Account menu/ }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Sign out' }).click();
  await page.getByRole('alertdialog', { name: 'Sign out?' }).getByRole('button', { name: 'Sign out' }).click();
  await expect(page).toHaveURL(/\/auth\/login$/);
}

/** What covers everything until the person at the till has entered the passcode. */
export const locked = (page: Page): Locator => page.getByRole('main', { name: 'Locked' });

export async function unlock(page: Page, { passcode }: Person): Promise<void> {
  await expect(locked(page)).toBeVisible();
  await page.keyboard.type(passcode);
  await expect(locked(page)).toBeHidden();
  // Presses go through the start's cover, so no other step would notice one that stays.
  await expect(page.getByLabel('Loading Vesk POS')).toHaveCount(0);
}

/** Signs in and goes on until the outlet's workspace stands, choosing the outlet where that is asked. */
export async function enterOutlet(page: Page, person: Person, outlet?: string, timeout = 120_000): Promise<void> {
  await signIn(page, person);
  if (outlet) await page.getByRole('button', { name: new RegExp(`^(Open outlet )?${outlet}`) }).click();
  await expect(page).toHaveURL(/\/(store|home)$/, { timeout });
  await expect(page.getByRole('dialog')).toBeHidden({ timeout });
}
