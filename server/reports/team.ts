import { businessHourOf } from '../../src/lib/dates/business-hour';
import { teamActivityFlags } from '../../src/lib/reports/merchant/team-activity';
import { isVoided } from '../../src/lib/reports/sale-rules';
import { signedCents } from '../../src/lib/sales/cents';
import { countsOf } from '../books/cash-ups';
import { hasRecords } from '../books/visits';
import type { Row, StoreRow } from '../data/rows';
import type { Store } from '../data/store';
import { nameOfOutlet, personName, type ReportBuilder, type ReportScope, saleFacts, timezoneOf } from './scope';

const isWithin = (scope: ReportScope, outlet: StoreRow, time: unknown): boolean => {
  const date = businessHourOf(String(time), timezoneOf(scope.store, outlet))?.ymd;
  return Boolean(date && (!scope.from || date >= scope.from) && (!scope.to || date <= scope.to));
};

/** What each person of the outlets did, and what somebody may want to ask them about. */
export const teamActivity: ReportBuilder = async (scope) => {
  const { store, query } = scope;
  const { agent_id: personId, ...everybody } = query;
  const sales = await saleFacts({ ...scope, query: everybody });
  const rows = scope.outlets.flatMap((outlet) => {
    const own = sales.filter((sale) => sale.outlet.id === outlet.id);
    const within = (table: string, time: string) =>
      store.ofOutlet(table, outlet.id).filter((row) => !row.deleted_at && isWithin(scope, outlet, row[time]));
    const voided = within('sales', 'placed_at').filter((row) =>
      isVoided({ lifecycleStatus: String(row.lifecycle_status ?? '') }),
    );
    const [visits, days] = [within('agent_visits', 'started_at'), within('agent_duty_sessions', 'checkin_at')];
    const counts = countsOf(store, outlet.id).filter((row) => isWithin(scope, outlet, row.period_end));
    return staffOf(store, outlet).map((member): Row => {
      const userId = String(member.user_id);
      const sold = own.filter(({ sellerId }) => sellerId === userId);
      const visited = visits.filter((row) => row.agent_user_id === userId && row.status === 'ended');
      const activity = {
        saleCount: sold.filter(({ isReturn }) => !isReturn).length,
        returnCount: sold.filter(({ isReturn }) => isReturn).length,
        voidCount: voided.filter((row) => row.cashier_id === userId).length,
        visitCount: visited.length,
        productiveCount: visited.filter((row) => hasRecords(store, String(row.id))).length,
        shortCents: counts
          .filter((row) => row.seller_user_id === userId)
          .reduce((sum, row) => sum + Math.max(0, -signedCents(row.cash_variance_cents)), 0),
        hasOpenDay: days.some((row) => row.agent_user_id === userId && row.status === 'open'),
      };
      return {
        person_id: userId,
        person_name: personName(store, userId),
        role: member.role,
        store_id: outlet.id,
        store_name: nameOfOutlet(outlet),
        net_merchandise_cents: sold.reduce((sum, { netCents }) => sum + netCents, 0),
        discounts_cents: sold.reduce((sum, { discountCents }) => sum + discountCents, 0),
        ticket_count: activity.saleCount,
        return_count: activity.returnCount,
        void_count: activity.voidCount,
        visit_count: activity.visitCount,
        productive_count: activity.productiveCount,
        short_cents: activity.shortCents,
        flags: teamActivityFlags(activity),
      };
    });
  });
  rows.sort((a, b) => Number(b.net_merchandise_cents) - Number(a.net_merchandise_cents));
  return { rows, person: personId ? personOf(store, personId, sales) : null };
};

const staffOf = (store: Store, outlet: StoreRow): Row[] =>
  store.ofOutlet('store_members', outlet.id).filter((member) => member.is_active && member.status !== 'revoked');

/** One person's days, the newest first. */
function personOf(store: Store, personId: string, sales: Awaited<ReturnType<typeof saleFacts>>): Row {
  const days = new Map<string, { date: string; net_merchandise_cents: number; ticket_count: number }>();
  for (const { sellerId, date, netCents, isReturn } of sales) {
    if (sellerId !== personId) continue;
    const day = days.get(date) ?? { date, net_merchandise_cents: 0, ticket_count: 0 };
    day.net_merchandise_cents += netCents;
    day.ticket_count += Number(!isReturn);
    days.set(date, day);
  }
  const newestFirst = [...days.values()].sort((a, b) => b.date.localeCompare(a.date));
  return { person_id: personId, person_name: personName(store, personId), days: newestFirst };
}
