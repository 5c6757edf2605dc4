/*
 * Keeps the devices of an outlet: registering, blocking and removing them, their policy, the codes
 * that bring one back, and the backups of work they haven't sent. A device is found by its outlet
 * and its own device id, and nearly every change goes through a partial write to its row. Removal
 * sets a date and leaves the row in place. Blocking and upload quarantine are states on that row,
 * so a device in either state can't be removed. Backups are kept per person and emptied when too
 * many pile up.
 */
import { randomInt, randomUUID } from 'node:crypto';
import { asMember, asWorker, atNamedOutlet } from '../../auth/access';
import { may } from '../../auth/roles';
import { blockedDevices, noteDevice } from '../../auth/session-devices';
import { deviceOverview } from '../../books/device-overview';
import { deviceRecord, findDevice, meetDevice, pushTokenId, registerDevice } from '../../books/devices';
import type { DeviceRow, Row } from '../../data/rows';
import { badRequest, conflict, notFound } from '../../http/errors';
import { asInput, type Input, oneOf, optionalName, optionalText, requiredName } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

/** Of one person at one outlet, for each kind. */
const MOST_BACKUPS = 10;
/**
 * Counted in characters of the metadata written as JSON, not in bytes.
 */
const LONGEST_METADATA = 4000;
/**
 * Stands in for an outlet that has stored no policy. The status route also takes its mode as the
 * measure: any other mode counts as an active policy.
 */
const DEFAULT_POLICY = { mode: 'open', unrestricted_role_keys: ['owner'] };
/** Without letters and digits that look alike. */
const CODE_LETTERS = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789';

/** Its row is all that holds it back: without it, its next call would make it known anew. */
const isHeld = (device: DeviceRow) => device.status === 'blocked' || Boolean(device.push_quarantined_at);

