/*
 * Takes a rep from a chosen customer to an open stop, checking in turn the customer, the van, a
 * visit already running and the readiness for the action. A check that fails ends the attempt, in
 * most cases with an alert. When another visit is running, askToEnd offers to call beginVisitAt
 * again with endCurrent set, so the whole chain is run anew rather than resumed. Errors thrown on
 * the way are sorted in the catch block, where some lead to another offer or another attempt.
 */
import { router } from 'expo-router';
import { beginVisitHere, ensureFieldActionReady } from '@/components/field';
import { showAlert } from '@/components/overlays/alerts';
import { type FieldHubAction, fieldActionHubHref } from '@/lib/field/action-gate';
import { evaluateFieldSellGate, FIELD_STOCK_UNASSIGNED_MESSAGE } from '@/lib/field/field-selling';
import { messageOr } from '@/lib/values/error-message';
import { getCustomerById } from '@/services/customers/read';
import { getActiveVisit, isActiveVisitConflict, isGpsRequiredError, isNoOpenDuty } from '@/services/field';
import { keepTillVisit } from '@/services/field/till-visit';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { useAuthStore } from '@/stores/auth-store';
import { findOwnVan, type OwnVan } from './own-van';

interface BeginVisitRequest {
  customerId: string;
  name: string;
  action?: FieldHubAction | null;
  /** As far as it is known. */
  van?: OwnVan;
  /** Ends the running visit first. */
  endCurrent?: boolean;
}

/**
 * Confirming repeats the same request with endCurrent true, which is what gets it past the check
 * for a running visit. Cancelling leaves that visit as it was.
 */
const askToEnd = (shop: string | null | undefined, request: BeginVisitRequest) =>
  showAlert(
    'End current visit?',
    `You already have an active visit at ${shop || 'another shop'}. End it and start ${request.name}?`,
    [
      { text: 'Cancel', style: 'cancel' },
      { text: 'End & start this visit', onPress: () => void beginVisitAt({ ...request, endCurrent: true }) },
    ],
  );

/** From a shop to its stop: whatever is missing before a visit can begin there is offered on the way. */
export async function beginVisitAt(request: BeginVisitRequest): Promise<void> {
  const { customerId, action, endCurrent = false } = request;
  const { user, selectedStore } = useAuthStore.getState();
  if (!user || !selectedStore) return;
  const [storeId, agentUserId] = [selectedStore.id, user.id];
  const openStop = () => router.push(fieldActionHubHref(action));
  try {
    if ((await getCustomerById(customerId))?.is_default)
      return showAlert('Named customer required', 'Pick a customer for the field visit.');
    // A van passed in counts only when it has a placeId; one without a place is not relied on and
    // the van is looked up again.
    const van = request.van?.placeId ? request.van : await findOwnVan(storeId, agentUserId);
    const gate = evaluateFieldSellGate({ assignedLocationId: van.placeId, unitCount: van.units });
    if (!gate.canBegin) return showAlert('No Van Inventory', gate.message ?? FIELD_STOCK_UNASSIGNED_MESSAGE);

    // A timezone that fails to load becomes null and does not stop the visit.
    const timezone = await loadStoreTimezone(storeId).catch(() => null);
    const running = await getActiveVisit(storeId, agentUserId, { timezone });
    // Must come before the question about ending: a visit already running at this customer is kept
    // and reopened, so the rep is not asked to end it in order to start it again.
    if (running?.customer_id === customerId) {
      await keepTillVisit();
      return openStop();
    }
    if (running && !endCurrent) return askToEnd(running.customer_name, request);
    // Runs before anything is started, and a falsy answer stops here without a further alert.
    if (!(await ensureFieldActionReady({ visitIntent: 'will_begin', customerId, action }))) return;
    const merchantId = selectedStore.merchant_id;
    await beginVisitHere({ storeId, agentUserId, merchantId, customerId, timezone, endCurrent });
    openStop();
  } catch (error) {
    if (isGpsRequiredError(error)) return;
    // The earlier look found no other visit, yet starting one still met a conflict. The error
    // carries that visit, so the same question can be asked. With endCurrent already set it is not
    // asked twice, and the failure alert below is shown.
    if (isActiveVisitConflict(error) && !endCurrent) return askToEnd(error.visit.customer_name, request);
    // A manager may have ended the day since it was looked up.
    if (isNoOpenDuty(error) && (await ensureFieldActionReady({ visitIntent: 'will_begin', customerId, action })))
      return beginVisitAt(request);
    // A missing duty that was not put right ends quietly, as does a GPS error above.
    if (!isNoOpenDuty(error)) showAlert('Begin visit failed', messageOr(error, 'Could not begin visit'));
  }
}
