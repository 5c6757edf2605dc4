/*
 * Shows money held for an outlet and sends it out in batches. Payouts pass payoutGateOf, which may
 * block the outlet, and chosenItems, which checks each requested item against what is held now. A
 * client previews first, then sends the profile and amount it was shown, and the batch goes out
 * only if both still hold. Histories and summaries need just the right to view payments.
 */
import { randomUUID } from 'node:crypto';
import { type AtOutlet, atNamedOutlet, outletsOpenTo } from '../../auth/access';
import { ESCROW, ESCROW_EVENTS, nameOfPerson } from '../../books/money/escrow';
import { maskedNumber, payoutGateOf, payoutProfileOf, profileIdOf } from '../../books/money/payout-profiles';
import type { Row } from '../../data/rows';
import { badRequest, conflict, forbidden } from '../../http/errors';
import { type Input, inputList, optionalNumber, optionalTime, requiredCents, requiredText } from '../../http/input';
import { queryInput } from '../../http/query';
import type { Call, Router } from '../../http/router';
import {
  BATCHES,
  type HeldItem,
  heldItemsOf,
  MOST_IN_BATCH,
  payoutSummaryOf,
  reconcilePayouts,
  sendPayout,
} from '../../payments/payouts';
import type { Services } from '../../services';

const SEES = 'payments:view_history';
const PAYS_OUT = 'payments:payout';
/** Of a longer history the newest; the answer says so. */
const MOST_EVENTS = 2000;

/**
 * Texts for the codes that payoutGateOf gives. A code without an entry gets a general text, and
 * the code itself is sent along either way.
 */
const WHY_NOT: Record<string, string> = {
  payout_profile: 'This outlet has no approved payout number.',
  payout_hold: 'Payouts are paused for this outlet.',
  merchant_kyc_required: 'The business is not verified yet.',
};

/**
 * Compares created_at as text, so it relies on timestamps of one format.
 */
const newestFirst = (a: Row, b: Row) => String(b.created_at).localeCompare(String(a.created_at));

