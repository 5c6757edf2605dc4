/*
 * Checks customer accounts from both ends: what the local database says, and what the test server
 * holds after a sync. Debts are set up by writing to the server as another till would, and a sync
 * must bring them here before a payment can find them. The tests then pay, settle or move a cheque
 * through the local services and hand the expected balance and open debts to expectAccount. That
 * helper syncs by itself, so steps that must happen while work is still unsent belong before it.
 * Amounts are in cents, and a negative balance is store credit.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { type ReadDb, withLocalDb } from '@/db';
import { newId } from '@/lib/ids';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { chequeClearPlanFingerprint } from '@/lib/receivables/cheque-clear-plan';
import { chequeBounceKey, DUPLICATE_CHEQUE_MESSAGE, parseChequeDetails } from '@/lib/receivables/cheque-details';
import { creditRowBalanceAmount } from '@/lib/receivables/credit-balance';
import { EARLIER_BALANCE_LINE_ID as EARLIER } from '@/lib/receivables/earlier-balance';
import { debtLineTitle } from '@/lib/sales/allocation/breakdown-text';
import { sumCents } from '@/lib/sales/cents';
import { COD_NO_CHEQUE_MESSAGE } from '@/lib/sales/cod';
import { customerService } from '@/services/customers';
import { writeLocally } from '@/services/local-write';
import { withSignedInCashier } from '@/services/session/testing';
import { readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { postCredit } from '../../../server/books/money/credit';
import { recordSale } from '../../../server/books/money/sales';
import { TINY } from '../../../server/testing';
import { touched } from '../../../test/touched';
import * as accounts from '.';
import { giveJob, readBalance, sync } from './testing';

const { storeId, customerId, cashier } = TINY;
const payer = { storeId, customerId, recordedBy: cashier.id };
const actor = { userId: cashier.id, displayName: 'Kofi' };
const server = withSignedInCashier();
const [A, B, C] = [newId(), newId(), newId()];

// Runs ahead of the beforeEach of the nested groups. What those add to the server comes after this
// download, so they need a sync of their own.
beforeEach(async () => {
  giveJob(server(), 'manager');
  await storeService.downloadAndBootstrapStore(storeId);
});

/**
 * The padding keeps the times in order as text: day 9 becomes 09 and sorts before 10.
 */
const day = (n: number) => `2026-03-${String(n).padStart(2, '0')}T10:00:00.000Z`;

/**
 * The caller's row is spread after the defaults, so an id given there replaces the new one. Tests
 * that look up a payment later, or change a cheque the server has already, depend on that.
 */
function postOnServer(row: Record<string, string | number | Record<string, string>>) {
  const { store } = server();
  store.change({}, (write) =>
    postCredit(write, store, { id: newId(), store_id: storeId, customer_id: customerId, ...row }),
  );
}

/** Another till's sale, which left `owed` on the account. */
function sold(id: string, on: number, total: number, method = 'on_account', owed = total) {
  const { store } = server();
  // Whatever isn't owed counts as received at the till: a total of 5000 with 1000 owed records
  // 4000. A cash sale is marked completed even when part of it is still owed.
  const header = {
    id,
    store_id: storeId,
    customer_id: customerId,
    total_cents: total,
    payment_method: method,
    payment_status: method === 'cash' ? 'completed' : 'pending',
    metadata: { amountReceivedCents: total - owed },
    created_at: day(on),
  };
  const lines = [{ id: newId(), product_id: TINY.products[0].id, quantity: 1 }];
  store.change({}, (write) => recordSale(write, store, { header, lines, movements: [], idempotencyKey: null }));
  // The sale alone doesn't carry the debt. This debit, tied to it by transaction_id and given the
  // same time, puts the owed part in the ledger.
  postOnServer({ transaction_id: id, type: 'debit', amount_cents: owed, created_at: day(on) });
}

const debts = async () =>
  (await accounts.listUnpaidCustomerOrders(storeId, customerId)).map((line) => [line.saleId, line.remainingCents]);
const sharesOf = async (id: string) =>
  (await accounts.listCreditTransactionAllocations(id)).map((share) => [share.saleId, share.amountCents, share.status]);
