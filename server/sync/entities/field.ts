import { may } from '../../auth/roles';
import { isClosedCount, recordVanCount } from '../../books/field/van-counts';
import { vanOf } from '../../books/field/vans';
import {
  closeOtherDays,
  FORCE_END_RIGHTS,
  hasRecords,
  isGuessedEnd,
  isMidnightEnd,
  isStillRunning,
  isVisitOver,
  mayForceEnd,
  takesDay,
} from '../../books/field/visits';
import type { Row } from '../../data/rows';
import { asInput, optionalText, optionalTime, requiredNumber } from '../../http/input';
import { type Books, type Entity, momentOf, type Operation, Refused } from '../operation';
import { denied } from '../rights';
import { columnsOf, refuseForeignRow, rowOf } from '../rules';
import { withKnownCustomer } from './customers';

const NAMES = ['customer_name', 'agent_name', 'sale_count', 'sale_total_cents'];

const VISITING = 'visits:create';

/** All that somebody else may say of a rep's visit or day: how it ended. */
const END_COLUMN = /^(status|notes|unproductive_reason|end(ed)?_.*|checkout_.*)$/;

/** The stored row of a rep's own record. Others may only end it, with the right to or at midnight. */
function recordOf(
  table: string,
  operation: Operation,
  books: Books,
  [begun, ended]: readonly [begun: string, ended: string],
): { known: Row | undefined; said: Row; repId: string; goesOn?: boolean } {
  const { payload, author, member, outlet, kind, entityId: id } = operation;
  refuseForeignRow(table, id, operation, books);
  const known = rowOf(table, id, operation, books);
  const repId = String(known?.agent_user_id ?? payload.agent_user_id ?? author.id);
  const columns = withKnownCustomer(columnsOf(payload, NAMES), operation, books);
  const own = { id, store_id: outlet.id, agent_user_id: repId };
  if (repId === author.id) {
    if (!may(member, VISITING)) throw denied(VISITING);
    return { known, repId, said: { ...columns, ...own } };
  }

  const endedAt = payload[ended];
  const isEnd = kind !== 'delete' && endedAt && (payload.status === 'ended' || payload.status === 'checked_out');
  const isPastMidnight =
    isMidnightEnd(books.store, outlet, known?.[begun], endedAt) && String(endedAt) <= books.store.now().toISOString();
  if (!known || !isEnd || !(mayForceEnd(member) || isPastMidnight)) throw denied('agents:manage');
  const end = Object.fromEntries(Object.entries(columns).filter(([column]) => END_COLUMN.test(column)));
  const goesOn = isStillRunning(books.store, outlet, { repId, begunAt: known[begun], endedAt });
  return { known, repId, said: { ...end, ...own }, goesOn };
}

/**
 * A visit begins once and ends once: what comes after its end changes nothing, and is no conflict. Only midnight's guess
 * gives way to the rep's own end, which may come from a phone that was offline until the next day.
 */
const visits: Entity = {
  permission: () => [VISITING, ...FORCE_END_RIGHTS],
  apply(operation, books) {
    const { store, write } = books;
    const { entityId: id, kind, queuedAt, outlet, author } = operation;
    const { known, said, repId, goesOn } = recordOf('agent_visits', operation, books, ['started_at', 'ended_at']);
    if (goesOn) return { row: known };
    if (kind === 'delete') {
      if (!known || known.deleted_at) return {};
      // Nobody edits it any more, so its version stays as all devices have it.
      if (!hasRecords(store, id)) return { row: write.derive('agent_visits', { id, deleted_at: queuedAt }) };
      // Another phone recorded something on the visit that this one took for blank.
      return {
        row: isVisitOver(known) ? known : write.put('agent_visits', { id, status: 'ended', ended_at: queuedAt }),
      };
    }
    const isOwnEnd = repId === author.id && said.status === 'ended';
    if (known && isVisitOver(known) && !(isOwnEnd && isGuessedEnd(store, outlet, known, said))) return { row: known };
    if (said.status !== 'active' && said.status !== 'ended')
      throw new Refused('INVALID_STATUS', 'A visit is active or ended.', { retryable: false });
    return { row: write.put('agent_visits', said) };
  },
};

const days: Entity = {
  permission: () => [VISITING, ...FORCE_END_RIGHTS],
  apply(operation, books) {
    const { store, write } = books;
    const { entityId: id, kind, queuedAt, outlet } = operation;
    const times = ['checkin_at', 'checkout_at'] as const;
    const { known, said, repId, goesOn } = recordOf('agent_duty_sessions', operation, books, times);
    if (goesOn) return { row: known };
    if (kind === 'delete' || (said.status !== 'open' && said.status !== 'checked_out'))
      throw new Refused('INVALID_STATUS', 'A day is open or checked out.', { retryable: false });
    // A day's start that failed on its way comes after its end.
    if (known && (kind === 'create' || !takesDay(known, said))) return { row: known };
    // By this clock, whatever date the phone had: by that a day is told from a forgotten one.
    write.put('agent_duty_sessions', { ...said, ...(!known && { created_at: queuedAt }) });
    const closed = closeOtherDays(write, store, outlet, repId);
    return { row: store.get('agent_duty_sessions', id), closed_sessions: closed.filter((day) => day.id !== id) };
  },
};

const activities: Entity = {
  permission: () => VISITING,
  apply(operation, books) {
    const { known, said } = recordOf('agent_visit_activities', operation, books, ['created_at', 'deleted_at']);
    return { row: known ?? books.write.put('agent_visit_activities', said) };
  },
};

/** A rep's own count of their van. What a manager makes of it, and a settlement, go by calls. */
const vanCounts: Entity = {
  permission: () => VISITING,
  apply(operation, books) {
    const { payload, author, outlet, entityId: id } = operation;
    const { store, write } = books;
    refuseForeignRow('van_settlements', id, operation, books);
    const known = rowOf('van_settlements', id, operation, books);
    const isOwn = (known?.rep_user_id ?? payload.rep_user_id ?? author.id) === author.id;
    if (!isOwn || operation.kind !== 'create') {
      throw new Refused('PERMISSION_DENIED', 'Only the sales rep counts their van.', { reason: 'permission_denied' });
    }
    // The rep counted once more while it was being approved. The phone hears how it ended.
    if (known && isClosedCount(known)) return { row: known };
    const cutoff = momentOf(optionalTime(payload, 'count_cutoff'), operation);
    const vanId = String(payload.location_id ?? vanOf(store, outlet.id, author.id)?.id);
    refuseForeignRow('inventory_locations', vanId, operation, books);
    const counted = asInput(payload.counted_by_product);
    const products = Object.keys(counted).filter((productId) => rowOf('products', productId, operation, books));
    const row = recordVanCount(write, store, {
      id,
      storeId: outlet.id,
      locationId: vanId,
      repUserId: author.id,
      cutoff,
      queuedAt: operation.queuedAt,
      isVanLost: store.get('inventory_locations', vanId)?.assigned_user_id !== author.id,
      cashCountedCents: Math.round(requiredNumber(payload, 'cash_counted_cents', { min: 0 })),
      counted: new Map(products.map((productId) => [productId, requiredNumber(counted, productId, { min: 0 })])),
      notes: optionalText(payload, 'notes') ?? null,
    });
    return { row };
  },
};

export const FIELD: Record<string, Entity> = {
  agent_visits: visits,
  agent_duty_sessions: days,
  agent_visit_activities: activities,
  van_settlements: vanCounts,
};
