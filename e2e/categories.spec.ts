/*
 * Drives two browser tests in which an owner gives products their categories. The first saves two
 * products from the classification page and a third through the product form, then reads the
 * outcome from the server's store, not from the screen. The second enters from the setup wizard
 * and checks that it leads on to the next step. Both expect one of three products to be left after
 * cocoa is saved, so each needs a shop in which the other has changed nothing.
 */
import type { Page } from '@playwright/test';
import { TINY } from '../server/testing';
import { DESKTOP, expect, goTo, test } from './fixtures';
import { button } from './selling';

const field = (page: Page, label: string) => page.getByLabel(label, { exact: true });

const { owner, products } = TINY;
const [cocoa, sugar] = products;

test.use({ shop: { person: owner, outlet: 'Tiny Shop' }, viewport: DESKTOP });

test('an owner sorts products into categories, old ones and a new one', async ({ till, server }) => {
  // Reads the store anew at each call, so a poll also finds a product that arrives later; until
  // then the result is undefined.
  const onServer = (name: string) => server.store.all('products').find((product) => product.name === name);
  await goTo(till, `${server.url}/products/classify`, owner);
  await expect(till).toHaveURL(/\/merchant\/classify$/);
  await expect(till.getByText('2 of 3 products have no category')).toBeVisible();
  await button(till, `Save classification for ${cocoa.name}`).click();
  await expect(till.getByText('1 of 3 products have no category')).toBeVisible();

  // Sugar goes where the person says, not where its name does.
  await button(till, /^Category .*Sugar$/).click();
  await field(till, 'Search categories').fill('honey');
  await button(till, /Honey$/).click();
  await button(till, `Save classification for ${sugar.name}`).click();
  await expect(till.getByText('Every product has its category.')).toBeVisible();

  await till.goto(`${server.url}/healthz`);
  await goTo(till, `${server.url}/product/create`, owner);
  await button(till, 'Skip to About').click();
  await field(till, 'Product name').fill('Akoma evaporated milk 160 g tin');
  await button(till, 'Set category').click();
  await expect(till.getByText(/^Suggested from the name/)).toBeVisible();
  await button(till, 'Next: Details').click();
  // Nobody typed a size: the form took it from "160 g" in the name and closed the gap.
  await expect(field(till, 'Size')).toHaveValue('160g');
  await field(till, 'Brand').fill('Akoma');
  await button(till, 'Save category').click();
  await expect(button(till, /^Category .*Evaporated milk$/)).toBeVisible();
  await button(till, 'Next: Price').click();
  await field(till, 'Sell price (GH₵)').fill('9');
  await button(till, 'Next: Ways to sell').click();

  // Brand is the one value filled in by hand here; size and packaging have to come along without
  // being entered.
  await expect
    .poll(() => onServer('Akoma evaporated milk 160 g tin'))
    .toMatchObject({
      taxonomy_leaf_id: 'provisions.milk-and-dairy.evaporated-milk',
      spec_values: { brand: 'Akoma', net_size: '160g', packaging: 'Tin' },
    });
  // Cocoa was saved with the category offered for it, sugar with the one picked by hand.
  expect([cocoa, sugar].map(({ name }) => onServer(name)?.taxonomy_leaf_id)).toEqual([
    'provisions.hot-drinks.cocoa-drink',
    'provisions.sugar-salt-and-honey.honey',
  ]);
});

test('an owner who sorts products during the setup comes back to its next step', async ({ till, server }) => {
  await goTo(till, `${server.url}/owner-setup-wizard?step=products`, owner);
  await button(till, 'Classify products').click();
  await button(till, `Save classification for ${cocoa.name}`).click();
  await expect(till.getByText('1 of 3 products have no category')).toBeVisible();
  await button(till, 'Continue setup').click();
  await expect(till).toHaveURL(/owner-setup-wizard\?step=verification$/);
  await expect(till.getByRole('heading', { name: 'Business Verification' })).toBeVisible();
});