const statusOf = async (id: string) => (await readRow('sales', `id = '${id}'`))?.buyer_payment_status;
const pay = (amountCents: number) =>
  accounts.recordCustomerPaymentWithAllocations({ ...payer, amountCents, type: 'payment' });
const chequeDetails = (number: string) => ({ cheque_number: number, bank_code: 'gcb', status: 'pending' });
/**
 * The default number serves one cheque per test, because a second one with the same bank and
 * number is refused as a duplicate.
 */
const takeCheque = (amountCents: number, number = '000451') =>
  accounts.recordCustomerPaymentWithAllocations({
    ...payer,
    amountCents,
    type: 'cheque',
    chequeDetails: chequeDetails(number),
  });

/** Here at once, and after a sync here and on the server, with nothing left to send. */
async function expectAccount(balance: number, open: (string | number)[][]) {
  for (const isSynced of [false, true]) {
    if (isSynced) await sync();
    const ledger = (await accounts.getCreditHistory(customerId, null)).filter((row) => !row.deleted_at);
    // The stored balance and the sum of the ledger rows are each held against the same figure, so
    // a balance that moves without its row, or a row without its balance, fails here.
    expect([await readBalance(), sumCents(ledger, creditRowBalanceAmount)]).toEqual([balance, balance]);
    expect(await debts()).toEqual(open);
  }
  // This waits until after the loop, since the first pass may rightly leave work in the queue.
  // Selecting last_error makes a failure show why an entry was not sent.
  expect(await readRows("SELECT entity_type, last_error FROM sync_queue WHERE sync_status <> 'synced'")).toEqual([]);
  expect(server().store.get('customers', customerId)?.credit_balance_cents).toBe(balance);
}

