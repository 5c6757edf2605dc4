/*
 * Checks which tenders an outlet offers when the server fails, when its choice changes and when
 * the device's clock is wrong. The server's faults make the refresh fail, so the answers must come
 * from what this device has stored.
 */
import { expect, it } from 'vitest';
import { withDbTransaction } from '@/db/db-queue';
import { forgetServerClock, noteServerDate } from '@/lib/api/server-clock';
import { withSignedInCashier } from '@/services/session/testing';
import { TINY } from '../../../server/testing';
import {
  adoptChangedPaymentMethods,
  cacheStorePaymentMethods,
  refreshPosPaymentPolicyFromApi,
  resolveStoreLedgerChequeEnabled,
  resolveStorePosPaymentMethods,
} from './pos-payment-policy';

const { storeId } = TINY;
const server = withSignedInCashier();

it('offers cash alone until the server has answered, and asks no sooner after a failure than after a success', async () => {
  server().faults.always('/payments/methods', { kind: 'status', status: 400 });
  await refreshPosPaymentPolicyFromApi(storeId);
  server().faults.clear();
  // The failure just now is far younger than 60 000 ms, so this call returns without a request
  // although the server would answer again.
  await refreshPosPaymentPolicyFromApi(storeId, { maxAgeMs: 60_000 });
  expect(await resolveStorePosPaymentMethods(storeId)).toEqual(['cash']);
  // Without a maximum age the refresh is forced and does ask.
  await refreshPosPaymentPolicyFromApi(storeId);
  expect(await resolveStorePosPaymentMethods(storeId)).toContain('mobile_money');
});

it('follows a changed choice without the server, and switches cheques off only when told to', async () => {
  server().faults.always('/payments/methods', { kind: 'status', status: 400 });
  await adoptChangedPaymentMethods(storeId, '["card", "cash"]');
  expect([await resolveStorePosPaymentMethods(storeId), await resolveStoreLedgerChequeEnabled(storeId)]).toEqual([
    ['card', 'cash'],
    true,
  ]);
  await adoptChangedPaymentMethods(storeId, { methods: ['cash'], ledger_enabled: [] });
  // Names no ledger list, so the empty one from the line before stays and cheques remain off.
  await adoptChangedPaymentMethods(storeId, { methods: ['cash', 'cod'] });
  expect(await resolveStoreLedgerChequeEnabled(storeId)).toBe(false);
});

it('follows a choice that the sync brings also where the clock is an hour fast', async () => {
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000);
  noteServerDate(minutesAgo(60).toUTCString(), Date.now());
  await cacheStorePaymentMethods(storeId, ['cash', 'card']);
  // The server's clock stands 60 minutes behind the device's. A choice of 58 minutes ago is thus
  // two minutes newer than the list cached above, and must win.
  const choice = [storeId, '["cash"]', minutesAgo(58).toISOString()];
  await withDbTransaction(
    (db) =>
      db.runAsync('INSERT INTO store_settings (store_id, pos_payment_methods, updated_at) VALUES (?, ?, ?)', choice),
    'test',
  );
  expect(await resolveStorePosPaymentMethods(storeId)).toEqual(['cash']);
  forgetServerClock();
});
