import { withLocalDb } from '@/db';
import { shouldApplyFieldActionGate } from '@/lib/field/action-gate';
import { nextStoreLocalMidnightIso } from '@/lib/field/duty-day';
import { DUTY_DAY_COPY } from '@/lib/field/duty-day-texts';
import type { AgentVisit } from '@/lib/field/visit';
import { getStoreMembershipRole } from '@/services/access/permissions';
import { readCustomer } from '@/services/customers/read';
import { tillContext } from '@/services/sales/till/till-session';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { getLocalAgentBagLocationId } from '@/services/stock/places';
import { useAuthStore } from '@/stores/auth-store';
import { cartRestored, parkSale, takeCartTo, useCartStore } from '@/stores/cart';
import { localDataEvents } from '@/stores/local-data-events';
import { showNotice } from '@/stores/notices';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { findOpenDutySession, getDutySession } from './duty-days';
import { getActiveVisit } from './visit-reads';

// The till sells for the visit that its sales rep is on: never for an earlier one, and for none once it has ended,
// whoever ended it.

const cart = useCartStore.getState;

interface Standing {
  visit: AgentVisit | null;
  customerPhone: string | null;
  bagLocationId: string | null;
  midnight: number | null;
}

const NO_VISIT: Standing = { visit: null, customerPhone: null, bagLocationId: null, midnight: null };

/** The rep's own day, as long as it runs. */
let runningDay: string | null = null;

/** Who stands at a stop with an empty cart would only see the page change. */
async function noticeEndOfDay(): Promise<void> {
  const { user, currentStoreId: storeId } = useAuthStore.getState();
  if (!user || !storeId) return;
  const known = runningDay;
  runningDay = null;
  const ended = known && (await getDutySession(storeId, known));
  runningDay = (await findOpenDutySession(storeId, user.id))?.id ?? null;
  if (ended && ended.agent_user_id === user.id && ended.checkout_kind === 'manager_force')
    showNotice({ title: 'Day ended', message: DUTY_DAY_COPY.endedByManager });
}

let newest = 0;
let latest: Promise<void> = Promise.resolve();
let midnightTimer: ReturnType<typeof setTimeout> | undefined;

/** Brings the till in line with the rep's running visit. Of several calls the last one counts, and all wait for it. */
export function keepTillVisit(): Promise<void> {
  newest += 1;
  const own = newest;
  latest = cartRestored.then(readStanding).then((standing) => {
    if (own !== newest) return latest;
    if (standing) settle(standing);
  });
  return latest;
}

/** Null while it isn't known who works here. */
async function readStanding(): Promise<Standing | null> {
  const { user, currentStoreId: storeId } = useAuthStore.getState();
  const { mode, hydrated } = useWorkspaceModeStore.getState();
  if (!user || !storeId || !hydrated) return null;
  const memberRole = mode === 'field' ? null : await getStoreMembershipRole(storeId, user.id);
  if (!shouldApplyFieldActionGate({ isFieldWorkspace: mode === 'field', memberRole })) return NO_VISIT;
  const timezone = await loadStoreTimezone(storeId).catch(() => null);
  const visit = await getActiveVisit(storeId, user.id, { timezone });
  if (!visit) return NO_VISIT;
  const customer = await withLocalDb((db) => readCustomer(db, visit.customer_id));
  const midnight = Date.parse(nextStoreLocalMidnightIso(visit.started_at, timezone) ?? '');
  return {
    visit,
    customerPhone: customer?.phone ?? null,
    bagLocationId: await getLocalAgentBagLocationId(storeId, user.id),
    midnight: Number.isNaN(midnight) ? null : midnight,
  };
}

function settle(standing: Standing): void {
  const { visit, midnight } = standing;
  clearTimeout(midnightTimer);
  if (midnight) midnightTimer = setTimeout(() => void keepTillVisit(), Math.max(1000, midnight - Date.now()));
  const held = cart().activeVisit;
  if (held?.visitId === visit?.id || (!held && !visit)) return;
  if (cart().paymentProcessing) {
    waitForPayment();
    return;
  }
  if (held) leaveVisit(held.customerName);
  if (visit) enterVisit(visit, standing);
}

/** The sale that is being paid still belongs to the visit on which it was rung up. */
function waitForPayment(): void {
  const stop = useCartStore.subscribe(({ paymentProcessing }) => {
    if (paymentProcessing) return;
    stop();
    void keepTillVisit();
  });
}

/** Goods that weren't sold are parked: they are neither lost nor sold to the next customer. */
function leaveVisit(customerName: string | undefined): void {
  const whose = tillContext();
  const isParked = whose !== null && parkSale(whose, customerName) !== null;
  cart().clearLiveSale();
  if (isParked) {
    const at = customerName ? ` at ${customerName}` : '';
    showNotice({ title: 'Visit ended', message: `The visit${at} has ended. What was in the cart is parked.` });
  }
}

function enterVisit(visit: AgentVisit, { customerPhone, bagLocationId }: Standing): void {
  const { id: visitId, store_id: storeId, customer_id: customerId, started_at: startedAt } = visit;
  const customerName = visit.customer_name ?? undefined;
  takeCartTo(storeId);
  cart().startActiveVisit({ visitId, customerId, customerName, startedAt, bagLocationId });
  cart().setCheckout({ customerId, customerName: customerName ?? null, customerPhone });
}

/** Follows every end of a visit, also one by midnight, a manager or another phone. The returned function ends that. */
export function followTillVisit(): () => void {
  const keep = () => {
    keepTillVisit().catch((error) => console.warn('[Field] Could not read the running visit', error));
  };
  const watchDay = () => {
    noticeEndOfDay().catch((error) => console.warn('[Field] Could not read the day', error));
  };
  const stops = [
    localDataEvents.subscribe(({ tables }) => {
      if (tables.includes('agent_duty_sessions')) watchDay();
      if (tables.includes('agent_visits') || tables.includes('agent_duty_sessions')) keep();
    }),
    useWorkspaceModeStore.subscribe(keep),
    useAuthStore.subscribe((now, before) => {
      if (now.currentStoreId === before.currentStoreId && now.user?.id === before.user?.id) return;
      watchDay();
      keep();
    }),
  ];
  watchDay();
  keep();
  return () => {
    clearTimeout(midnightTimer);
    for (const stop of stops) stop();
  };
}