describe('a payment', () => {
  it('pays the oldest debts first, and what is left becomes store credit', async () => {
    postOnServer({ type: 'adjustment', amount_cents: 1500, notes: 'Opening balance', created_at: day(1) });
    // C is posted before A and B but dated after them, so the expected order proves that debts go
    // by date and not by arrival.
    sold(C, 9, 3000, 'cod');
    sold(A, 2, 2000);
    sold(B, 5, 5000, 'cash', 1000);
    await sync();
    await expectAccount(7500, [
      [EARLIER, 1500],
      [A, 2000],
      [B, 1000],
      [C, 3000],
    ]);

    // 4000 covers the earlier balance of 1500 and A's 2000, which leaves 500 for B. B still owes
    // the other 500.
    const first = await pay(4000);
    // Both sides are sorted the same way, so the order in which shares are listed doesn't matter.
    expect((await sharesOf(first.id)).sort()).toEqual(
      [
        [EARLIER, 1500, 'applied'],
        [A, 2000, 'applied'],
        [B, 500, 'applied'],
      ].sort(),
    );
    expect(await statusOf(A)).toBe('paid');
    await expectAccount(3500, [
      [B, 500],
      [C, 3000],
    ]);

    // B takes its last 500 and C the other 1000, so C goes from 3000 to 2000.
    await pay(1500);
    await expectAccount(2000, [[C, 2000]]);
    // C needs only 2000 of these 3000. The remaining 1000 has no debt to pay and takes the balance
    // below zero.
    await pay(3000);
    await expectAccount(-1000, []);
    expect([A, B, C].map((id) => server().store.get('sales', id)?.buyer_payment_status)).toEqual([
      'paid',
      'paid',
      'paid',
    ]);

    // Two payments gave B 500 each. The 4000 received when B was sold is no allocation and stays
    // out of the sum.
    expect(await accounts.sumAppliedAllocationsForSale(B)).toBe(1000);
    // amountCents is the part that went to A, while signedAmountCents is the whole payment with
    // its ledger sign.
    expect(await accounts.listSalePaymentApplications(A)).toMatchObject([
      { creditTransactionId: first.id, amountCents: 2000, signedAmountCents: -4000, recordedByLabel: 'Kofi Boateng' },
    ]);
  });

  it('by mobile money leaves the sale its number', async () => {
    sold(A, 2, 2000);
    // The reference is a fresh id that differs from A, so a title built from it would not match
    // the one expected below.
    server().store.change({}, (write) => write.put('sales', { id: A, payment_ref: newId() }));
    await sync();
    const { lines } = await accounts.listCustomerDebtLines(storeId, customerId);
    expect(lines.map(debtLineTitle)).toEqual([`Sale #${formatShortOrderReference(A)} (2 Mar)`]);
  });

  it('is refused for a customer of another outlet, and without an amount', async () => {
    const elsewhere = { ...payer, storeId: newId(), amountCents: 100, type: 'payment' } as const;
    await expect(accounts.recordCustomerPaymentWithAllocations(elsewhere)).rejects.toThrow('Customer not found');
    // 0.4 of a cent contains no whole cent, so it must be refused and not saved as a payment of
    // nothing.
    await expect(pay(0.4)).rejects.toThrow('Enter a valid amount');
  });

  it('that was never split covers the oldest sales, as far as the due says', async () => {
    sold(A, 2, 500);
    sold(B, 3, 400);
    const [older, later] = [newId(), newId()];
    postOnServer({ id: older, type: 'payment', amount_cents: -200, created_at: day(4) });
    postOnServer({ id: later, type: 'payment', amount_cents: -500, created_at: day(5) });
    postOnServer({ type: 'adjustment', amount_cents: 100, created_at: day(6) });
    await sync();
    // The sales come to 900 and the balance to 300, so 600 counts as covered: A's 500 and 100 of
    // B. The payments total 700, but the later adjustment of 100 takes that much of the cover
    // away.
    await expectAccount(300, [[B, 300]]);
    expect([...(await accounts.legacyVirtualCoverCentsBySale(storeId, customerId))]).toEqual([
      [A, 500],
      [B, 100],
    ]);
    // The older payment took 200 of A, so the later one gets A's last 300 and then 100 of B. That
    // is 400 of its 500, because the cover ends at 600.
    expect(await accounts.inferLegacyDisplayAllocationsForCredit(storeId, customerId, later)).toEqual([
      { saleId: A, amountCents: 300 },
      { saleId: B, amountCents: 100 },
    ]);
  });

  it('of a new customer whom the outlet knew already goes to that customer, who keeps their name', async () => {
    const { store } = server();
    const { id } = await customerService.createCustomer({ store_id: storeId, name: 'Twin', phone: '0245550109' });
    await accounts.recordCustomerPaymentWithAllocations({ storeId, customerId: id, amountCents: 700, type: 'payment' });
    // The same phone number as the new customer's, written in its international form. The match
    // has to see through the two spellings.
    const known = { id: newId(), store_id: storeId, name: 'Known', phone: '+233245550109' };
    store.change({}, (write) => write.put('customers', known));
    await sync();
    const merged = { name: 'Known', credit_balance_cents: -700 };
    // Both copies are looked up by the known customer's id, so the payment must have moved there
    // from the id it was recorded under.
    expect([store.get('customers', known.id), await customerService.getCustomerById(known.id)]).toMatchObject([
      merged,
      merged,
    ]);
  });

  it("gives way to another till's edit of the customer, but an edit made here is still reviewed", async () => {
    const { store } = server();
    const rename = (name: string) => store.change({}, (write) => write.put('customers', { id: customerId, name }));
    const version = store.get('customers', customerId)?.version;
    await pay(100);
    await expectAccount(-100, []);
    // The payment changes the balance but must leave the customer's version alone, or it would
    // clash with edits made at other tills.
    expect(store.get('customers', customerId)?.version).toBe(version);

    rename('Renamed elsewhere');
    await pay(500);
    await expectAccount(-600, []);
    expect(store.get('customers', customerId)?.name).toBe('Renamed elsewhere');
    expect((await customerService.getCustomerById(customerId))?.name).toBe('Renamed elsewhere');

    rename('Renamed again');
    // This edit is made before the second rename has been pulled, so it rests on an outdated
    // customer. Unlike the payment, it must be parked with its payload kept.
    await customerService.updateCustomer(customerId, touched({ town: 'Tema' }));
    await pay(500);
    await sync();
    const parked = await readRow('sync_queue', "retry_policy_reason = 'needs_review'");
    expect(parked?.payload).toContain('Tema');
  });
});

