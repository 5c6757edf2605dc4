/*
 * Records a cash count per cashier for each past evening, working out the expected cash from the
 * money already in the store. Sales and payments therefore have to be there first. One count is
 * made short and one gets a lower server figure, each at most once.
 */
import { sellerCashCents } from '../../src/lib/cash-up/summary';
import { recordCashUp } from '../books/money/cash-ups';
import { moneyOf } from '../books/money/money-in';
import { DAY, type Shop, type Trade } from './trade';

const COUNTED_AT = 21 * 60 * 60_000;
const SHORT_BY_CENTS = 2000;
const LATE_CENTS = 4500;

/**
 * The cashiers have counted every evening. A few days ago one drawer was short, and yesterday one count was here before
 * the till had sent its last sale.
 */
export function countDrawers(
  { store, write, random, setClock }: Trade,
  { outlet, team }: Shop,
  today: Date,
  days: number,
): void {
  const money = moneyOf(store, outlet.id);
  let wasShort = false;
  let wasLate = false;
  // Runs from the oldest day to yesterday; today has no count yet.
  for (let daysAgo = days; daysAgo > 0; daysAgo--) {
    const end = today.getTime() - daysAgo * DAY + COUNTED_AT;
    const start = end - DAY;
    setClock(new Date(end));
    for (const sellerId of team.cashiers) {
      // The start is excluded and the end included, so money taken exactly at counting time falls
      // into one period, not two.
      const expected = sellerCashCents(money, sellerId, (at) => at > start && at <= end);
      const isShort: boolean = !wasShort && daysAgo <= 3 && expected > SHORT_BY_CENTS;
      wasShort ||= isShort;
      const said = {
        period_start: new Date(start).toISOString(),
        period_end: new Date(end).toISOString(),
        cash_expected_cents: expected,
        cash_counted_cents: expected - (isShort ? SHORT_BY_CENTS : 0),
      };
      const isLate: boolean = !wasLate && daysAgo === 1 && expected > LATE_CENTS;
      wasLate ||= isLate;
      // If the cashier expects 10,000 cents, the server's figure is 5,500, as though a sale of
      // 4,500 had not arrived.
      const more = isLate ? { server_expected_cents: expected - LATE_CENTS } : undefined;
      recordCashUp(write, store, { id: random.id(), storeId: outlet.id, sellerId, said, more }, money);
    }
  }
}
