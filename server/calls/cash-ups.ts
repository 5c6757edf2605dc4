/*
 * Shows how much cash sellers hold and records their counts of it. Both reading routes go through
 * one summary, for the caller alone or for every member of the outlet, built from the figures of
 * the cash-up books. The posting route checks whose count it is and whether it is still open, then
 * leaves the booking to recordCashUp within one store change.
 */
import { readCashUpRow } from '../../src/lib/cash-up/summary';
import { atNamedOutlet } from '../auth/access';
import { countsOf, moneyOf, recordCashUp, standingOf } from '../books/cash-ups';
import { conflict, forbidden } from '../http/errors';
import { requiredText } from '../http/input';
import type { Router } from '../http/router';
import type { Services } from '../services';

const RECENT_COUNTS = 60;

export function cashUpCalls(routes: Router, services: Services): void {
  const { store } = services;

  function nameOf(userId: string): string | null {
    const user = store.get('users', userId);
    // Empty parts are dropped before joining, so a lone first name gets no trailing space; without
    // either name the username stands in, then null.
    return [user?.first_name, user?.last_name].filter(Boolean).join(' ') || user?.username || null;
  }

  /** Of one seller, or of the whole team. */
  function summaryOf(storeId: string, sellerId?: string) {
    // Worked out once for the outlet and passed to each seller's standing.
    const money = moneyOf(store, storeId);
    const sellers = sellerId ? [sellerId] : store.ofOutlet('store_members', storeId).map((member) => member.user_id);
    const standings = sellers.map((id) => ({
      sellerUserId: id,
      sellerName: nameOf(id),
      ...standingOf(store, storeId, id, money),
    }));
    // Older cash is summed first and floored afterwards: 500 and -700 make -200, which is shown as
    // 0, while 500 and -200 make 300.
    const total = (figure: 'cashExpectedCents' | 'olderCashCents') =>
      standings.reduce((sum, one) => sum + one[figure], 0);
    // The first start in text order stands for the whole team; an outlet without sellers gets
    // null.
    const [since = null] = standings.map((one) => one.since).sort();
    return {
      cashExpectedCents: total('cashExpectedCents'),
      olderCashCents: Math.max(0, total('olderCashCents')),
      periodStart: since,
      countingSince: since,
      openingFloatCents: null,
      notCashedUp: standings.filter((one) => one.cashExpectedCents !== 0),
      rows: countsOf(store, storeId, sellerId)
        .map(readCashUpRow)
        .sort((a, b) => b.period_end.localeCompare(a.period_end))
        .slice(0, RECENT_COUNTS)
        .map((row) => ({ ...row, seller_name: nameOf(row.seller_user_id) })),
    };
  }

  routes.get('/stores/:storeId/cash-ups/mine', (call) => {
    const { store: outlet, user } = atNamedOutlet(services, call, 'sales:create');
    return summaryOf(outlet.id, user.id);
  });

  routes.get('/stores/:storeId/cash-ups/summary', (call) =>
    summaryOf(atNamedOutlet(services, call, 'reports:view_staff').store.id),
  );

  routes.post('/stores/:storeId/cash-ups', (call) => {
    const { store: outlet, user } = atNamedOutlet(services, call, 'sales:create');
    const id = requiredText(call.body, 'id');
    const known = store.get('cash_ups', id);
    // Both the sender's claim and the stored row are held against the caller, so leaving
    // seller_user_id out doesn't open a colleague's count. A new count that names no seller passes
    // and becomes the caller's.
    if ([call.body.seller_user_id, known?.seller_user_id].some((seller) => seller && seller !== user.id)) {
      throw forbidden('You can only count your own cash.', { code: 'CASH_UP_NOT_SELF' });
    }
    // A known count that isn't confirmed yet, at the same outlet, goes on to be recorded again
    // under its id.
    if (known && (known.store_id !== outlet.id || known.confirmed_at)) throw conflict('This count is already closed.');
    const count = { id, storeId: outlet.id, sellerId: user.id, said: call.body };
    return store.change({ userId: user.id }, (write) => recordCashUp(write, store, count));
  });
}
