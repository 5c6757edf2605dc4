/*
 * Plays through what becomes of mobile money charges whose answer was lost or whose screen was
 * closed, against a test server and a till with a local database. The helpers begin a charge
 * through WalletPrompt and abandon it; the tests then move the clock and let a new prompt,
 * mayTakeMoney or followUpCharges find it again. They compare the questions and notices shown with
 * the charges on the server and the notes left on the device.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { newId } from '@/lib/ids';
import { recordCustomerSettlement } from '@/services/receivables';
import { sync } from '@/services/receivables/testing';
import { cocoaFor, readBalance, readSale, sell, withOpenTill } from '@/services/sales/testing';
import { answerNotice, useNoticeStore } from '@/stores/notices';
import { TINY } from '../../../../server/testing';
import { readCharges } from './kept-attempts';
import { type Ask, followUpCharges, mayTakeMoney } from './under-way';
import { WalletPrompt } from './wallet-prompt';

const { storeId, customerId, cashier } = TINY;
const server = withOpenTill();
const PROMPT = /direct-receive$/;
const account = { storeId, customerId };

// Only Date is faked. Timers and promises run as usual, so awaited work still finishes while the
// tests decide how old a charge is.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-03T10:00:00Z') }));
afterEach(() => void vi.useRealTimers());

/**
 * Moves the clock without running anything: a change shows only once something asks the server
 * again.
 */
const pass = (minutes: number) => vi.setSystemTime(Date.now() + minutes * 60_000);
const charges = () =>
  server()
    .store.all('provider_payments')
    .map((row) => [row.amount_cents, row.phone, row.status]);
const says = (answer: boolean) => vi.fn<Ask>(async () => answer);
const titles = (ask: ReturnType<typeof says>) => ask.mock.calls.map(([{ title }]) => title);

/**
 * The prompt goes out only if checking the wallet led to 'verified'. When an earlier charge turns
 * up instead, the function stops there, and the test can read the message from the state.
 */
async function promptFor(amountCents: number, phone: string, more: { saleId?: string; ask?: Ask } = {}) {
  const { ask = says(true), ...sale } = more;
  const host = { sale: { ...account, amountCents, ...sale }, ask, onPaid: vi.fn(), onCancel: vi.fn() };
  const prompt = new WalletPrompt(host, phone);
  const hide = prompt.show();
  await prompt.checkWallet();
  if (prompt.state.getState().stage === 'verified') await prompt.promptCustomer();
  return { prompt, state: prompt.state.getState, hide, ...host };
}

/** The answer gets lost, and whoever stood at the till gives up. */
async function loseAnswer(amountCents: number, phone: string, more = {}) {
  // The server has the charge, but the device never learns its reference. Its note holds only the
  // idempotency key, by which the charge has to be found later.
  server().faults.next(PROMPT, { kind: 'answer-lost' });
  (await promptFor(amountCents, phone, more)).hide();
}

it('takes each payment onto an account once: late, the same again, from another number, and in cash', async () => {
  await sell(cocoaFor(50_000, 'on_account'));
  await sync();
  await loseAnswer(15_000, '0244123456');
  pass(1);

  // This check finds the first payment, which was paid in the meantime, and settles it. No second
  // prompt has gone out yet, so the wallet is checked again before one does.
  const again = await promptFor(15_000, '0244123456');
  expect(again.state().message).toBe(
    'GH₵150.00 by mobile money (03 Mar 2026) has arrived. Check the wallet again to take another payment.',
  );
  await again.prompt.checkWallet();
  await again.prompt.promptCustomer();
  pass(1);
  await again.prompt.check();
  expect(again.onPaid).toHaveBeenCalledOnce();
  again.hide();

  // Nobody answers this one: another number is asked once it has been called off.
  await loseAnswer(15_000, '0244129992');
  const other = await promptFor(15_000, '0244555666');
  pass(1);
  await other.prompt.check();
  expect(other.onPaid).toHaveBeenCalledOnce();
  other.hide();
  // Three of the four prompts were paid, so 45,000 of the 50,000 owed is settled. The remaining
  // 5,000 is what the next prompt asks for and the cash then covers.
  expect(charges()).toEqual([
    [15_000, '244123456', 'paid'],
    [15_000, '244123456', 'paid'],
    [15_000, '244129992', 'cancelled'],
    [15_000, '244555666', 'paid'],
  ]);

  await loseAnswer(5000, '0244129992');
  const ask = says(true);
  // The charge is for the same account, so confirming the question also calls it off. That is why
  // it ends as cancelled, and the cash brings the balance to 0.
  expect(await mayTakeMoney(account, ask)).toBe(true);
  expect(titles(ask)).toEqual(['Mobile money may still be paid']);
  const money = { amountCents: 5000, type: 'payment' } as const;
  await recordCustomerSettlement({ ...account, recordedBy: cashier.id, money, idempotencyKey: newId() });
  await sync();
  expect([await readBalance(), await readCharges()]).toEqual([0, []]);
  expect(charges().at(-1)).toEqual([5000, '244129992', 'cancelled']);
});

