/*
 * Groups the payments held for an outlet into items, pays chosen items out as a batch, and follows
 * the batch until it is paid or has failed. `sendPayout` writes the batch, ties its payments to it
 * and asks the provider at once; `reconcilePayouts` later asks again about batches still under
 * way. Both go through `askProvider`, which moves the payments and the batch together and notes a
 * success or failure.
 */
import { canPayOutPosEscrowRow } from '../../src/lib/payouts/payout-rows';
import { groupBy } from '../../src/lib/values/group-by';
import { ESCROW, movePayments, noteEscrow, openPaymentsOf, sumOfPayments } from '../books/money/escrow';
import { maskedNumber, payoutGateOf, payoutProfileOf } from '../books/money/payout-profiles';
import type { Row } from '../data/rows';
import type { Store, Writer } from '../data/store';
import { asInput } from '../http/input';

export const BATCHES = 'escrow_batches';
/** The provider takes no longer list. */
export const MOST_IN_BATCH = 500;

/** What can be ticked: a sale with all that wallets paid for it, or one collection on an account. */
export interface HeldItem {
  type: 'goods' | 'collect';
  /**
   * The sale's id, or the payment's own id where it belongs to no sale.
   */
  id: string;
  payments: Row[];
  amountCents: number;
  /**
   * When the oldest payment was made. Times are compared as text, which keeps their order as long
   * as they are ISO strings of one form.
   */
  since: string;
  /**
   * One payment that can't be paid out holds back the whole item.
   */
  isPayable: boolean;
  /**
   * A single failed payment is enough.
   */
  hasFailed: boolean;
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : null);

/** All that is held for an outlet, the oldest first. */
export function heldItemsOf(store: Store, storeId: string): HeldItem[] {
  // Two payments for one sale and one collection on an account make two items: the first two share
  // a `sale_id`, the third falls back on its own id.
  const groups = groupBy(openPaymentsOf(store, storeId), ({ id, sale_id }) => String(sale_id ?? id));
  return [...groups]
    .map(([id, payments]) => {
      const [first] = payments;
      const sale = first?.sale_id ? store.get('sales', id) : undefined;
      return {
        type: sale ? ('goods' as const) : ('collect' as const),
        id,
        payments,
        amountCents: sumOfPayments(payments),
        since: payments.map(({ created_at }) => String(created_at)).sort()[0] ?? '',
        isPayable: payments.every(({ escrow_status, payout_status }) =>
          canPayOutPosEscrowRow({ id, escrowStatus: textOf(escrow_status), payoutStatus: textOf(payout_status) }),
        ),
        hasFailed: payments.some(({ escrow_status }) => escrow_status === 'release_failed'),
      };
    })
    .sort((a, b) => a.since.localeCompare(b.since));
}

const sumOf = (items: readonly HeldItem[]) => ({
  cents: items.reduce((sum, { amountCents }) => sum + amountCents, 0),
  count: items.length,
});

/**
 * Statuses not listed here pass through unchanged, as does `missing` for an outlet without a
 * profile.
 */
const NUMBER_STATUS: Record<string, string> = { verified: 'approved' };

/**
 * The sums overlap and must not be added up: `failed` is a part of `available`. With 5000 payable,
 * of which 2000 failed before, they are 5000 and 2000. `sending` counts an item's whole amount as
 * soon as one of its payments is queued.
 */
export function payoutSummaryOf(store: Store, storeId: string) {
  const held = heldItemsOf(store, storeId);
  const payable = held.filter(({ isPayable }) => isPayable);
  const status = String(payoutProfileOf(store, storeId)?.verification_status ?? 'missing');
  return {
    available: sumOf(payable),
    sending: sumOf(held.filter(({ payments }) => payments.some((row) => row.escrow_status === 'release_queued'))),
    failed: sumOf(payable.filter(({ hasFailed }) => hasFailed)),
    gate: payoutGateOf(store, storeId),
    payout_number: { status: NUMBER_STATUS[status] ?? status },
  };
}

export interface Payout {
  id: string;
  storeId: string;
  actorId: string;
  /**
   * `sendPayout` takes these as they come, so the choice by `isPayable` and the limit of
   * `MOST_IN_BATCH` belong to its caller.
   */
  items: readonly HeldItem[];
}