describe('a settlement', () => {
  // 9000 of credit less debts of 1000, 2000 and 3000 leaves a balance of -3000, while all three
  // sales stay open until credit is assigned to them.
  beforeEach(async () => {
    postOnServer({ type: 'payment', amount_cents: -9000, notes: 'added_to_credit', created_at: day(1) });
    sold(A, 2, 1000);
    sold(B, 3, 5000, 'cash', 2000);
    sold(C, 4, 3000);
    await sync();
  });
  const creditLines = [
    { saleId: A, amountCents: 1000 },
    { saleId: B, amountCents: 500 },
    { saleId: C, amountCents: 700 },
  ];

  it('spends store credit without moving the balance, and records its money once', async () => {
    const money = { amountCents: 1500, type: 'payment', lines: [{ saleId: B, amountCents: 1500 }] } as const;
    const save = (idempotencyKey: string) =>
      accounts.recordCustomerSettlement({ ...payer, idempotencyKey, creditLines, money });
    // Two saves with one key run at the same time, as after a double tap, and must end in the same
    // money row.
    const [first, second] = await Promise.all([save('pay-12'), save('pay-12')]);
    expect(second.moneyTx?.id).toBe(first.moneyTx?.id);
    expect([await statusOf(A), await statusOf(B), await statusOf(C)]).toEqual(['paid', 'paid', 'partially_paid']);
    // Only the 1500 of money moves the balance, from -3000 to -4500. B is paid by 500 of credit
    // and 1500 of money, and C keeps 3000 - 700 = 2300.
    await expectAccount(-4500, [[C, 2300]]);
    expect(await accounts.listUseCreditHistoryGroups(customerId)).toMatchObject([{ amountCents: 2200, saleCount: 3 }]);

    // This key is the beginning of the earlier one, yet it must count as a different payment. Its
    // 300 has no lines and goes to C, the only debt left.
    await accounts.recordCustomerSettlement({
      ...payer,
      idempotencyKey: 'pay-1',
      money: { amountCents: 300, type: 'payment' },
    });
    await expectAccount(-4800, [[C, 2000]]);
  });

  it('leaves no credit spent when its cheque is refused', async () => {
    await takeCheque(100, 'ab12');
    // The number differs from the saved one by a space and by case, and the amount differs too,
    // but it is still the same cheque.
    const money = { amountCents: 900, type: 'cheque', chequeDetails: chequeDetails(' AB12') } as const;
    const saving = accounts.recordCustomerSettlement({ ...payer, idempotencyKey: 'k', creditLines, money });
    await expect(saving).rejects.toThrow(DUPLICATE_CHEQUE_MESSAGE);
    // The credit lines were part of the refused settlement, so none of their 2200 may remain
    // applied.
    await expectAccount(-3000, [
      [A, 1000],
      [B, 2000],
      [C, 3000],
    ]);
  });
});

