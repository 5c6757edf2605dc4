import { businessHourOf } from '../../src/lib/dates/business-hour';
import { teamActivityFlags } from '../../src/lib/reports/merchant/team-activity';
import { isVoided } from '../../src/lib/reports/sale-rules';
import { signedCents } from '../../src/lib/sales/cents';
import { isVisitProductive } from '../books/field/visits';
import { countsOf } from '../books/money/cash-ups';
import type { Row, StoreRow } from '../data/rows';
import type { Store } from '../data/store';
import {
  nameOfOutlet,
  personName,
  type ReportBuilder,
  type ReportScope,
  type SaleFact,
  saleFacts,
  timezoneOf,
} from './scope';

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
    // Which day a time is takes longest to tell: of a year's sales only the few that are wanted are asked.
    const within = (table: string, time: string, isWanted: (row: Row) => boolean = () => true) =>
      store
        .ofOutlet(table, outlet.id)
        .filter((row: Row) => !row.deleted_at && isWanted(row) && isWithin(scope, outlet, row[time]));
    const voided = within('sales', 'placed_at', (row) =>
      isVoided({ lifecycleStatus: String(row.lifecycle_status ?? '') }),
    );
    const [visits, days] = [within('agent_visits', 'started_at'), within('agent_duty_sessions', 'checkin_at')];
    const dayOf = (time: unknown) => businessHourOf(String(time), timezoneOf(store, outlet))?.ymd ?? '';
    const today = dayOf(store.now().toISOString());
    // Today's goes on, and midnight ends what the rep forgot.
    const isForgotten = (day: Row) =>
      day.checkout_kind === 'inferred' || (day.status === 'open' && dayOf(day.checkin_at) < today);
    const counts = countsOf(store, outlet.id).filter((row) => isWithin(scope, outlet, row.period_end));
    return peopleOf(store, outlet, own).map(({ userId, role }): Row => {
      const sold = own.filter(({ sellerId }) => sellerId === userId);
      const visited = visits.filter((row) => row.agent_user_id === userId && row.status === 'ended');
      const activity = {
        saleCount: sold.filter(({ isReturn }) => !isReturn).length,
        returnCount: own.filter(({ isReturn, row }) => isReturn && row.cashier_id === userId).length,
        voidCount: voided.filter((row) => row.cashier_id === userId).length,
        visitCount: visited.length,
        productiveCount: visited.filter((row) => isVisitProductive(store, String(row.id))).length,
        shortCents: counts
          .filter((row) => row.seller_user_id === userId)
          .reduce((sum, row) => sum + Math.max(0, -signedCents(row.cash_variance_cents)), 0),
        hasOpenDay: days.some((row) => row.agent_user_id === userId && isForgotten(row)),
      };
      return {
        person_id: userId,
        person_name: personName(store, userId),
        role,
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
  const isHere = rows.some((row) => row.person_id === personId);
  return { rows, person: personId && isHere ? personOf(store, personId, sales) : null };
};

/** The staff, and whoever sold something in these days and has left since: their sales count all the same. */
function peopleOf(store: Store, outlet: StoreRow, sales: readonly SaleFact[]) {
  const sellers = new Set(sales.flatMap(({ sellerId, row }) => [sellerId, row.cashier_id]));
  const members = store.ofOutlet('store_members', outlet.id);
  const roles = new Map(members.map((member) => [String(member.user_id), String(member.role)]));
  const staff = members.filter((member) => member.is_active && member.status !== 'revoked');
  const ids = new Set([...staff.map((member) => String(member.user_id)), ...sellers]);
  return [...ids].flatMap((userId) =>
    userId ? [{ userId: String(userId), role: roles.get(String(userId)) ?? null }] : [],
  );
}

/** One person's days, the newest first. */
function personOf(store: Store, personId: string, sales: readonly SaleFact[]): Row {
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
