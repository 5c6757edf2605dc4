/*
 * Keeps a customer's purchase total and visit count on the local customers row, adding to them on
 * a sale and taking from them on a return or a void. Each change is one SQL update followed by a
 * touch of customers. A void then also writes ledger adjustments, one for each effect that the
 * sale had on the account.
 */
import { nowIso } from '@/lib/dates/time';
import { signedCents, wholeCents } from '@/lib/sales/cents';
import type { LocalWrite } from '@/services/local-write';
import { moveBalance, recordCreditTransaction } from './ledger';

// How much and how often a customer has bought. Nothing of it is queued: the server counts its own sales.

export async function recordPurchase(write: LocalWrite, customerId: string, amountCents: number, addToBalance = false) {
  const [cents, now] = [signedCents(amountCents), nowIso()];
  // A null counter counts as 0, so the first purchase of 2500 gives a total of 2500 and one visit.
  await write.db.runAsync(
    `UPDATE customers SET total_purchases_cents = COALESCE(total_purchases_cents, 0) + ?1,
       total_visits = COALESCE(total_visits, 0) + 1, last_purchase_at = ?2, updated_at = ?2 WHERE id = ?3`,
    [cents, now, customerId],
  );
  if (addToBalance) await moveBalance(write.db, customerId, cents, now);
  write.touch(['customers']);
}

async function takeBackPurchase(write: LocalWrite, customerId: string, cents: number, visits: number): Promise<void> {
  // Neither counter goes below zero: 3000 less a return of 5000 leaves 0. The date of the last
  // purchase stays as it was, even after a void.
  await write.db.runAsync(
    `UPDATE customers SET total_purchases_cents = MAX(0, COALESCE(total_purchases_cents, 0) - ?),
       total_visits = MAX(0, COALESCE(total_visits, 0) - ?), updated_at = ? WHERE id = ?`,
    [signedCents(cents), visits, nowIso(), customerId],
  );
  write.touch(['customers']);
}

/**
 * Zero visits are taken back, because the customer still came and kept part of the goods.
 */
export const adjustForPartialReturn = (write: LocalWrite, customerId: string, returnedCents: number): Promise<void> =>
  takeBackPurchase(write, customerId, returnedCents, 0);

/** What a sale did to the account. */
export interface VoidReversal {
  /** The debt that it left, or with `changeToCredit` the change that was kept as store credit. */
  newCredit?: number;
  changeToCredit?: boolean;
  debtCleared?: number;
  creditApplied?: number;
}

export async function voidCustomerTransaction(
  write: LocalWrite,
  customerId: string,
  storeId: string,
  saleTotalCents: number,
  reversal: VoidReversal = {},
): Promise<void> {
  await takeBackPurchase(write, customerId, saleTotalCents, 1);
  const newCredit = wholeCents(reversal.newCredit);
  // A positive amount raises what the customer owes. A debt of 4000 is undone by -4000, but 4000
  // of change kept as credit by +4000.
  const adjustments: [cents: number, notes: string][] = [
    reversal.changeToCredit ? [newCredit, 'Void: Revert change deposit'] : [-newCredit, 'Void: Revert debit increase'],
    [wholeCents(reversal.debtCleared), 'Void: Revert debt payment'],
    [-wholeCents(reversal.creditApplied), 'Void: Restore store credit'],
  ];
  for (const [cents, notes] of adjustments) {
    // An effect that comes to zero leaves no ledger row; a negated zero is caught too, since -0
    // equals 0.
    if (cents === 0) continue;
    await recordCreditTransaction(write, customerId, storeId, cents, 'adjustment', { notes, skipCustomerSync: true });
  }
}
