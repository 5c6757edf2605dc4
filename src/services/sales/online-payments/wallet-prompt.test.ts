/*
 * Runs the mobile-money prompt against a test server and compares what the screen says with the
 * charges and sales the server has stored. The usual path is openOn, which shows a prompt and
 * checks the wallet, then promptOn, which sends it, then customerAnswers, which moves the clock on
 * and asks until the waiting ends. Faults are set on the server before the request they should
 * hit. Several tests open a second prompt for the same sale, which then meets the attempt kept
 * from the first one.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { previewCash } from '@/lib/checkout/cash-tender';
import type { CheckoutSale } from '@/lib/checkout/checkout-sale';
import { newId } from '@/lib/ids';
import { momoStatusMessageTone } from '@/lib/payments/momo-status';
import { takeTender } from '@/services/sales/checkout';
import { withSignedInCashier } from '@/services/session/testing';
import { TINY } from '../../../../server/testing';
import { readCharges } from './kept-attempts';
import { WalletPrompt } from './wallet-prompt';

const server = withSignedInCashier();
/**
 * The end anchor keeps the faults off longer paths, so wallet checks and status requests still get
 * through.
 */
const PROMPT = /direct-receive$/;
const [COCOA] = TINY.products;
const sale = {
  storeId: TINY.storeId,
  amountCents: 9000,
  items: [{ product_id: COCOA.id, quantity: 2, unit_price_cents: 4500, subtotal_cents: 9000 }],
};

const CART: CheckoutSale = {
  register: { store_id: TINY.storeId, cashier_id: TINY.cashier.id, cashier_name: 'Kofi' },
  cartMark: null,
  items: [],
  chargeCents: 9000,
  currency: 'GHS',
  customer: null,
  fulfillmentMode: 'take_now',
  coupon: null,
  activeVisit: null,
  partnerPricing: null,
  salePartnerId: null,
  isFieldWorkspace: false,
  chequesAllowed: true,
};

/**
 * Each entry ends the polling of one shown prompt.
 */
const shown: (() => void)[] = [];
// Only Date is faked. Intervals and timeouts run in real time, so waitFor and the slow answers
// still work while a test moves the clock.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }));
afterEach(() => {
  // splice(0) empties the list as it hands it over, so the next test starts with none.
  for (const hide of shown.splice(0)) hide();
  vi.useRealTimers();
});

async function openOn(phone: string) {
  const host = { sale, onPaid: vi.fn(), onCancel: vi.fn() };
  const prompt = new WalletPrompt(host, phone);
  shown.push(prompt.show());
  await prompt.checkWallet();
  return { prompt, ...host, state: prompt.state.getState };
}

async function promptOn(phone = '024 412 3456') {
  const opened = await openOn(phone);
  // Two taps at once: the first call sets isBusy before it awaits anything, so the second returns
  // without sending.
  await Promise.all([opened.prompt.promptCustomer(), opened.prompt.promptCustomer()]);
  return opened;
}

async function customerAnswers(prompt: WalletPrompt): Promise<void> {
  vi.setSystemTime(Date.now() + 5000);
  // A check that is already running is shared, and it may have begun before the clock moved. So
  // one check may still say pending, and the question is repeated.
  await vi.waitFor(async () => {
    await prompt.check();
    expect(prompt.state.getState().stage).not.toBe('waiting');
  });
}

const charges = () => server().store.all('provider_payments');
const sales = () => server().store.all('sales');

it('charges once when the answer is lost, also from a screen that was opened anew', async () => {
  // The charge is made on the server, but the screen never hears of it.
  server().faults.next(PROMPT, { kind: 'answer-lost' });
  const first = await promptOn();
  expect(first.state()).toMatchObject({ stage: 'failed', isInterrupted: true });

  // The kept attempt has the same number, network and amount, so prepare hands back its old key
  // and the server finds the first charge again.
  const second = await promptOn();
  await customerAnswers(second.prompt);

  expect(charges()).toHaveLength(1);
  expect(sales()).toMatchObject([{ total_cents: 9000, buyer_payment_status: 'paid', store_funds_status: 'in_escrow' }]);
  expect(second.onPaid.mock.calls).toMatchObject([[{ saleId: sales()[0]?.id, storeFundsStatus: 'in_escrow' }]]);
});

it.each([
  ...[403, 408, 409, 425, 503].map((status) => ({ kind: 'status', status }) as const),
  { kind: 'not-json', status: 404 } as const,
])('keeps an interrupted attempt through %o', async (fault) => {
  server().faults.next(PROMPT, { kind: 'answer-lost' });
  const { prompt, state } = await promptOn();
  server().faults.next(PROMPT, fault);
  // The note read for this second send already has wasSent set, so the refusal counts as one after
  // an interruption and the key is kept. The checked wallet is still in the state, so no new check
  // is needed.
  await prompt.promptCustomer();
  expect(state()).toMatchObject({ isInterrupted: true, message: expect.not.stringContaining('JSON') });
  await prompt.promptCustomer();

  expect(state().stage).toBe('waiting');
  expect(charges()).toHaveLength(1);
});

it('charges once when the browser repeats the first prompt by itself, and some network answers the repeat', async () => {
  // Taken before the spy is set, or the replacement would call itself.
  const { fetch } = globalThis;
  const repeats = vi.spyOn(globalThis, 'fetch');
  repeats.mockImplementation((...request) => fetch(...request).catch(() => fetch(...request)));
  server().faults.next(PROMPT, { kind: 'answer-lost' });
  // Faults are used up in order: the first send loses its answer, the automatic repeat gets the
  // 404 page. The prompt sees only that page, and its note was read before wasSent was set, so the
  // page alone must keep the attempt open.
  server().faults.next(PROMPT, { kind: 'not-json', status: 404 });
  const { prompt, state } = await promptOn();
  repeats.mockRestore();
  expect(state()).toMatchObject({ isInterrupted: true, message: expect.not.stringContaining('JSON') });
  await prompt.promptCustomer();

  expect(state().stage).toBe('waiting');
  expect(charges()).toHaveLength(1);
});

