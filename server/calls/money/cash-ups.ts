/*
 * Works out how much cash sellers should hold since their last count, and records the counts they
 * make at the end of a shift. The summary reads the money not yet counted, sets it against earlier
 * counts and gives each seller a standing; the totals are sums of those standings. A seller sees
 * and counts only their own cash, while the team summary needs a right to staff reports. The
 * outlet's settings for counting are changed here too.
 */
import { countsCash, jobEndsWithCount } from '../../../src/lib/cash-up/end-shift';
import { byWhoCounts, moneyForCounts, readCashUpRow } from '../../../src/lib/cash-up/summary';
import { toRenderWeekday } from '../../../src/lib/settings/store-settings-payload';
import { atNamedOutlet } from '../../auth/access';
import { countsOf, recordCashUp, shiftOf, standingOf, uncountedCash } from '../../books/money/cash-ups';
import { readMoney } from '../../books/money/money-in';
import type { Row } from '../../data/rows';
import { takeTurns } from '../../data/turns';
import { badRequest, conflict, forbidden } from '../../http/errors';
import { type Input, pickColumns, requiredText } from '../../http/input';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

const RECENT_COUNTS = 60;

/**
 * Takes just these two settings from the body and ignores the rest. Either may be left out, and is
 * then not checked.
 */
function policyOf(body: Input): Row {
  const { cash_up_enabled_for_cashiers: enabled, van_render_weekday: weekday } = body;
  if (enabled !== undefined && typeof enabled !== 'boolean') throw badRequest('End shift is either on or off.');
  // The weekday must come through toRenderWeekday unchanged, so a value it would have to correct
  // is refused rather than quietly altered.
  if (weekday !== undefined && toRenderWeekday(weekday) !== weekday) throw badRequest('A weekday is 0 to 6.');
  return pickColumns(body, ['cash_up_enabled_for_cashiers', 'van_render_weekday']);
}

export function cashUpCalls(routes: Router, services: Services): void {
  const { store } = services;

  // Falls back from the full name to the username, then to null.
  function nameOf(userId: string): string | null {
    const user = store.get('users', userId);
    return [user?.first_name, user?.last_name].filter(Boolean).join(' ') || user?.username || null;
  }

  /** Of one seller, or of the whole team. */
  async function summaryOf(storeId: string, sellerId?: string) {
    const isUncounted = uncountedCash(store, storeId);
    // Without a sellerId everyone's money passes; either way, money that has already been counted
    // is left out.
    const isAsked = (by: unknown, at: number) => (!sellerId || by === sellerId) && isUncounted(by, at);
    // Reading is asynchronous and is handed takeTurns, so a long history need not be worked
    // through in one go.
    const taken = await readMoney(store, storeId, isAsked, takeTurns());
    const money = moneyForCounts(taken, countsOf(store, storeId));
    // The whole team is read even for one seller, because byWhoCounts below asks it who counts
    // cash.
    const team = store.ofOutlet('store_members', storeId).map((member) => {
      const shift = shiftOf(store, member);
      return { userId: member.user_id, counts: countsCash(shift), asksForOlder: jobEndsWithCount(shift) };
    });
    // A seller asking for themselves is treated as one who counts and is asked for older cash,
    // whatever their shift says. In the team view the shift decides both.
    const standings = (sellerId ? [{ userId: sellerId, counts: true, asksForOlder: true }] : team).map((seller) => ({
      sellerUserId: seller.userId,
      sellerName: nameOf(seller.userId),
      ...standingOf(store, storeId, seller, money),
    }));
    const total = (figure: 'cashExpectedCents' | 'olderCashCents') =>
      standings.reduce((sum, one) => sum + one[figure], 0);
    // Sorted as text, the earliest start comes first. With no standings it is null.
    const [since = null] = standings.map((one) => one.since).sort();
    // Older cash is summed first and then held at zero: -300 and 200 give 0, though the seller
    // with 200 still appears in olderCash. There cashExpectedCents is replaced by the older
    // amount. Rows are the 60 counts with the latest period_end.
    return {
      cashExpectedCents: total('cashExpectedCents'),
      olderCashCents: Math.max(0, total('olderCashCents')),
      periodStart: since,
      countingSince: since,
      openingFloatCents: null,
      olderCash: standings
        .filter((one) => one.olderCashCents > 0)
        .map((one) => ({ ...one, cashExpectedCents: one.olderCashCents })),
      ...byWhoCounts(standings, (userId) => team.some((member) => member.userId === userId && member.counts)),
      rows: countsOf(store, storeId, sellerId)
        .map(readCashUpRow)
        .sort((a, b) => b.period_end.localeCompare(a.period_end))
        .slice(0, RECENT_COUNTS)
        .map((row) => ({ ...row, seller_name: nameOf(row.seller_user_id) })),
    };
  }

  routes.get('/stores/:storeId/cash-ups/mine', (call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'sales:create');
    return summaryOf(outlet.id, user.id);
  });

  routes.get('/stores/:storeId/cash-ups/summary', (call) =>
    summaryOf(atNamedOutlet(services, call, 'reports:view_staff').outlet.id),
  );

  // The same change also waits in the device's outbox: a new version here would turn that into a conflict.
  routes.put('/stores/:storeId/cash-ups/policy', (call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'settings:update');
    const policy = policyOf(call.body);
    const settings = store.change({ userId: user.id }, (write) =>
      write.derive('store_settings', { ...policy, store_id: outlet.id }),
    );
    return pickColumns(settings, ['cash_up_enabled_for_cashiers', 'van_render_weekday']);
  });

  routes.post('/stores/:storeId/cash-ups', (call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'sales:create');
    const id = requiredText(call.body, 'id');
    const known = store.get('cash_ups', id);
    // Checks both the seller named in the body and the one on a stored count, so a known id does
    // not open someone else's count. A seller left out is taken to be the caller.
    if ([call.body.seller_user_id, known?.seller_user_id].some((seller) => seller && seller !== user.id)) {
      throw forbidden('You can only count your own cash.', { code: 'CASH_UP_NOT_SELF' });
    }
    // An id already used at another outlet gets the same answer as a confirmed count.
    if (known && (known.store_id !== outlet.id || known.confirmed_at)) throw conflict('This count is already closed.');
    // For a count that is already stored but still open, the stored row is used and the figures in
    // this body are ignored.
    const count = { id, storeId: outlet.id, sellerId: user.id, said: known ?? call.body };
    return store.change({ userId: user.id }, (write) => recordCashUp(write, store, count));
  });
}
