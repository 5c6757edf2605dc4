/*
 * Turns a queued change and the conflict it met into a new payload based on the server's row.
 * Stock movements are added again to the server's figure; visits take the server's fields, plus
 * the local end where that came first. Both merges return new objects, take over the server's
 * version if it has one, and leave a conflict_hint that names the strategy used.
 */
import { isEndedVisitStatus } from '@/lib/field/visit-status';
import { isRecord } from '@/lib/values/guards';
import type { ServerRow } from '@/lib/values/server-row';
import type { QueuePayload } from '../outbox/queue-payload';
import type { PushConflict } from '../push/push-result';
import { parseQueueTimestampMs } from './membership-loss';

// Version conflicts that settle themselves, because what the person did still makes sense on the newer record.

const STOCK_FIGURES = [
  'quantity_after',
  'quantity_base',
  'quantity',
  'current_quantity',
  'stock_quantity',
  'location_quantity',
];

/** The same movement from the server's figure on; null when either side names no usable figure. */
export function mergeInventoryConflict(payload: QueuePayload | null, conflict: PushConflict): QueuePayload | null {
  const delta = toNumber(payload?.quantity_change ?? payload?.delta);
  const before = toNumber(serverQuantity(conflict.server ?? {}));
  // Compared with null because 0 is a usable figure: a movement of -2 on a stock of 0 still
  // merges, to -2.
  if (!payload || delta === null || before === null) return null;
  return {
    ...payload,
    quantity_before: before,
    quantity_after: before + delta,
    version: conflict.server?.version ?? payload.version,
    merged_from_conflict: true,
    conflict_hint: { strategy: 'merge_delta', server: conflict.server, delta, message: conflict.message },
  };
}

function serverQuantity(server: ServerRow): unknown {
  // The order of the list decides: the first figure that isn't null or undefined wins, and the
  // nested balance is read only when none is found.
  const named = STOCK_FIGURES.map((key) => server[key]).find((value) => value != null);
  const balance = server.server_location_balance;
  return named ?? (isRecord(balance) ? balance.quantity_base : null);
}

function toNumber(value: unknown): number | null {
  // An empty text is turned away first, since Number('') is 0 and would pass for an empty stock.
  if ((typeof value !== 'number' && typeof value !== 'string') || value === '') return null;
  return Number.isFinite(Number(value)) ? Number(value) : null;
}

/** Whoever ended the visit first was there. */
export function localVisitEndWins(localVisit: ServerRow, serverVisit: ServerRow): boolean {
  const endedHere = parseQueueTimestampMs(localVisit.ended_at);
  if (!isEndedVisitStatus(localVisit.status) || endedHere === null) return false;
  const endedThere = parseQueueTimestampMs(serverVisit.ended_at);
  // Strictly earlier, so on equal times the server's end stays. A server visit without an ended
  // status or a readable time loses to any valid local end.
  return !isEndedVisitStatus(serverVisit.status) || endedThere === null || endedHere < endedThere;
}

/** The server's visit, with the end that was recorded here where that one wins. */
export function mergeAgentVisitConflict(payload: QueuePayload | null, conflict: PushConflict): QueuePayload | null {
  if (!payload) return null;
  const { server, client, message } = conflict;
  // Without a server row the payload itself is the base, and it leaves below with the
  // prefer_server hint.
  const base = { ...(server ?? payload), version: server?.version ?? payload.version };
  const hint = { server, client, message };
  if (!server || !localVisitEndWins(payload, server)) {
    return { ...base, conflict_hint: { strategy: 'prefer_server', ...hint } };
  }
  // The end is taken as a whole: coordinates or a reason missing here become null, so the server's
  // never mix with the local end. Notes are the exception, as blank ones leave the server's in
  // place.
  return {
    ...base,
    status: payload.status,
    ended_at: payload.ended_at,
    end_latitude: payload.end_latitude ?? null,
    end_longitude: payload.end_longitude ?? null,
    unproductive_reason: payload.unproductive_reason ?? null,
    ...(typeof payload.notes === 'string' && payload.notes.trim() && { notes: payload.notes }),
    updated_at: laterTime(payload.updated_at, server.updated_at),
    conflict_hint: { strategy: 'prefer_local_end', ...hint },
  };
}

function laterTime(local: unknown, server: unknown): unknown {
  const [here, there] = [parseQueueTimestampMs(local), parseQueueTimestampMs(server)];
  // Local 10:00 against the server's 10:05 gives 10:05, so an earlier end doesn't set updated_at
  // back. If neither time can be read, the server's value is preferred unless it is null or
  // undefined.
  return here !== null && (there === null || here > there) ? local : (server ?? local);
}
