import { isSqliteBusyError } from '@/db/db-turn';
import { messageOr } from '@/lib/values/error-message';

export const OUTLET_OPEN_BUSY_HINT =
  'This device is still finishing a save. We reset the local connection — tap the outlet again. Your outlets are on the server.';

/** What to say about an outlet that didn't open. When the database was busy, the caller resets it first. */
export function outletOpenFailure(error: unknown): { message: string; isBusy: boolean } {
  if (isSqliteBusyError(error)) return { message: OUTLET_OPEN_BUSY_HINT, isBusy: true };
  return { message: messageOr(error, 'Could not open outlet'), isBusy: false };
}

/** Whether the data is on this device makes no difference: only the person's own wish brings a new download. */
export function shouldForceOutletDownload({ userRequestedRefresh }: { userRequestedRefresh?: boolean }): boolean {
  return userRequestedRefresh === true;
}