/** From here on nobody else can pay these out. */
export function sendPayout(write: Writer, store: Store, { id, storeId, actorId, items }: Payout): Row {
  const profile = payoutProfileOf(store, storeId);
  const payments = items.flatMap((item) => item.payments);
  // The account number is kept in the batch, and the provider is asked with that one, so a profile
  // changed later doesn't redirect a batch under way. An empty account name falls back to the
  // masked number.
  const batch = write.put(BATCHES, {
    id,
    store_id: storeId,
    status: 'queued',
    amount_cents: sumOfPayments(payments),
    items: items.map(({ type, id: itemId, amountCents }) => ({ type, id: itemId, amount_cents: amountCents })),
    account_number: profile?.account_number,
    destination: profile?.account_name || (profile ? maskedNumber(profile) : null),
    actor_id: actorId,
    created_at: store.now().toISOString(),
  });
  // Has to come before `askProvider`, which finds the payments by their `batch_id`.
  movePayments(write, store, payments, { escrow_status: 'release_queued', payout_status: 'queued', batch_id: id });
  noteBatch(write, store, batch, 'payout_batch_queued');
  return askProvider(write, store, batch);
}

/**
 * The status comes from the event's name and is copied into each item: `payout_batch_failed` gives
 * `failed`. Fields in `more` come last and win over the others.
 */
function noteBatch(write: Writer, store: Store, batch: Row, event_type: string, more: Row = {}): void {
  const { store_id, amount_cents, actor_id } = batch;
  const status = event_type.replace('payout_batch_', '');
  const items = (Array.isArray(batch.items) ? batch.items : []).map((item) => ({ ...asInput(item), status }));
  noteEscrow(write, store, { store_id, kind: 'batch', event_type, amount_cents, items, actor_id, ...more });
}

const SLOW_MS = 30_000;

/** The stand-in wallet of the outlet does what the last digits of its number say, like those of customers. */
function answerOf(store: Store, { account_number, created_at }: Row): 'paid' | 'failed' | 'unknown' | 'processing' {
  const ending = String(account_number).slice(-4);
  if (ending === '9991') return 'failed';
  if (ending === '9992') return 'unknown';
  // The age is counted from the batch's creation, so a slow batch turns to `paid` when asked 30
  // seconds later, with no timer. A number ending in 9992 stays `unknown` however often it is
  // asked.
  const isSlow = ending === '9994' && store.now().getTime() - Date.parse(String(created_at)) < SLOW_MS;
  return isSlow ? 'processing' : 'paid';
}

const REFUSED = 'The wallet did not accept the transfer.';

/** A batch that isn't settled yet, as the provider knows it now. */
function askProvider(write: Writer, store: Store, batch: Row): Row {
  const answer = answerOf(store, batch);
  // Nothing new, nothing written: asking again about a batch that is still processing leaves no
  // trace.
  if (answer === batch.status) return batch;
  const payments = store.having(ESCROW, 'batch_id', batch.id);
  const failure = answer === 'failed' && { provider_error: REFUSED };
  if (answer === 'paid') {
    movePayments(write, store, payments, { escrow_status: 'released', payout_status: 'paid' });
    for (const payment of payments) notePaidOut(write, store, payment, batch);
  } else if (answer === 'failed') {
    movePayments(write, store, payments, { escrow_status: 'release_failed', payout_status: 'failed' });
    noteBatch(write, store, batch, 'payout_batch_failed', { provider_error: REFUSED });
  } else {
    // Still under way, so the money stays queued, and just the payout status follows the provider.
    movePayments(write, store, payments, { escrow_status: 'release_queued', payout_status: answer });
  }
  return write.put(BATCHES, { id: String(batch.id), status: answer, ...failure });
}

/** One for each payment, and none for the batch: whoever adds them up has every payment once. */
function notePaidOut(write: Writer, store: Store, { id, sale_id, amount_cents }: Row, batch: Row): void {
  noteEscrow(write, store, {
    store_id: batch.store_id,
    kind: sale_id ? 'goods' : 'collect',
    event_type: sale_id ? 'payout_released' : 'collect_payout_paid',
    amount_cents,
    payment_ref: id,
    sale_id,
    actor_id: batch.actor_id,
  });
}

/**
 * `unknown` counts as under way and is asked about again. Settled batches are left out, which
 * keeps their payments from being noted as paid twice.
 */
const isUnderWay = ({ status }: Row) => !['paid', 'failed'].includes(String(status));

export function reconcilePayouts(store: Store, storeId: string, minAgeMs: number): void {
  // With a `minAgeMs` of 60000, batches created within the last minute are left alone; 0 takes
  // those created up to now.
  const sentBefore = store.now().getTime() - minAgeMs;
  const open = store
    .ofOutlet(BATCHES, storeId)
    .filter((batch) => isUnderWay(batch) && Date.parse(String(batch.created_at)) <= sentBefore);
  // Without open batches no change is begun. Otherwise all of them are settled within a single
  // one.
  if (open.length > 0) {
    store.change({}, (write) => {
      for (const batch of open) askProvider(write, store, batch);
    });
  }
}