it.each([true, false])(
  'names a prompt for the same sale before cash is taken, and finds it paid (online: %s)',
  async (online) => {
    const saleId = await sell(cocoaFor(9000, 'cod'));
    await sync();
    await loseAnswer(9000, '0244123456', { saleId });
    // With the server out of reach the charge's state is unknown; with it in reach, no time has
    // passed and the prompt is still open. Both must lead to the same question.
    if (!online) server().faults.always(/payments/, { kind: 'status', status: 503 });
    const ask = says(false);
    expect(await mayTakeMoney({ ...account, saleId }, ask)).toBe(false);
    expect(titles(ask)).toEqual(['Mobile money may still be paid']);

    server().faults.clear();
    pass(1);
    // By now the customer has paid. The charge is settled before the question is put, so even a
    // refusal leaves it closed, and the last call below returns true without asking anything.
    expect(await mayTakeMoney({ ...account, saleId }, ask)).toBe(false);
    expect(titles(ask)[1]).toBe('Payment received');
    await sync();
    expect(await readSale(saleId)).toMatchObject({ buyer_payment_status: 'paid' });
    expect(await mayTakeMoney({ ...account, saleId }, ask)).toBe(true);
  },
);

it('tells whoever is at the till of a payment that nobody waited for', async () => {
  await loseAnswer(15_000, '0244123456');
  // A charge younger than five minutes may still have a screen that asks for itself, so this first
  // round has to leave it alone.
  await followUpCharges(storeId);
  expect(useNoticeStore.getState().notices).toEqual([]);
  pass(10);
  await followUpCharges(storeId);
  // The round before removed the note, so this one finds nothing to tell and the notice stays
  // single.
  await followUpCharges(storeId);
  const { notices } = useNoticeStore.getState();
  for (const notice of notices) answerNotice(notice);
  expect(notices).toMatchObject([{ message: 'GH₵150.00 by mobile money (03 Mar 2026) has arrived.' }]);
});

it('tells once of a payment that the server has forgotten, and asks no more', async () => {
  // The answer arrived this time, so the note has a reference and the server is asked through
  // verify, which the fault below makes fail.
  (await promptFor(15_000, '0244129992')).hide();
  const body = { error: 'There is no such payment.', code: 'not_found' };
  server().faults.always(/payments\/verify/, { kind: 'status', status: 404, body });
  const ask = says(true);
  expect(await mayTakeMoney(account, ask)).toBe(true);
  expect(titles(ask)).toEqual(['Payment unknown']);
  expect(await readCharges()).toEqual([]);

  server().faults.clear();
  (await promptFor(15_000, '0244129992')).hide();
  server().faults.always(/payments\/verify/, { kind: 'status', status: 404, body });
  // The same loss, now met by the wallet's own screen: the first check reports it and stays on the
  // form. The note is gone after that, so the next check goes through to 'verified'.
  const { prompt, state } = await promptFor(15_000, '0244123456');
  expect(state()).toMatchObject({ stage: 'form', message: expect.stringContaining('no record of this payment') });
  await prompt.checkWallet();
  expect(state().stage).toBe('verified');
});
