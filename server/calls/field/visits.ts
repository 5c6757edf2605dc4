/*
 * Lists the visits that sales reps make to customers and ends them, for outlets that do not sell
 * to shoppers only. Each call enters through atFieldOutlet, which checks the right first and the
 * kind of outlet second. What a caller may see or end then depends on mayForceEnd: without it, a
 * member is kept to their own visits. Visits leave through named, which adds the names of customer
 * and rep.
 */
import {
  SALES_REPS_OUTLET_UNAVAILABLE_CODE,
  SALES_REPS_OUTLET_UNAVAILABLE_COPY,
} from '../../../src/lib/access/device-access';
import { resolveStoreAudience } from '../../../src/lib/settings/store-audience';
import { type AtOutlet, atNamedOutlet, ownRow, type Right } from '../../auth/access';
import { FORCE_END_RIGHTS, isStillRunning, isVisitOver, mayForceEnd } from '../../books/field/visits';
import type { Row } from '../../data/rows';
import { forbidden } from '../../http/errors';
import { optionalNumber, optionalText, optionalTime } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

const MOST_VISITS = 200;

/** The door of every call about work in the field, which shops that sell to shoppers only don't have. */
export function atFieldOutlet(services: Services, call: Call, right: Right): AtOutlet {
  const at = atNamedOutlet(services, call, right);
  if (resolveStoreAudience(at.outlet.target) !== 'b2c') return at;
  throw forbidden(SALES_REPS_OUTLET_UNAVAILABLE_COPY, { code: SALES_REPS_OUTLET_UNAVAILABLE_CODE });
}

export function visitCalls(routes: Router, services: Services): void {
  const { store, now } = services;

  // Names are looked up when answering. A missing customer, or a rep with neither first nor last
  // name, gives null.
  const named = (visit: Row): Row => {
    const rep = store.get('users', String(visit.agent_user_id));
    return {
      ...visit,
      customer_name: store.get('customers', String(visit.customer_id))?.name ?? null,
      agent_name: [rep?.first_name, rep?.last_name].filter(Boolean).join(' ') || null,
    };
  };

  // A list of one rep's visits says whose they are: it tells nothing of the others.
  routes.get('/stores/:storeId/agent-visits', (call) => {
    const { outlet, user, member } = atFieldOutlet(services, call, ['visits:read', ...FORCE_END_RIGHTS]);
    // A missing, zero or unreadable limit becomes 200. The slice below keeps the rest between 1
    // and 200: 500 gives 200, -5 gives 1.
    const [status, limit] = [call.query.get('status'), Number(call.query.get('limit')) || MOST_VISITS];
    const isOwnOnly = !mayForceEnd(member);
    // Narrowing to the caller's own visits comes before the slice; the other way round,
    // colleagues' newer visits would use up the limit.
    const data = store
      .ofOutlet('agent_visits', outlet.id)
      .filter((visit) => !visit.deleted_at && (!status || visit.status === status))
      .filter((visit) => !isOwnOnly || visit.agent_user_id === user.id)
      .sort((a, b) => String(b.started_at).localeCompare(String(a.started_at)))
      .slice(0, Math.min(MOST_VISITS, Math.max(1, limit)))
      .map(named);
    return { data, ...(isOwnOnly && { agent_user_id: user.id }) };
  });

  // The same end also waits in the device's outbox, which then changes nothing.
  routes.post('/stores/:storeId/agent-visits/:id/end', (call) => {
    const { outlet, user, member } = atFieldOutlet(services, call, ['visits:create', ...FORCE_END_RIGHTS]);
    const visit = ownRow(store, outlet, 'agent_visits', call.params.id, 'visit');
    if (visit.agent_user_id !== user.id && !mayForceEnd(member))
      throw forbidden('You can only end your own visits', { code: 'FORBIDDEN' });
    const { body } = call;
    const endedAt = optionalTime(body, 'ended_at') ?? now().toISOString();
    const repId = visit.agent_user_id;
    // Asked only when someone else ends the visit. If the rep still counts as being at work on it,
    // the visit stays as it is; a rep's own end is not held back by this.
    const goesOn = repId !== user.id && isStillRunning(store, outlet, { repId, begunAt: visit.started_at, endedAt });
    // A visit that is over is answered unchanged, so a repeated end keeps the first end time and
    // notes.
    if (isVisitOver(visit) || goesOn) return { data: named(visit) };
    // Without an end position the start position is used, and without new notes the old ones stay.
    // An unproductive_reason that is not given becomes null.
    const ended = store.change({ userId: user.id }, (write) =>
      write.put('agent_visits', {
        id: String(visit.id),
        status: 'ended',
        ended_at: endedAt,
        end_latitude: optionalNumber(body, 'end_latitude', { min: -90, max: 90 }) ?? visit.start_latitude,
        end_longitude: optionalNumber(body, 'end_longitude', { min: -180, max: 180 }) ?? visit.start_longitude,
        notes: optionalText(body, 'notes') ?? visit.notes,
        unproductive_reason: optionalText(body, 'unproductive_reason') ?? null,
      }),
    );
    return { data: named(ended) };
  });
}
