/*
 * Runs an action for one customer once no visit to another stands in its way. The visit held by
 * the cart is a quick first test; if it names somebody else and the gate applies, the running
 * visit is fetched and decides. When that is gone or belongs to this customer, the action goes
 * ahead. Otherwise the rep is asked, and agreeing ends the visit before the action runs.
 */
import { showAlert } from '@/components/overlays/alerts';
import { OTHER_OPEN_STOP_COPY, shouldApplyFieldActionGate } from '@/lib/field/action-gate';
import type { AgentVisit } from '@/lib/field/visit';
import { NEXT_VISIT_NOTE } from '@/lib/field/visit-end';
import { messageOr } from '@/lib/values/error-message';
import { endVisit, getActiveVisit } from '@/services/field';
import { keepTillVisit } from '@/services/field/till-visit';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { useAuthStore } from '@/stores/auth-store';
import { useCartStore } from '@/stores/cart';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';

/** A sales rep does nothing for one customer while visiting another: that visit is ended first, if they say so. */
export async function unlessVisitingAnother(
  customerId: string,
  memberRole: string | null,
  action: () => void,
): Promise<void> {
  const isFieldWorkspace = useWorkspaceModeStore.getState().mode === 'field';
  const atTill = useCartStore.getState().activeVisit;
  // The first half matters: with no visit at the till, undefined would differ from any customer id
  // and count as elsewhere.
  const isElsewhere = Boolean(atTill?.customerId) && atTill?.customerId !== customerId;
  if (!isElsewhere || !shouldApplyFieldActionGate({ isFieldWorkspace, memberRole })) return action();

  const visit = await readRunningVisit();
  // The cart named another customer but the fetched visit doesn't, so keepTillVisit runs before
  // the action relies on the till.
  if (!visit || visit.customer_id === customerId) {
    await keepTillVisit();
    return action();
  }
  const { title, body, cancel, endVisit: end } = OTHER_OPEN_STOP_COPY;
  // The returned promise settles once the question is shown, not when it is answered. Work that
  // must follow the action belongs inside the action.
  showAlert(title, body, [
    { text: cancel, style: 'cancel' },
    { text: end, onPress: () => void endFor(visit, action) },
  ]);
}

async function readRunningVisit(): Promise<AgentVisit | null> {
  const { user, currentStoreId: storeId } = useAuthStore.getState();
  if (!user || !storeId) return null;
  // A time zone that can't be loaded becomes null, so it doesn't stop the visit from being read.
  const timezone = await loadStoreTimezone(storeId).catch(() => null);
  return getActiveVisit(storeId, user.id, { timezone });
}

async function endFor(visit: AgentVisit, action: () => void): Promise<void> {
  try {
    const of = { visitId: visit.id, storeId: visit.store_id, agentUserId: visit.agent_user_id };
    await endVisit({ ...of, captureGps: false, notes: NEXT_VISIT_NOTE, unproductiveReason: 'other' });
    await keepTillVisit();
  } catch (error) {
    return showAlert('End visit failed', messageOr(error, 'Could not end visit'));
  }
  // Reached only after the visit has ended. It stands outside the try so that an error thrown by
  // the action isn't reported as a failed ending.
  action();
}
