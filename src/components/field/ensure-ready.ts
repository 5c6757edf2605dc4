/*
 * Answers whether the user may go on to sell or work at a shop, and helps a rep to get there.
 * Users to whom the gate doesn't apply pass early. For the others, `runFieldActionGate` gets the
 * state of the day and the visit and the means to ask, to start the day and to begin a visit.
 * Callers go on when the answer is true; a refusal or a failure on the way is false.
 */
import { router } from 'expo-router';
import { showAlert } from '@/components/overlays/alerts';
import {
  FIELD_ACTION_GATE_COPY,
  type FieldHubAction,
  fieldActionBeginHref,
  runFieldActionGate,
  shouldApplyFieldActionGate,
  type VisitIntent,
} from '@/lib/field/action-gate';
import { DUTY_DAY_COPY } from '@/lib/field/duty-day-texts';
import { beginVisitButtonLabel } from '@/lib/field/next-stop';
import { messageOr } from '@/lib/values/error-message';
import { findOpenDutySession, getActiveVisit, isGpsRequiredError } from '@/services/field';
import { keepTillVisit } from '@/services/field/till-visit';
import { loadWorkspaceJobRole } from '@/services/session/landing';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { useAuthStore } from '@/stores/auth-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { beginVisitHere, startDayHere } from './begin';

export interface FieldActionRequest {
  visitIntent?: VisitIntent;
  /** Where a visit begins when none is running; without one the rep picks the shop first. */
  customerId?: string | null;
  customerName?: string | null;
  action?: FieldHubAction | null;
}

/**
 * Makes a promise of the two buttons, so that the gate can wait for the rep's answer.
 */
const ask = (title: string, message: string, yes: string): Promise<boolean> =>
  new Promise((resolve) =>
    showAlert(title, message, [
      { text: FIELD_ACTION_GATE_COPY.cancel, style: 'cancel', onPress: () => resolve(false) },
      { text: yes, onPress: () => resolve(true) },
    ]),
  );

/**
 * The one place that decides whether a sales rep may go on to the register or to any other work at a shop: the day is
 * started and a visit is running, or both are offered on the spot. Everybody else passes.
 */
export async function ensureFieldActionReady(request: FieldActionRequest = {}): Promise<boolean> {
  const { user, currentStoreId: storeId, selectedStore } = useAuthStore.getState();
  if (!user || !storeId) return false;
  const isFieldWorkspace = useWorkspaceModeStore.getState().mode === 'field';
  const memberRole = await loadWorkspaceJobRole({ storeId, userId: user.id });
  // Both the workspace and the role decide. Whoever passes here leaves before the day and the
  // visit are read, and the till's visit isn't touched.
  if (!shouldApplyFieldActionGate({ isFieldWorkspace, memberRole })) return true;

  // A time zone that can't be loaded doesn't hold the rep up; the visit is then looked for with
  // null.
  const timezone = await loadStoreTimezone(storeId).catch(() => null);
  const rep = { storeId, agentUserId: user.id, merchantId: selectedStore?.merchant_id, timezone };
  const { customerId, action, visitIntent } = request;
  try {
    const answer = await runFieldActionGate({
      applies: true,
      visitIntent,
      async loadState() {
        const [day, visit] = await Promise.all([
          findOpenDutySession(storeId, user.id),
          getActiveVisit(storeId, user.id, { timezone }),
        ]);
        return { hasOpenDuty: day !== null, hasActiveVisit: visit !== null };
      },
      promptStartDay: () => ask(DUTY_DAY_COPY.startDayFirst, DUTY_DAY_COPY.startDayFirstBody, DUTY_DAY_COPY.startDay),
      startDay: () => startDayHere(rep),
      promptBeginVisit: () =>
        ask(
          FIELD_ACTION_GATE_COPY.beginVisitFirst,
          FIELD_ACTION_GATE_COPY.beginVisitFirstBody,
          beginVisitButtonLabel(),
        ),
      async beginVisit() {
        // An id of blanks counts as none. Then no visit has begun when this returns: the rep is
        // sent to another screen to pick the shop.
        if (customerId?.trim()) await beginVisitHere({ ...rep, customerId: customerId.trim() });
        else router.navigate(fieldActionBeginHref({ action }));
      },
    });
    // A visit that was running already was not begun here, so the till is brought up to date
    // before the caller opens the register.
    if (answer === 'ready') await keepTillVisit();
    return answer === 'ready';
  } catch (error) {
    // `withGpsRetry` has already asked the rep about a missing position, and a second message
    // would repeat it. Other failures are shown, and both kinds end as false, not as a rejection.
    if (!isGpsRequiredError(error))
      showAlert(DUTY_DAY_COPY.startDayFailed, messageOr(error, DUTY_DAY_COPY.couldNotStartDay));
    return false;
  }
}

/**
 * Hands out the same function on each render, so an effect that depends on it doesn't run again
 * because of it.
 */
export const useEnsureFieldActionReady = () => ensureFieldActionReady;
