/*
 * Downloads the full data of one outlet and rejects what is incomplete, while the old database is
 * still in place. The payload is kept whole, so installSnapshots can later work without a network.
 * The small helpers word the progress of both stages.
 */
import { authService } from '@/services/access/auth';
import { syncService } from '@/services/sync/outbox';
import { type BootstrapPayload, normalizeBootstrapPayload, storeService } from '@/services/sync/store';

export interface Outlet {
  id: string;
  name?: string | null;
}

export interface Snapshot extends Outlet {
  payload: BootstrapPayload;
}

export type Progress = (line: string) => void;

export const outletName = (outlet: Outlet | undefined): string => outlet?.name?.trim() || 'this shop';

export function shopProgress(verb: 'Downloading' | 'Installing', outlet: Outlet, index: number, count: number): string {
  const line = `${verb} ${outletName(outlet)}.`;
  // Counts the outlet in hand: of 3, index 0 gives "3 shops left" and index 2 gives "1 shop left".
  // A single outlet gets no count.
  const left = count - index;
  return count <= 1 ? line : `${line} ${left === 1 ? '1 shop' : `${left} shops`} left.`;
}

export async function downloadSnapshot({ id, name }: Outlet): Promise<Snapshot> {
  await authService.ensureActiveServerSession();
  // A database that can't be read has nothing to return. What becomes of it is decided before the wipe.
  if (await syncService.hasSentChanges().catch(() => false)) await storeService.returnLostWork(id);
  const payload = normalizeBootstrapPayload((await storeService.fetchBootstrapEnvelope(id)).payload ?? {});
  // The id must match, version or etag must be there, and the watermark must be digits only:
  // '1042' passes, '12a' or none does not.
  const isWhole =
    payload.store?.id === id && (payload.version || payload.etag) && /^\d+$/.test(payload.oplog_watermark ?? '');
  if (!isWhole) throw new Error('The server download is incomplete. This device has not been reset.');
  return { id, name, payload };
}
