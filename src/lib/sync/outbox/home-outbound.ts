import { normalizeId } from '@/lib/ids/normalize-id';
import type { OutboxEntry, OutboxStatus } from './outbox-row';
import { type OwnedRow, queuedRowOwnerStoreId, queuedRowOwnerUserId } from './row-owner';

// Which unsent changes the home screen lists, and what it says beside each.

export interface HomeOutboundView {
  openStoreId: string;
  /** The outlet that this device syncs now. */
  syncStoreId: string | null;
  /** Everybody's changes at the outlet, or only the viewer's own. */
  visibility: 'store' | 'own';
  viewerUserId?: string | null;
}

type ListedRow = Pick<
  OutboxEntry,
  'entity_type' | 'entity_id' | 'payload' | 'created_by_user_id' | 'retry_policy_reason'
>;

/** A change that names no outlet belongs to the one that syncs. */
export const outletOfChange = (row: OwnedRow, syncStoreId: string | null): string | null =>
  queuedRowOwnerStoreId(row) ?? normalizeId(syncStoreId);

/** `willUpload` says whether the outbox will still send the row. */
export function homeOutboundVisible(row: ListedRow, willUpload: boolean, view: HomeOutboundView): boolean {
  const openStoreId = normalizeId(view.openStoreId);
  if (!openStoreId) return false;
  if (row.retry_policy_reason === 'store_session_mismatch' && !willUpload) return false;
  if (outletOfChange(row, view.syncStoreId) !== openStoreId) return false;
  if (view.visibility === 'store') return true;
  const viewerId = normalizeId(view.viewerUserId);
  return viewerId !== null && queuedRowOwnerUserId(row) === viewerId;
}

export type HomeOutboundState = 'waiting' | 'uploading' | 'failed' | 'stopped';

export const HOME_OUTBOUND_STATE_LABEL: Readonly<Record<HomeOutboundState, string>> = {
  waiting: 'Waiting',
  uploading: 'Uploading',
  failed: "Couldn't send",
  stopped: 'Held',
};

export function homeOutboundRowState(row: { syncStatus: OutboxStatus; willUpload: boolean }): HomeOutboundState {
  if (row.syncStatus === 'processing') return 'uploading';
  if (row.syncStatus === 'failed') return 'failed';
  return row.syncStatus === 'pending' && row.willUpload ? 'waiting' : 'stopped';
}