describe('a cheque', () => {
  // Oldest first, with C a delivery that a cheque may not pay. A cheque of 800 therefore passes
  // over C and gives 600 to A and 200 to B.
  const open = [
    [C, 700],
    [A, 600],
    [B, 300],
  ];
  beforeEach(async () => {
    sold(C, 1, 700, 'cod');
    sold(A, 2, 600);
    sold(B, 3, 300);
    await sync();
  });
  const move = (id: string, action: accounts.ChequeAction, guard = {}) =>
    accounts.updateChequeStatus(id, action, actor, { storeId, customerId, ...guard });
  // Stands for the plan a person is shown before clearing. The fingerprint goes back with the
  // clearance, which is refused if the plan has changed by then.
  const preview = async (paymentCents: number) =>
    chequeClearPlanFingerprint(
      await accounts.computeChequeClearAllocation({
        storeId,
        customerId,
        paymentCents,
        dueCents: Number(await readBalance()),
      }),
    );

  it('pays nothing until it clears, after a bounce too, and never a delivery', async () => {
    const { id } = await takeCheque(800);
    await expect(move(id, 'cleared')).rejects.toThrow('Cheques must be marked deposited before clearing.');
    await move(id, 'deposited');
    const bounced = await move(id, 'bounced');
    await expectAccount(1600, open);

    await expect(move(id, 'represent', { bounceKey: 'older' })).rejects.toThrow('check the latest bounce');
    await move(id, 'represent', { bounceKey: chequeBounceKey(parseChequeDetails(bounced.cheque_details)) });
    await expectAccount(1600, open);
    const fingerprint = await preview(800);
    await expect(move(id, 'cleared', { fingerprint, attemptId: null })).rejects.toThrow('presented again');
    // The cash may pay a delivery: 700 goes to C and 100 to A. The plan behind the old
    // fingerprint, 600 for A and 200 for B, no longer holds.
    await pay(800);
    await expect(move(id, 'cleared', { fingerprint })).rejects.toMatchObject({ dueCents: 800 });

    await move(id, 'cleared', { fingerprint: await preview(800) });
    // Clearing a second time must change nothing, or the balance would fall to -800.
    await move(id, 'cleared');
    await expectAccount(0, []);
    expect((await sharesOf(id)).sort()).toEqual(
      [
        [A, 500, 'applied'],
        [B, 300, 'applied'],
      ].sort(),
    );
  });

  it('pays what was owed from before any sale too, and no part of it becomes credit at the server', async () => {
    postOnServer({ type: 'adjustment', amount_cents: 500, notes: 'Opening balance', created_at: day(1) });
    await sync();
    // 1400 is exactly the earlier 500, A's 600 and B's 300. If the earlier balance were left out,
    // 500 would be left over as credit.
    const { id } = await takeCheque(1400);
    await move(id, 'deposited');
    await move(id, 'cleared');
    await expectAccount(700, [[C, 700]]);
    expect(await sharesOf(id)).toContainEqual([EARLIER, 500, 'applied']);
  });

  it('skips an older delivery when it is taken and cleared offline, and cannot be aimed at one', async () => {
    const aimed = {
      ...payer,
      amountCents: 700,
      type: 'cheque',
      allocationLines: [{ saleId: C, amountCents: 700 }],
    } as const;
    await expect(accounts.recordCustomerPaymentWithAllocations(aimed)).rejects.toThrow(COD_NO_CHEQUE_MESSAGE);
    // No sync happens between taking the cheque and clearing it, so the local plan alone has to
    // pass over C.
    const { id } = await takeCheque(800);
    await move(id, 'deposited');
    await move(id, 'cleared');
    await expectAccount(800, [
      [C, 700],
      [B, 100],
    ]);
  });

  it('whose clearance the server refuses is owed again everywhere, and can still clear later', async () => {
    const { id } = await takeCheque(800);
    const deposited = await move(id, 'deposited');
    await sync();
    await move(id, 'cleared');
    const { store } = server();
    const details = { ...JSON.parse(deposited.cheque_details ?? ''), status: 'bounced' };
    // The server's copy turns to bounced while the local clearance is still unsent, so the next
    // sync brings the two into conflict.
    store.change({}, (write) => postCredit(write, store, { id, cheque_details: details }));
    await sync();
    await expectAccount(1600, open);
    expect(store.get('sales', A)?.buyer_payment_status).toBe('unpaid');

    // The key comes from the bounce recorded on the server, which the sync must have brought here
    // for this step to be accepted.
    await move(id, 'represent', { bounceKey: chequeBounceKey(details) });
    await move(id, 'cleared');
    await expectAccount(800, [
      [C, 700],
      [B, 100],
    ]);
    expect(store.get('sales', A)?.buyer_payment_status).toBe('paid');
  });

  it('that the server still has as deposited sends none of its shares', async () => {
    const { id } = await takeCheque(800);
    await move(id, 'deposited');
    await sync();
    await move(id, 'cleared');
    const { store, refusals } = server();
    // The prepared refusal carries the server's own row, still deposited, so the local cheque has
    // to fall back to that status.
    refusals.next('credit_transactions', {
      code: 'CHEQUE_ATTEMPT_CONFLICT',
      row: store.get('credit_transactions', id),
    });
    await sync();
    await expectAccount(1600, open);
    // Shares that arrived without their cleared cheque would mark sales as paid with money the
    // server doesn't count.
    expect(store.ofOutlet('payment_allocations', storeId)).toEqual([]);
  });

  it('is corrected, cancelled and removed, which frees its number', async () => {
    giveJob(server(), 'owner');
    const [{ id }, other] = [await takeCheque(5000), await takeCheque(100, '000452')];
    const dates = { chequeDate: '2026-03-01', dueDate: '2026-03-09' };
    // Each call also sets the amount to 6000, so a correction covers more than the number.
    // Repeating it with the same values is refused as no change.
    const renumber = (cheque: string, chequeNumber: string, role = 'owner') =>
      accounts.updateChequeDetails(cheque, touched({ chequeNumber, amountCents: 6000, ...dates }), { ...actor, role });
    await expect(renumber(id, '000452')).rejects.toThrow(DUPLICATE_CHEQUE_MESSAGE);
    await expect(renumber(id, '000453', 'cashier')).rejects.toThrow('Only a manager, owner, or admin');
    await renumber(id, '000453');
    await expect(renumber(id, '000453')).rejects.toThrow('Nothing on this cheque was changed.');
    await expectAccount(1600, open);
    expect(server().store.get('credit_transactions', id)).toMatchObject({
      amount_cents: -6000,
      cheque_details: { cheque_number: '000453' },
    });

    await expect(accounts.deleteCancelledCheque(id, actor)).rejects.toThrow('Only a cancelled cheque can be deleted.');
    await accounts.cancelReceivedCheque(id, { ...actor, reason: 'Wrong payee' });
    await accounts.deleteCancelledCheque(id, actor);
    // The number can be taken again only because the cheque that held it was cancelled and then
    // deleted.
    await renumber(other.id, '000453');
    await move(other.id, 'deposited');
    await expect(accounts.cancelReceivedCheque(other.id, { ...actor, reason: 'Late' })).rejects.toThrow(
      'mark it bounced',
    );
    await expectAccount(1600, open);
    expect(server().store.get('credit_transactions', id)?.deleted_at).toBeTruthy();
  });
});