it('is asked about before cash is taken for its cart, though the prompt is closed and the cart has changed', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const cart = { ...CART, cartMark: newId() };
  const prompt = new WalletPrompt({ sale: { ...sale, cart }, onPaid: vi.fn(), onCancel: vi.fn() }, '0244123456');
  const hide = prompt.show();
  await prompt.checkWallet();
  await prompt.promptCustomer();
  hide();
  // Only cartMark still ties this cart to the charge: the items are gone and the amount is 100
  // instead of 9000.
  const since = { ...cart, items: [], chargeCents: 100 };
  const cash = {
    method: 'cash',
    cash: previewCash({ ...since, isNamed: false, balanceCents: 0, olderDebts: [], formatMoney: String }, 100),
  } as const;
  const ask = vi.fn(async () => false);
  expect(await takeTender(since, cash, ask)).toEqual({ kind: 'stopped' });

  // By now the customer has paid. The same cash tender ends in the mobile-money sale of 9000, and
  // the cashier is not asked a second time.
  vi.setSystemTime(Date.now() + 5000);
  expect(await takeTender(since, cash, ask)).toMatchObject({
    sale: { id: sales()[0]?.id, payment_method: 'mobile_money', total_amount_cents: 9000 },
  });
  expect([ask.mock.calls.length, sales().length]).toEqual([1, 1]);
});

it('pays the cart that it was sent for, not the one for which its wallet was first checked', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const cart = { ...CART, cartMark: newId() };
  const open = (amountCents: number) => {
    const host = { sale: { ...sale, amountCents, cart: { ...cart, chargeCents: amountCents } } };
    const prompt = new WalletPrompt({ ...host, onPaid: vi.fn(), onCancel: vi.fn() }, '0244123456');
    shown.push(prompt.show());
    return prompt;
  };
  // This leaves an attempt for 4500 that was never sent. The next check has to drop it and keep a
  // new one, or the charge would be noted with the wrong cart total.
  await open(4500).checkWallet();
  const prompt = open(9000);
  await prompt.checkWallet();
  await prompt.promptCustomer();
  expect(await readCharges()).toMatchObject([{ amountCents: 9000, sale: { chargeCents: 9000 } }]);
});

it('begins a new attempt after the customer declined', async () => {
  const declined = await promptOn('0244129991');
  await customerAnswers(declined.prompt);
  expect(declined.state()).toMatchObject({ stage: 'failed', message: 'The customer did not approve the prompt' });
  await vi.waitFor(async () => expect((await promptOn()).state().stage).toBe('waiting'));
  // The declined charge stays as a row of its own; the new attempt has another key and so adds a
  // second row.
  expect(charges().map(({ status }) => status)).toEqual(['failed', 'pending']);
});

it('stops in review at a double payment', async () => {
  const { prompt, state, onPaid } = await promptOn('0244129993');
  await customerAnswers(prompt);
  expect(state().stage).toBe('review');
  expect(momoStatusMessageTone(state().message)).not.toBe('success');
  expect(onPaid).not.toHaveBeenCalled();
});

it.each([
  ['takes back a prompt that nobody answers', '0244129992', 'cancelled', 0],
  ['finds it paid when the customer was quicker', '0244123456', 'paid', 1],
])('leaving %s', async (_, phone, status, saleCount) => {
  // With status checks failing, polling cannot find the outcome first, so only the answer to the
  // cancellation decides.
  server().faults.always(/\/payments\/verify\//, { kind: 'status', status: 500 });
  const { prompt, onPaid, onCancel } = await promptOn(phone);
  vi.setSystemTime(Date.now() + 5000);
  await prompt.leave();
  expect(charges()).toMatchObject([{ status }]);
  // Exactly one of the two callbacks is heard: a paid charge gives 1, 1, 0 and a cancelled one 0,
  // 0, 1.
  expect([sales().length, onPaid.mock.calls.length, onCancel.mock.calls.length]).toEqual([
    saleCount,
    saleCount,
    1 - saleCount,
  ]);
});

it('wants a new check of the name after the network was changed', async () => {
  const prompt = new WalletPrompt({ sale, onPaid: vi.fn(), onCancel: vi.fn() }, '0244123456');
  await prompt.checkWallet();
  // The wallet in the state was checked for mtn, so it no longer matches what is entered and
  // promptCustomer returns to the form before sending.
  prompt.enter({ channel: 'vodafone' });
  await prompt.promptCustomer();
  expect(prompt.state.getState().stage).toBe('form');
  expect(charges()).toEqual([]);
});

it('lets go at once while the line holds a prompt up, and still notes what was charged', async () => {
  const { prompt, state, onCancel } = await openOn('024 412 3456');
  server().faults.next(PROMPT, { kind: 'slow', ms: 300 });
  const sending = prompt.promptCustomer();
  // The stage is still verified while the send is busy, so leave calls onCancel directly and does
  // not wait for the 300 ms.
  await prompt.leave();
  expect([state().stage, onCancel.mock.calls.length]).toEqual(['verified', 1]);
  // The late answer is still handled after the host was let go, and that is when the payment
  // reference gets noted.
  await sending;
  expect(await readCharges()).toMatchObject([{ wasSent: true, paymentRef: charges()[0]?.id }]);
});