/** The devices of an outlet. */
export function deviceCalls(routes: Router, services: Services): void {
  const { store, now, connected } = services;
  // Enough for calls that any member makes about a device. Those that change somebody else's go
  // through managing, which asks for a right.
  const at = (call: Call) => asMember(services, call, String(call.params.storeId));

  const managing = (call: Call) => atNamedOutlet(services, call, 'devices:manage');

  function deviceOf(call: Call, storeId: string): DeviceRow {
    const device = findDevice(store, storeId, String(call.params.deviceId));
    if (!device) throw notFound('There is no such device.');
    return device;
  }

  // Hands over the id and the columns to change, nothing more. Callers rely on the rest of the row
  // staying as it was.
  const change = (device: DeviceRow, columns: Row) =>
    store.change({}, (write) => write.put('store_devices', { id: device.id, ...columns }));

  /** Written into the device's row, every minute of an open line would send all tills of the outlet to pull. */
  function seenNow<Shown extends Row>(storeId: string, device: Shown): Shown {
    // A device with an open line is shown as seen this moment. Any other keeps the time from its
    // record. Device ids are compared within the outlet, as the same id may be connected to
    // another one.
    const isHere = [...connected.values()].some((one) => one.storeId === storeId && one.deviceId === device.deviceId);
    return isHere ? { ...device, lastSeenAt: now().toISOString(), isOnline: true } : device;
  }

  const policyOf = (storeId: string): Row => store.get('device_policies', storeId) ?? DEFAULT_POLICY;

  routes.get('/stores/:storeId/devices', (call) => {
    const { outlet } = atNamedOutlet(services, call);
    const devices = store.ofOutlet('store_devices', outlet.id).filter((row) => !row.deleted_at);
    return { devices: devices.map((row) => seenNow(outlet.id, deviceRecord(store, row))) };
  });

  routes.get('/stores/:storeId/devices/overview', (call) => {
    const { outlet } = atNamedOutlet(services, call, ['devices:manage', 'agents:manage']);
    return { data: deviceOverview(store, outlet).map((device) => seenNow(outlet.id, device)) };
  });

  routes.post('/stores/:storeId/devices/register', (call) => {
    const { outlet, user, member, session } = at(call);
    const { body } = call;
    const deviceId = requiredName(body, 'deviceId');
    // Looked up before the registration below, which would make any device known.
    const known = findDevice(store, outlet.id, deviceId);
    const isFirst = !known;
    noteDevice(store, session, deviceId);
    // A till is used by many, and described by whoever brought it.
    const isTheirs = !known || known.registered_by === user.id || may(member, 'devices:manage');
    // Somebody else's description of a known device is ignored, and the device is just noted as
    // met. Setting is_auto to false takes a registered device out of reach of cleanup-auto.
    const device = isTheirs
      ? registerDevice(store, outlet.id, deviceId, user.id, { ...identityColumns(body), is_auto: false })
      : meetDevice(store, outlet.id, deviceId, user.id);
    // Counted after the registration, so the new device is included. The first device of an outlet
    // finds 1 and is a first activation. A second one finds 2, and a known one that registers
    // again isn't first.
    const active = store
      .ofOutlet('store_devices', outlet.id)
      .filter((row) => row.status === 'active' && !row.deleted_at);
    return {
      device: deviceRecord(store, device),
      firstTrustedActivation: isFirst && active.length === 1,
      activeTrustedCount: active.length,
    };
  });

  routes.get('/stores/:storeId/devices/:deviceId/status', (call) => {
    const { outlet } = at(call);
    // A device that isn't known yet is answered as active and authorized, not with an error.
    const device = findDevice(store, outlet.id, String(call.params.deviceId));
    const isBlocked = device?.status === 'blocked';
    return {
      status: device?.status ?? 'active',
      reason: isBlocked ? 'device_blocked' : null,
      isAuthorized: !isBlocked,
      isExempt: false,
      policyActive: policyOf(outlet.id).mode !== DEFAULT_POLICY.mode,
    };
  });

  routes.patch('/stores/:storeId/devices/:deviceId', (call) => {
    const { outlet } = managing(call);
    const device = deviceOf(call, outlet.id);
    const { status, currentDeviceId, allowed_store_ids: allowed } = call.body;
    // Compares with the id that the caller sends along, so that a manager doesn't lock themselves
    // out by mistake.
    if (status === 'blocked' && device.device_id === currentDeviceId) {
      throw conflict('You are using this device. Block it from another one.');
    }
    // A key that is missing from the body adds no column, so a change of status leaves the allowed
    // outlets alone, and the reverse.
    const changed = change(device, {
      ...(status !== undefined && { status: oneOf(call.body, 'status', ['active', 'blocked']) }),
      ...(Array.isArray(allowed) && { allowed_store_ids: allowed }),
    });
    return { device: deviceRecord(store, changed), firstTrustedActivation: false };
  });

  routes.put('/stores/:storeId/devices/:deviceId', (call) => {
    const { outlet } = managing(call);
    return deviceRecord(
      store,
      change(deviceOf(call, outlet.id), { device_name: requiredName(call.body, 'deviceName') }),
    );
  });

  routes.delete('/stores/:storeId/devices/:deviceId', (call) => {
    const { outlet } = managing(call);
    const device = deviceOf(call, outlet.id);
    if (isHeld(device))
      throw conflict('A removed device comes back as a new one. Unblock it and release its uploads first.');
    change(device, { deleted_at: now().toISOString() });
    return { ok: true };
  });

  routes.get('/stores/:storeId/devices/policy', (call) => policyOf(at(call).outlet.id));
  routes.patch('/stores/:storeId/devices/policy', (call) => {
    const { outlet } = managing(call);
    const { mode, unrestricted_role_keys: roles } = call.body;
    // Written over the current policy or the default. A first change that names a mode alone
    // therefore also stores the default roles.
    return store.change({}, (write) =>
      write.put('device_policies', {
        ...policyOf(outlet.id),
        store_id: outlet.id,
        ...(typeof mode === 'string' && { mode }),
        ...(Array.isArray(roles) && { unrestricted_role_keys: roles }),
      }),
    );
  });

  routes.post('/stores/:storeId/devices/cleanup-auto', (call) => {
    const { outlet } = managing(call);
    // Held devices are passed over without an error, where removing a single one would be refused.
    // The list is complete before the first change, so its length is the number removed.
    const auto = store
      .ofOutlet('store_devices', outlet.id)
      .filter((row) => row.is_auto && !row.deleted_at && !isHeld(row));
    for (const device of auto) change(device, { deleted_at: now().toISOString() });
    return { deleted: auto.length };
  });

  // A code moves a blocked or replaced device back into the outlet.
  const makeCode = (storeId: string, hours: number, deviceId?: string) => {
    // Eight characters out of 31 give about 850 billion codes. randomInt leaves out its upper
    // bound, so the index stays within the string. The code is also the row's id, which lets
    // reclaim fetch it directly.
    const code = Array.from({ length: 8 }, () => CODE_LETTERS[randomInt(CODE_LETTERS.length)]).join('');
    const expiresAt = new Date(now().getTime() + hours * 3_600_000).toISOString();
    store.change({}, (write) =>
      write.put('device_codes', { id: code, store_id: storeId, device_id: deviceId ?? null, expires_at: expiresAt }),
    );
    return { code, expiresAt };
  };
  routes.post('/stores/:storeId/devices/generate-code', (call) => {
    const { outlet } = managing(call);
    const hours = Number(call.body.expiresInHours ?? 24);
    // Text such as 'abc' becomes NaN and fails both comparisons, so the negated test refuses it as
    // well. A missing value has already become 24.
    if (!(hours > 0 && hours <= 168)) throw badRequest('expiresInHours lies between 1 and 168.');
    return makeCode(outlet.id, hours);
  });
  routes.post('/stores/:storeId/devices/:deviceId/generate-code', (call) => {
    const { outlet } = managing(call);
    // This code is tied to one device. Whoever redeems it takes on that device's id, whatever id
    // they send.
    return makeCode(outlet.id, 24, deviceOf(call, outlet.id).device_id);
  });

  routes.post('/stores/:storeId/devices/reclaim', (call) => {
    const { outlet, user, session } = at(call);
    const { body } = call;
    // Checked before the code is looked up, under the same key that a failure below is counted
    // against. Guesses thus add up per person, not per code.
    services.attempts.check(`reclaim:${user.id}`);
    // Codes are made of capitals, so one typed in small letters is found too.
    const code = store.get('device_codes', requiredName(body, 'code').toUpperCase());
    // Read before the change that lifts the blocks. Afterwards this list would come out empty.
    const blocked = blockedDevices(store, outlet.id, session);
    // Sent again after a lost answer, it is told the same. What was blocked since needs a new code.
    const isUnused = !code?.used_at || (code.used_by === session.id && blocked.length === 0);
    // A code that doesn't exist passes as unused, but it has no store_id and so fails here. The
    // expiry holds for a repeated request too.
    const isGood = code?.store_id === outlet.id && isUnused && Date.parse(String(code.expires_at)) > now().getTime();
    if (!code || !isGood) {
      services.attempts.failed(`reclaim:${user.id}`);
      throw badRequest('This code is wrong or has expired.', { code: 'invalid_code' });
    }
    const deviceId = typeof code.device_id === 'string' ? code.device_id : requiredName(body, 'deviceId');
    const device = store.change({ userId: user.id }, (write) => {
      write.put('device_codes', { id: code.id, used_at: now().toISOString(), used_by: session.id });
      // The phone may have had another name when it was blocked.
      for (const { id } of blocked) write.put('store_devices', { id, status: 'active' });
      // It keeps the name that its people know it by.
      const label = findDevice(store, outlet.id, deviceId)?.label ?? optionalName(body, 'label');
      // The label has to follow the spread. Otherwise the one in the body would replace the name
      // that the device already had.
      return registerDevice(store, outlet.id, deviceId, user.id, { ...identityColumns(body), label, status: 'active' });
    });
    return { identity: { deviceId, fingerprint: device.fingerprint, label: device.label } };
  });

  routes.post('/stores/:storeId/devices/:deviceId/quarantine-push', (call) => {
    const { outlet } = managing(call);
    const reason = optionalText(call.body, 'reason') ?? 'manual';
    // The time is what marks the quarantine, and isHeld tests it. The reason is for people to
    // read.
    change(deviceOf(call, outlet.id), { push_quarantined_at: now().toISOString(), push_quarantine_reason: reason });
    return { ok: true };
  });
  routes.post('/stores/:storeId/devices/:deviceId/release-push', (call) => {
    const { outlet } = managing(call);
    // Both columns are cleared together. From then on the device can be removed, unless it is also
    // blocked.
    change(deviceOf(call, outlet.id), { push_quarantined_at: null, push_quarantine_reason: null });
    return { ok: true };
  });

  routes.put('/stores/:storeId/devices/:deviceId/push-token', (call) => {
    const { outlet, user } = asWorker(services, call, String(call.params.storeId));
    const token = requiredName(call.body, 'push_token');
    // Formed from outlet, device and person, so a new token replaces that person's earlier one on
    // this device and leaves those of others alone.
    const id = pushTokenId(outlet, deviceOf(call, outlet.id).device_id, user.id);
    // Not on the device's row: that travels to every till with the snapshot.
    store.change({}, (write) => write.put('push_tokens', { id, merchant_id: outlet.merchant_id, token }));
    return { ok: true };
  });

  // Unsent work that a device keeps here in case it is lost. It holds tokens that speak for its authors, and anybody
  // can claim to be any device: so it is for whoever left it, and for the owner.
  const backupsOf = (call: Call): Row[] => {
    // Emptied backups still have a row, but without a pack, and are passed over. The newest comes
    // first, which the route below depends on.
    const { outlet, user, member } = asWorker(services, call, String(call.params.storeId));
    return store
      .ofOutlet('upload_backups', outlet.id)
      .filter((row) => row.pack && row.device_id === call.params.deviceId)
      .filter((row) => row.saved_by === user.id || member.role === 'owner')
      .sort((a, b) => String(b.updated_at).localeCompare(String(a.updated_at)));
  };
  // An owner is shown all that they can overwrite or delete: of each database that the device has had, the newest.
  routes.get('/stores/:storeId/devices/:deviceId/pending-upload-backup', (call) => {
    const packs = backupsOf(call).map((row) => row.pack);
    const databases = packs.map((pack) => asInput(pack).databaseId);
    // Keeps the first, and so the newest, pack of each database. For databases A, B, A the first
    // two stay: A's newest becomes pack and B's goes into earlier_packs. Packs that name no
    // database count as one. Without any backup, pack is undefined.
    const [pack, ...earlier] = packs.filter((_, index) => databases.indexOf(databases[index]) === index);
    return { pack, ...(earlier.length > 0 && { earlier_packs: earlier }) };
  });
  const keepUnsent = (call: Call) => {
    const { outlet, user } = at(call);
    // One backup per outlet, device and person: saving again overwrites one's own and leaves a
    // colleague's on the same till untouched.
    keepBackup('upload_backups', `${outlet.id}:${call.params.deviceId}:${user.id}`, call);
    return { ok: true };
  };
  routes.put('/stores/:storeId/devices/:deviceId/pending-upload-backup', keepUnsent, { large: true });
  routes.delete('/stores/:storeId/devices/:deviceId/pending-upload-backup', (call) => {
    // Empties the packs that the caller may see. For an owner these include what others have left
    // on the device.
    for (const { id } of backupsOf(call)) store.change({}, (write) => write.put('upload_backups', { id, pack: null }));
    return { ok: true };
  });
  const archive = (call: Call) => {
    // A fresh id for each archive, so a second reset doesn't overwrite the first.
    const id = randomUUID();
    keepBackup('reset_archives', id, call);
    return { ok: true, archive_id: id };
  };
  routes.post('/stores/:storeId/devices/:deviceId/server-reset-backup', archive, { large: true });

  function keepBackup(table: string, id: string, call: Call): void {
    const { outlet, user } = asWorker(services, call, String(call.params.storeId));
    const { pack } = call.body;
    if (pack === undefined) throw badRequest('pack is required.');
    const whose = { store_id: outlet.id, device_id: requiredName(call.params, 'deviceId'), saved_by: user.id };
    // Counts a person's packs at this outlet across all their devices. The one being written is
    // left out, so the nine newest others stay and make ten with it. Of twelve others, three are
    // emptied.
    const older = store
      .having(table, 'saved_by', user.id)
      .filter((row) => row.pack && row.id !== id && row.store_id === outlet.id)
      .sort((a, b) => String(b.updated_at).localeCompare(String(a.updated_at)))
      .slice(MOST_BACKUPS - 1);
    store.change({}, (write) => {
      for (const row of older) write.put(table, { id: row.id, pack: null });
      write.put(table, { ...whose, id, pack });
    });
  }
}

function identityColumns(body: Input): Row {
  const [fingerprint, label, platform_id] = ['fingerprint', 'label', 'platformId'].map((key) =>
    optionalName(body, key),
  );
  const metadata = asInput(body.metadata);
  const platform = optionalName(metadata, 'platform');
  if (JSON.stringify(metadata).length > LONGEST_METADATA) throw badRequest('A device is described in few words.');
  // Values that weren't given are left out instead of written as empty, so a short description
  // doesn't wipe out what the row already holds.
  return {
    ...(fingerprint && { fingerprint }),
    ...(label && { label }),
    ...(platform_id && { platform_id }),
    ...(platform && { platform }),
    ...(Object.keys(metadata).length > 0 && { metadata }),
  };
}