it('undoes what a voided sale did to the account', async () => {
  await writeLocally({ reason: 'sale', tables: [] }, async (write) => {
    // The purchase and the void share one local write, so the void works on totals that the
    // purchase has just changed.
    await accounts.recordPurchase(write, customerId, 300);
    await accounts.voidCustomerTransaction(write, customerId, storeId, 500, {
      newCredit: 200,
      debtCleared: 50,
      creditApplied: 30,
    });
  });
  expect(await customerService.getCustomerById(customerId)).toMatchObject({
    total_purchases_cents: 0,
    total_visits: 0,
  });
  // The 200 put on the account comes off, the 50 of cleared debt is owed again and the 30 of spent
  // credit is given back: -200 + 50 - 30 = -180.
  await expectAccount(-180, []);
});

it("reads a customer's debt lines, and looks for a cheque, without scanning a table", async () => {
  sold(A, 2, 2000);
  sold(C, 3, 3000, 'cod');
  postOnServer({ type: 'adjustment', amount_cents: 1500 });
  await sync();
  const steps: string[] = [];
  await withLocalDb(async (real) => {
    // Asks SQLite for the plan of each query with the same parameters, then runs the query itself,
    // so the services get real rows and carry on to their later reads.
    const explain: ReadDb['getAllAsync'] = async (sql, params) => {
      const plan = await real.getAllAsync<{ detail: string }>(`EXPLAIN QUERY PLAN ${sql}`, params);
      steps.push(...plan.map(({ detail }) => detail));
      return real.getAllAsync(sql, params);
    };
    const db: ReadDb = {
      isInTransactionAsync: () => real.isInTransactionAsync(),
      getAllAsync: explain,
      // Single-row reads go through the same wrapper. Otherwise their plans would escape the
      // check.
      getFirstAsync: async <Row>(...query: Parameters<ReadDb['getFirstAsync']>) =>
        (await explain<Row>(...query))[0] ?? null,
    };
    await accounts.listCustomerDebtLines(storeId, customerId, { db });
    await accounts.customersNeedingDueCover(db, [customerId]);
    await accounts.findLocalChequeByIdentity(db, { storeId, bankCode: 'gcb', chequeNumber: '1', amountCents: 1 });
  });
  // Scans of wanted, json_each and constant rows are let through. Other scans fail, as do
  // automatic indexes, which SQLite builds by reading a whole table, and index searches that lead
  // with store_id.
  expect(steps.filter((step) => /^SCAN (?!wanted|json_each|CONSTANT)|AUTOMATIC|\(store_id=/.test(step))).toEqual([]);
});
