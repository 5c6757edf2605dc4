/*
 * Works out what the current user may do with one cheque, from their permission, their role and
 * the cheque's status. The flags and the refusal text are for drawing the screen, while `actor`
 * checks again at the moment of a write and says who is doing it.
 */
import { usePermission } from '@/components/access/use-permission';
import { type ChequeListRow, canConfirmCheque, nextChequeActions } from '@/lib/receivables/cheque-list';
import {
  canCancelReceivedCheque,
  canDeleteCancelledCheque,
  chequeDetailEditDisabledReason,
} from '@/lib/receivables/cheque-rights';
import { displayNameOf } from '@/lib/text/person-name';
import { useAuthStore } from '@/stores/auth-store';

export type ChequeRights = ReturnType<typeof useChequeRights>;

/** What the person at the till may do with this cheque. */
export function useChequeRights(cheque: ChequeListRow) {
  // Asked for the cheque's own store, not for the one selected at the till. `actor` requires the
  // two to be the same before a write.
  const { can, gateRole: role } = usePermission(cheque.storeId);
  const user = useAuthStore((auth) => auth.user);
  const canProcessPayments = can('payments', 'process');
  // Takes the status as an argument, so a caller can ask about one other than the row's.
  const stepsFor = (status: string | null) =>
    nextChequeActions(status, canProcessPayments, canConfirmCheque(canProcessPayments, role));

  /** Asked for at each write, since the till may have changed hands while a sheet was open. */
  function actor() {
    // `getState` reads the store at the time of the call, while `user` is from the last render.
    // Comparing the two is what reveals a change of user.
    const now = useAuthStore.getState();
    if (!user || now.user?.id !== user.id) throw new Error('The active user or outlet changed. Reopen this customer.');
    if (now.selectedStore?.id !== cheque.storeId) throw new Error('Reopen this cheque in its outlet.');
    return { userId: user.id, displayName: displayNameOf(user) || null, role };
  }
  return {
    stepsFor,
    actor,
    mayCancel: canCancelReceivedCheque({ ...cheque, userId: user?.id, role, canProcessPayments }),
    mayDelete: cheque.status === 'cancelled' && canDeleteCancelledCheque(role),
    editRefusal: chequeDetailEditDisabledReason(role, cheque.status),
  };
}