/** Money that wallets paid and that waits to be paid out. */
export function escrowCalls(routes: Router, services: Services): void {
  const { store } = services;

  // Checks the right before the gate, so a member who may not pay out does not learn why payouts
  // are blocked.
  function payingOut(call: Call): AtOutlet {
    const at = atNamedOutlet(services, call, PAYS_OUT);
    const { code } = payoutGateOf(store, at.outlet.id);
    if (code) throw conflict(WHY_NOT[code] ?? 'Payouts are not possible now.', { code });
    return at;
  }

  // Turns what was asked into held items, or refuses the whole request: one bad item stops all of
  // them. Amounts come from the held items, not from the request.
  function chosenItems(held: readonly HeldItem[], asked: readonly Input[]): HeldItem[] {
    // Type and id together name an item, and the set drops repeats: three entries with one named
    // twice count as two.
    const keys = new Set(asked.map(({ type, id }) => `${type}:${id}`));
    if (keys.size === 0) throw badRequest('Choose the payments to pay out.');
    if (keys.size > MOST_IN_BATCH)
      throw badRequest(`Choose at most ${MOST_IN_BATCH} payments at once, or pay out all of them.`);
    const chosen = held.filter(({ type, id }) => keys.has(`${type}:${id}`));
    // Comes before the general check so that an item already queued gets its own code.
    if (chosen.some(({ payments }) => payments.some((row) => row.escrow_status === 'release_queued')))
      throw conflict('Some of these are already in a payout.', { code: 'payout_item_reserved' });
    // Fewer found than asked means some are not held: 3 keys with 2 matches is refused.
    if (chosen.length < keys.size || chosen.some(({ isPayable }) => !isPayable))
      throw conflict('Some of these can no longer be paid out.', { code: 'payout_item_not_held' });
    return chosen;
  }

  const totalOf = (items: readonly HeldItem[]) => items.reduce((sum, { amountCents }) => sum + amountCents, 0);

  routes.get('/payments/escrow/payout-summary', (call) => {
    const { outlet } = atNamedOutlet(services, call, SEES);
    return { summary: payoutSummaryOf(store, outlet.id) };
  });

  routes.post('/payments/escrow/payout-batches/preview', (call) => {
    const { outlet } = payingOut(call);
    const held = heldItemsOf(store, outlet.id);
    const takesAll = call.body.select === 'all_eligible';
    // Taking all skips what is not payable, whereas a named item that is not payable is an error.
    const payable = takesAll
      ? held.filter(({ isPayable }) => isPayable)
      : chosenItems(held, inputList(call.body, 'items'));
    if (payable.length === 0) throw conflict('There is nothing to pay out.', { code: 'payout_item_not_held' });
    // What exceeds one batch is reported as remaining, with its count and sum. Named items were
    // limited before, so for them nothing remains.
    const [now, later] = [payable.slice(0, MOST_IN_BATCH), payable.slice(MOST_IN_BATCH)];
    const profile = payoutProfileOf(store, outlet.id) ?? {};
    return {
      preview: {
        payout_profile_id: profileIdOf(profile),
        amount_cents: totalOf(now),
        item_count: now.length,
        items: now.map(({ type, id, amountCents }) => ({ type, id, amount_cents: amountCents })),
        selected_all: takesAll,
        destination: profile.account_name ?? null,
        mobile_network: profile.mobile_network ?? null,
        masked_account_number: maskedNumber(profile),
        remaining: { count: later.length, cents: totalOf(later) },
      },
    };
  });

  const shownBatch = ({ id, status, amount_cents, error_code, provider_error }: Row) => ({
    ...{ id, status, amount_cents, provider_error },
    error_code: error_code ?? null,
  });

  routes.post('/payments/escrow/payout-batches', (call) => {
    const { body } = call;
    const { outlet } = atNamedOutlet(services, call, PAYS_OUT);
    // The outlet is part of the id, so two outlets may use the same key without meeting.
    const id = `${outlet.id}:${requiredText(body, 'idempotency_key')}`;
    // The answer to the first try was lost.
    const known = store.get(BATCHES, id);
    // Answered before the gate and the checks on items. A repeat therefore still gets its batch
    // when payouts have been paused since, or when its items are no longer payable.
    if (known) return { batch: shownBatch(known) };
    const { user } = payingOut(call);
    const items = chosenItems(heldItemsOf(store, outlet.id), inputList(body, 'items'));
    // The preview may be old by now. If the payout number has changed since, nothing is sent.
    if (requiredText(body, 'expected_payout_profile_id') !== profileIdOf(payoutProfileOf(store, outlet.id) ?? {}))
      throw conflict('The payout number changed.', { code: 'payout_profile_changed' });
    // The sum is reckoned anew from the held items: if the client saw 5000 and they now make 4800,
    // the payout is refused.
    if (requiredCents(body, 'expected_amount_cents') !== totalOf(items))
      throw conflict('The amount changed.', { code: 'payout_amount_changed' });
    const payout = { id, storeId: outlet.id, actorId: user.id, items };
    // The change itself is given no user; who asked travels in the payout as actorId.
    return { batch: shownBatch(store.change({}, (write) => sendPayout(write, store, payout))) };
  });

  routes.post('/payments/escrow/payout-batches/reconcile', (call) => {
    const { outlet } = atNamedOutlet(services, call, SEES);
    // Seconds become milliseconds, so 30 is passed as 30000. Left out, the least age is 0.
    reconcilePayouts(store, outlet.id, (optionalNumber(call.body, 'min_age_seconds', { min: 0 }) ?? 0) * 1000);
    return { success: true };
  });

  // Pays out a single item through the same gate and checks as a batch.
  function payOutOne(call: Call, type: HeldItem['type'], id: string) {
    const { outlet, user } = payingOut(call);
    const items = chosenItems(heldItemsOf(store, outlet.id), [{ type, id }]);
    // The id is random, so a second request is not recognised as a repeat; chosenItems has to turn
    // it away by the state of the payments.
    const payout = { id: `${outlet.id}:${randomUUID()}`, storeId: outlet.id, actorId: user.id, items };
    store.change({}, (write) => sendPayout(write, store, payout));
    const [payment] = items[0]?.payments ?? [];
    // Read again after the change, as the item in hand was collected before it.
    return { success: true, escrow_status: store.get(ESCROW, String(payment?.id))?.escrow_status };
  }
  // Goods are named by their sale and collected money by its payment reference; the type tells
  // chosenItems which is meant.
  routes.post('/payments/sales/:saleId/payout', (call) => payOutOne(call, 'goods', String(call.params.saleId)));
  routes.post('/payments/refs/:reference/payout', (call) => payOutOne(call, 'collect', String(call.params.reference)));

  /** Instants of a query, both included. */
  function within(call: Call, from: string, to: string): (row: Row) => boolean {
    const query = queryInput(call);
    const [start, end] = [optionalTime(query, from), optionalTime(query, to)];
    // A missing bound leaves that side open: with only a start, everything from that instant on
    // passes.
    return ({ created_at }) => (!start || String(created_at) >= start) && (!end || String(created_at) <= end);
  }

  routes.get('/payments/collect-escrow', (call) => {
    const { outlet } = atNamedOutlet(services, call, SEES);
    // Payments tied to a sale are left out.
    const collected = store.ofOutlet(ESCROW, outlet.id).filter(({ sale_id }) => !sale_id);
    const payments = collected.filter(within(call, 'start_date', 'end_date')).sort(newestFirst);
    return {
      payments: payments.map((row) => {
        // A customer who is not found leaves name and phone null. The outlet's funds read as
        // in_escrow while held_for is set, otherwise as received.
        const customer = store.get('customers', String(row.customer_id));
        return {
          payment_ref: row.id,
          amount_cents: row.amount_cents,
          customer_id: row.customer_id,
          customer_name: customer?.name ?? null,
          customer_phone: customer?.phone ?? null,
          escrow_status: row.escrow_status,
          payout_status: row.payout_status,
          store_funds_status: row.held_for ? 'in_escrow' : 'received',
          created_at: row.created_at,
          updated_at: row.updated_at,
        };
      }),
    };
  });

  /** With the names of who did it, and how much there is beyond the newest. */
  function history(call: Call, table: string) {
    // Reversing before the sort matters because sorting is stable: rows with equal created_at come
    // out in the opposite order to the one the store gave, so the later stays on top.
    const { outlet } = atNamedOutlet(services, call, SEES);
    // A payout may be sent and paid within one moment.
    const rows = store
      .ofOutlet(table, outlet.id)
      .filter(within(call, 'start', 'end'))
      .reverse()
      .sort(newestFirst);
    const items = rows.slice(0, MOST_EVENTS).map((row) => ({
      ...row,
      actor_name: nameOfPerson(store, row.actor_id),
      currency: outlet.currency_code,
    }));
    // Of 2500 rows, 2000 are sent and partial is true.
    return { items, partial: rows.length > items.length };
  }
  routes.get('/payments/escrow/activity', (call) => history(call, ESCROW_EVENTS));
  routes.get('/payments/escrow/transfers', (call) => {
    const { items, partial } = history(call, BATCHES);
    // The account number is taken out of each row before it is answered.
    return {
      items: items.map(({ account_number, ...shown }: Row) => ({ ...shown, kind: 'batch' })),
      partial,
    };
  });

  routes.get('/merchants/:merchantId/payout-summary', (call) => {
    const merchantId = String(call.params.merchantId);
    const seen = outletsOpenTo(services, call, merchantId, SEES);
    const [first] = seen;
    // No open outlet is answered as a missing right, whether or not the merchant exists.
    if (!first) throw forbidden('Your role does not allow this.', { permission: SEES });
    // Sums are of one currency.
    const alike = seen.filter(({ currency_code }) => currency_code === first.currency_code);
    const all = store.having('stores', 'merchant_id', merchantId).filter(({ deleted_at }) => !deleted_at);
    // With five live outlets, of which the caller may see two in the first one's currency and one
    // in another, two are summed, one is listed under other_currencies and outlets_not_shown is 3,
    // as it counts that one too.
    return {
      currency_code: first.currency_code,
      outlets: alike.map(({ id, name }) => ({
        store_id: id,
        store_name: name,
        summary: payoutSummaryOf(store, id),
      })),
      other_currencies: seen
        .filter((outlet) => !alike.includes(outlet))
        .map(({ id, name }) => ({ store_id: id, store_name: name })),
      outlets_not_shown: all.length - alike.length,
    };
  });
}
