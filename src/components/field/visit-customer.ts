import { router } from 'expo-router';
import { showAlert } from '@/components/overlays/alerts';
import { withinServerWait } from '@/lib/async/server-or-device';
import { type FieldHubAction, fieldActionHubHref } from '@/lib/field/action-gate';
import { evaluateFieldSellGate, FIELD_STOCK_UNASSIGNED_MESSAGE } from '@/lib/field/field-selling';
import { messageOr } from '@/lib/values/error-message';
import { getActiveVisit, isActiveVisitConflict, isGpsRequiredError, isNoOpenDuty } from '@/services/field';
import { keepTillVisit } from '@/services/field/till-visit';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { getLocalAgentBagLocationId } from '@/services/stock/places';
import { refreshOwnVan } from '@/services/stock/vans/van-stock';
import { useAuthStore } from '@/stores/auth-store';
import { beginVisitHere } from './begin';
import { ensureFieldActionReady } from './ensure-ready';

export interface VisitRequest {
  customerId: string;
  customerName?: string | null;
  /** The walk-in customer. */
  isDefault?: boolean | number | null;
  /** What the rep came for: the stop hub opens with it. */
  action?: FieldHubAction | null;
}

interface Rep {
  storeId: string;
  agentUserId: string;
  merchantId?: string | null;
  timezone: string | null;
}

let isUnderWay = false;

/**
 * Brings the rep to a customer, from wherever one was chosen: into the visit that is running there, or into a new one.
 * True once the stop hub opens. A visit elsewhere is ended first, if the rep says so.
 */
export async function visitCustomer(request: VisitRequest): Promise<boolean> {
  const { user, currentStoreId: storeId, selectedStore } = useAuthStore.getState();
  if (!user || !storeId || isUnderWay) return false;
  if (request.isDefault) {
    showAlert('Named customer required', 'Pick a customer for the field visit.');
    return false;
  }
  isUnderWay = true;
  try {
    const timezone = await loadStoreTimezone(storeId).catch(() => null);
    const rep = { storeId, agentUserId: user.id, merchantId: selectedStore?.merchant_id, timezone };
    if (!(await goThere(request, rep))) return false;
    await keepTillVisit();
    router.navigate(fieldActionHubHref(request.action));
    return true;
  } catch (error) {
    if (!isGpsRequiredError(error)) showAlert('Begin visit failed', messageOr(error, 'Could not begin visit'));
    return false;
  } finally {
    isUnderWay = false;
  }
}

async function goThere(request: VisitRequest, rep: Rep): Promise<boolean> {
  const { customerId } = request;
  const running = await getActiveVisit(rep.storeId, rep.agentUserId, rep);
  if (running?.customer_id === customerId) return true;
  if (!(await hasVan(rep))) {
    showAlert('No Van Inventory', FIELD_STOCK_UNASSIGNED_MESSAGE);
    return false;
  }
  if (running && !(await askToEnd(running.customer_name || 'another shop', request))) return false;
  return begin(request, rep, running !== null);
}

/**
 * An empty van is enough: orders can be booked, and money collected. The manager may have taken it, or given one, since
 * this device last heard: a server that is there is asked first.
 */
async function hasVan({ storeId, agentUserId }: Rep): Promise<boolean> {
  await withinServerWait(refreshOwnVan(storeId)).catch((error) =>
    console.warn('[Field] Could not ask for the van', error),
  );
  return evaluateFieldSellGate({ assignedLocationId: await getLocalAgentBagLocationId(storeId, agentUserId) }).canBegin;
}

async function begin(request: VisitRequest, rep: Rep, endCurrent: boolean, isRetry = false): Promise<boolean> {
  const { customerId, customerName, action } = request;
  const isReady = await ensureFieldActionReady({ customerId, customerName, action, visitIntent: 'will_begin' });
  if (!isReady) return false;
  try {
    await beginVisitHere({ ...rep, customerId, endCurrent });
    return true;
  } catch (error) {
    if (isRetry) throw error;
    // The day ended meanwhile, or a visit began on another phone.
    if (isNoOpenDuty(error)) return begin(request, rep, endCurrent, true);
    if (endCurrent || !isActiveVisitConflict(error)) throw error;
    return (await askToEnd(error.visit.customer_name, request)) && begin(request, rep, true, true);
  }
}

const askToEnd = (shop: string | null | undefined, { customerName }: VisitRequest): Promise<boolean> =>
  new Promise((resolve) =>
    showAlert(
      'End current visit?',
      `You already have an active visit${shop ? ` at ${shop}` : ''}. End it and start ${customerName || 'this one'}?`,
      [
        { text: 'Cancel', style: 'cancel', onPress: () => resolve(false) },
        { text: 'End & start this visit', onPress: () => resolve(true) },
      ],
    ),
  );
