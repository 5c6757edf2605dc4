/*
 * Runs each set of details through the banner sentence, the severity and the repair question
 * together, so that a change to the kinds shows up in all three. A last case pins the text and the
 * order of the support lines.
 */
import { expect, it } from 'vitest';
import {
  type AnomalyDetails,
  type AnomalySeverity,
  computeAnomalySeverity,
  hasEscalatableMismatch,
  listAnomalyCountDiffs,
} from './anomaly';
import { getAnomalyBannerMessage } from './anomaly-wording';

const counts = { local: 120, server: 118 };
const digests = { local: 'aa', server: 'bb' };
/**
 * The counts agree and only the sums differ. It is still a mismatch, because the presence of the
 * object is what counts, not its figures.
 */
const floor = { localCount: 3, serverCount: 3, localSum: 9.5, serverSum: 12 };
/**
 * A null time still raises the stale kind, for the same reason.
 */
const stale = { lastVerifiedAtMs: null, staleAfterMs: 1 };
const PRODUCTS = 'The product list on this till needs checking.';
const UPLOADS = 'Some uploads on this till need attention.';

// biome-ignore format: a table
const CASES: [details: AnomalyDetails | null, sentence: string, severity: AnomalySeverity, isRepaired: boolean][] = [
  [null, 'Some data on this till needs checking.', 'info', false],
  [{ productsMismatch: null, pendingErrorsCount: 0 }, 'Some data on this till needs checking.', 'info', false],
  [{ priceTiersMismatch: counts }, PRODUCTS, 'warn', true],
  [{ catalogValueDigestMismatch: digests, uomStacksMismatch: counts }, PRODUCTS, 'warn', true],
  [{ inventoryMismatch: counts }, 'Stock levels on this till is different from the server.', 'warn', true],
  [{ locationBalanceMismatch: floor }, 'Stock by location on this till is different from the server.', 'warn', true],
  [{ settingsDigestMismatch: digests }, 'Shop settings on this till are different from the server.', 'warn', true],
  [{ ordersMismatch: counts }, 'Online orders on this till are different from the server.', 'warn', false],
  [{ ordersMismatch: counts, inventoryMismatch: counts }, 'Stock levels and Online orders on this till need checking.', 'warn', true],
  [{ settingsMismatch: counts, inventoryMismatch: counts, productsMismatch: counts }, 'Product list, Stock levels, and more on this till need checking.', 'warn', true],
  [{ verificationStale: stale }, 'This till has not checked its data recently.', 'warn', false],
  [{ verificationStale: stale, localQueryFailed: true }, 'This till could not check its local data.', 'error', false],
  [{ pendingErrorsCount: 1, localQueryFailed: true }, UPLOADS, 'error', false],
  [{ pendingErrorsCount: 2, productsMismatch: counts }, UPLOADS, 'error', true],
  [{ pendingErrorsCount: 2, severity: 'info' }, UPLOADS, 'info', false],
  [{ productsMismatch: counts, reconcilerOutcome: { remainingKinds: [] } }, PRODUCTS, 'info', true],
  [{ productsMismatch: counts, reconcilerOutcome: { remainingKinds: ['products'] } }, PRODUCTS, 'warn', true],
  [{ productsMismatch: counts, reconcilerOutcome: { remainingKinds: ['pendingErrors'] } }, PRODUCTS, 'error', true],
];

// The rest parameter gathers the last three columns, so the calls below must keep the table's
// order: sentence, severity, repair. The three judge independently. Two failing uploads beside a
// product mismatch give the uploads sentence and "error", yet the answer on repair is true because
// of the products. A severity set in the details wins over the failing uploads, and an empty list
// of remaining kinds brings a product mismatch down to "info".
it.each(CASES)('%j reads "%s"', (details, ...expected) => {
  const said = [getAnomalyBannerMessage(details), computeAnomalySeverity(details), hasEscalatableMismatch(details)];
  expect(said).toEqual(expected);
});

// The settings digest is passed first but comes out third, since the order is that of the function
// and not of the input. A digest gives its bare name without values, and the orders mismatch adds
// no line.
it('gives support a line for each difference', () => {
  const details = { settingsDigestMismatch: digests, locationBalanceMismatch: floor, productsMismatch: counts };
  expect(listAnomalyCountDiffs({ ...details, ordersMismatch: counts, pendingErrorsCount: 2 })).toEqual([
    'products(local=120,server=118)',
    'floor_balances(localCount=3,serverCount=3,localSum=9.5,serverSum=12)',
    'store_settings_digest',
    'pending_sync_errors(count=2)',
  ]);
});
