/*
 * Registers the calls by which a device keeps in step with its outlet. Pushing, pulling and
 * counting are handed on to their own modules; the handshake, the heartbeat and the phone check
 * are answered here. The handshake tells a client whether its outlet is behind on the protocol and
 * who can act on that, and the upgrade call then writes the version that the next handshake reads.
 */
import { asMember, atNamedOutlet, atOutlet, callingDevice, openOutletId, signedIn } from '../../auth/access';
import { awaitsJob } from '../../auth/roles';
import { isActiveCustomer } from '../../books/customers/customers';
import { isPhoneLike } from '../../books/customers/phones';
import { healthOf } from '../../books/device-overview';
import type { StoreRow } from '../../data/rows';
import { badRequest, conflict, forbidden } from '../../http/errors';
import { optionalText, requiredText } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';
import { countsOf } from '../../sync/counts';
import { pull } from '../../sync/pull';
import { push } from '../../sync/push';

/** It goes into the copy of every till. */
const LONGEST_HEARTBEAT = 20_000;
/**
 * The handshake measures an outlet against this number, and the upgrade both demands it of the
 * client and writes it. Raising it makes every outlet with a lower number report as behind until
 * its owner upgrades.
 */
const STORE_PROTOCOL_VERSION = 2;

/** The `/sync` family: a device's work goes up, everybody else's comes down, and both sides check that they agree. */
export function syncCalls(routes: Router, services: Services): void {
  const { store, tokens, now } = services;

  // For calls that name no outlet in their path: the outlet is the one that is open for the
  // caller, who must be a member of it.
  const openOutlet = (call: Call) => asMember(services, call, openOutletId(services, call));

  routes.post('/sync/push', (call) => push(services, call), { large: true });
  routes.post('/sync/pull', (call) => pull(services, call));
  routes.get('/sync/counts', (call) => ({ server_counts: countsOf(store, atNamedOutlet(services, call).outlet) }));
  // Being signed in is enough here, as the answer depends on no outlet.
  routes.get('/sync/dataset', (call) => {
    signedIn(services, call);
    return { dataset: { label: null } };
  });

  routes.post('/sync/schema-handshake', (call) => {
    const { outlet, user, member } = openOutlet(call);
    callingDevice(services, call, outlet.id, user.id);
    const settings = store.get('store_settings', outlet.id);
    // An outlet without settings, or without a version in them, counts as 0 and therefore as
    // behind.
    const protocol = Number(settings?.store_protocol_version ?? 0);
    const isBehind = protocol < STORE_PROTOCOL_VERSION;
    // At version 0 an owner is told 'upgrade_outlet' and a cashier 'wait_for_owner', because the
    // upgrade call refuses everyone but the owner. At version 2 or above both get 'none'.
    const action = !isBehind ? 'none' : member.role === 'owner' ? 'upgrade_outlet' : 'wait_for_owner';
    return {
      recommended_action: action,
      device_action: action,
      health_reasons: isBehind
        ? [{ code: 'outlet_protocol_behind', message: 'This outlet needs an upgrade by its owner.', detail: null }]
        : [],
      client: { drift: null, client_shape_version: optionalText(call.body, 'client_shape_version') ?? null },
      drift_from_lock: null,
      sync_features: { oplog_changefeed: true, sales_native_oplog: true },
      stock_authority: settings?.stock_authority ?? 'legacy',
      store_protocol_version: protocol,
      min_client_schema_version: null,
      min_client_shape_version: null,
      required_shape_version: null,
      required_shape: {},
      outbox_author_token: tokens.outboxAuthor(outlet.id, user.id),
    };
  });

  routes.post('/sync/health/heartbeat', (call) => {
    const { outlet, user, member } = openOutlet(call);
    const device = callingDevice(services, call, outlet.id, user.id);
    // The length is that of the body written out again as JSON, in characters and not in bytes.
    // Exactly 20,000 still passes.
    if (JSON.stringify(call.body).length > LONGEST_HEARTBEAT) throw badRequest('A heartbeat is short.');
    // Without a known device, or for a member who still awaits a job, nothing is stored, yet the
    // answer is the same ok.
    if (device && !awaitsJob(member)) {
      const at = now().toISOString();
      const health = healthOf(device, { ...call.body }, at);
      store.change({}, (write) => write.put('store_devices', { id: device.id, last_seen_at: at, health }));
    }
    return { ok: true };
  });

  routes.post('/sync/customers/check-phone', (call) => {
    const outletId = requiredText(call.body, 'store_id');
    atOutlet(services, call, outletId);
    // `isPhoneLike` gives back a test for this one number, which is then applied to each
    // customer's phone.
    const isWanted = isPhoneLike(requiredText(call.body, 'phone'), store, outletId);
    const kind = optionalText(call.body, 'kind') ?? 'person';
    // A number is taken only by an active customer of the same kind, so a person and a business
    // may share one. The excluded id lets a customer who is being edited keep their own number.
    const taken = store
      .ofOutlet('customers', outletId)
      .some(
        (row) =>
          row.id !== call.body.exclude_customer_id &&
          isActiveCustomer(row) &&
          isWanted(row.phone) &&
          (row.party_type === 'business') === (kind === 'business'),
      );
    if (taken) throw conflict('A customer with this phone number already exists.', { code: 'PHONE_CONFLICT' });
    return { available: true };
  });

  routes.post('/stores/:storeId/protocol/upgrade', (call) => {
    const { outlet, member } = atOutlet(services, call, String(call.params.storeId));
    if (member.role !== 'owner')
      throw forbidden('Only the owner can upgrade an outlet.', { permission: 'settings:update' });
    // A client that can handle no more than version 1 is refused before anything is written, since
    // it could not work with the outlet afterwards.
    if (Number(call.body.max_store_protocol_version) < STORE_PROTOCOL_VERSION) {
      throw conflict('Update the application first.', { reason: 'store_protocol_update_required' });
    }
    upgrade(outlet);
    return { upgrade_committed: true, store_protocol_version: STORE_PROTOCOL_VERSION };
  });

  // Version and stock authority go into one write, so that no handshake sees the new version with
  // the old authority. A second upgrade writes the same values again.
  function upgrade(outlet: StoreRow): void {
    store.change({}, (write) =>
      write.put('store_settings', {
        store_id: outlet.id,
        store_protocol_version: STORE_PROTOCOL_VERSION,
        stock_authority: 'balances_v1',
      }),
    );
  }
}
