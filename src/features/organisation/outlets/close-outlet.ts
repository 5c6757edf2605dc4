import type { CloseOutletAnswer } from '@/components/organisation/dialogs/CloseOutletModal';
import { cancelCloseOutlet, type OutletClosure, requestCloseOutlet } from '@/services/organisation/outlets';
import { closeOpenOutlet } from '@/services/session';
import { sendChangesOf } from '@/services/session/outlet-entry/leaving';
import { useAuthStore } from '@/stores/auth-store';

export interface CloseOutcome {
  status: OutletClosure['status'];
  message: string;
}

/** Asks the server to close the outlet, or to keep it. */
export async function closeOutlet(
  { id, name }: { id: string; name: string },
  mode: 'request' | 'cancel',
  answer: CloseOutletAnswer,
): Promise<CloseOutcome> {
  if (mode === 'cancel') {
    const { status } = await cancelCloseOutlet(id, answer);
    return { status: status || 'open', message: messageFor(status, name) };
  }
  const isOpenHere = useAuthStore.getState().selectedStore?.id === id;
  if (isOpenHere) await sendChangesOf(id);
  const { status } = await requestCloseOutlet(id, answer);
  const outcome = { status: status || 'open', message: messageFor(status, name) };
  if (!isOpenHere) return outcome;
  // What was sold in the last moment, too. With something left here the outlet stays open, so that it goes on sending.
  const { left } = await sendChangesOf(id);
  if (left > 0) return { ...outcome, message: `${outcome.message} It stays open here until its last work is sent.` };
  await closeOpenOutlet();
  return outcome;
}

function messageFor(status: OutletClosure['status'], name: string): string {
  if (status === 'archived') return `Outlet “${name}” archived.`;
  return status === 'cancelled' ? `Close cancelled for “${name}”.` : `Outlet “${name}” is closing.`;
}
