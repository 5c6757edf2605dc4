/*
 * Runs a cheque clearance against a real local store, first with a preview that a new debt has
 * overtaken and then with a fresh one, to show that only the second reaches onConfirm.
 */
import { expect, it, vi } from 'vitest';
import { newId } from '@/lib/ids';
import { writeLocally } from '@/services/local-write';
import { recordCreditTransaction } from '@/services/receivables';
import { previewAllocation } from '@/services/receivables/allocation-preview';
import { withSignedInCashier } from '@/services/session/testing';
import { downloadAndBootstrapStore } from '@/services/sync/store/download';
import { TINY } from '../../../server/testing';
import { confirmAllocation } from './confirm-allocation';

withSignedInCashier();
const { storeId, customerId } = TINY;

/**
 * A debit raises what the customer owes, here by writing straight to the local store.
 */
const owe = (cents: number) =>
  writeLocally({ reason: 'test', tables: [] }, (write) =>
    recordCreditTransaction(write, customerId, storeId, cents, 'debit', { id: newId() }),
  );

it('clears a cheque only on a preview of the debts as they are now', async () => {
  await downloadAndBootstrapStore(storeId);
  await owe(5000);
  const cheque = { storeId, customerId, paymentCents: 3000, currencyCode: 'GHS', onConfirm: vi.fn() };
  const host = (dueCents: number) => ({ ...cheque, dueCents, allocationPurpose: 'cheque_clear' }) as const;
  const shown = await previewAllocation(host(5000));
  await owe(1000);

  // The preview was made at 50.00 due and the debt is now 60.00, so the answer carries the new due
  // for another preview.
  expect(await confirmAllocation(host(5000), shown)).toMatchObject({ dueCents: 6000 });
  expect(cheque.onConfirm).not.toHaveBeenCalled();
  expect(await confirmAllocation(host(6000), await previewAllocation(host(6000)))).toBeNull();
  expect(cheque.onConfirm).toHaveBeenCalledOnce();
});
