/*
 * Lists an organisation's jobs and micro roles, and keeps its role packs, which bundle micro roles
 * under a name. Each call first resolves the caller at the organisation in the path, and every
 * change asks for the right to manage roles. Creating, editing and deleting all end in the same
 * save, which writes the pack and renews its holders within one store change.
 */
import { randomUUID } from 'node:crypto';
import { JOB_BLURBS, JOB_LABELS } from '../../../src/lib/access/job-roles';
import { type AtOutlet, atMerchant } from '../../auth/access';
import { isMicroRole, microRoleRecords, rightsOfMicroRole } from '../../auth/micro-roles';
import { JOB_KEYS, may } from '../../auth/roles';
import { packRecord, packsOf, renewHolders, roleIdsOf } from '../../books/role-packs';
import type { Row } from '../../data/rows';
import { badRequest, forbidden, notFound } from '../../http/errors';
import { optionalText, requiredText, textList } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

/** An organisation's jobs, and the bundles of rights that it stacks on top of them. */
export function rolePackCalls(routes: Router, services: Services): void {
  const { store } = services;
  const reading = (call: Call) => atMerchant(services, call, ['roles:manage', 'staff:update']).outlet.merchant_id;
  const managing = (call: Call) => atMerchant(services, call, 'roles:manage');

  function packOf(call: Call, { outlet: { merchant_id: merchantId } }: AtOutlet): Row {
    // Searched only among this organisation's packs, so the id of another organisation's pack is
    // answered like an unknown one.
    const pack = packsOf(store, merchantId).find((row) => row.id === call.params.packId);
    if (!pack) throw notFound('There is no such role pack.');
    return pack;
  }

  /** The whole pack goes out to its holders, so its author must hold all that is put into it. */
  function roleIdsFrom(call: Call, { member }: AtOutlet, known: readonly string[] = []): string[] {
    const ids = [...new Set(textList(call.body, 'role_ids'))];
    // An empty list is refused too, so a pack can't be emptied this way; it has to be deleted.
    if (ids.length === 0 || !ids.every(isMicroRole)) throw badRequest('Choose what this pack allows.');
    // Only additions are held against the author's own rights. When a pack of a and b becomes a
    // and c, just c is checked, so an author who lacks a can still edit the pack. A new pack has
    // nothing known, and all of it is checked.
    const added = ids.filter((id) => !known.includes(id));
    const lacking = added.flatMap(rightsOfMicroRole).find((right) => !may(member, right));
    if (lacking) throw forbidden('You can only give what you may do yourself.', { permission: lacking });
    return ids;
  }

  function save({ user }: AtOutlet, pack: Row): { pack: Row } {
    return store.change({ userId: user.id }, (write) => {
      const saved = write.put('merchant_role_packs', pack);
      // Takes the saved row, so it has to follow the write. Without it, holders would not be
      // renewed after a change of the pack.
      renewHolders(write, store, saved);
      return { pack: packRecord(saved) };
    });
  }

  routes.get('/merchants/:merchantId/roles', (call) => {
    reading(call);
    // The order of JOB_KEYS becomes sort_order, starting at 0. A job without a label shows its
    // key.
    const jobs = JOB_KEYS.map((key, index) => ({
      id: key,
      role_key: key,
      display_name: JOB_LABELS[key] ?? key,
      description: JOB_BLURBS[key] ?? null,
      role_kind: 'job',
      sort_order: index,
    }));
    return { roles: [...jobs, ...microRoleRecords()] };
  });

  routes.get('/merchants/:merchantId/role-packs', (call) => ({ packs: packsOf(store, reading(call)).map(packRecord) }));

  routes.post('/merchants/:merchantId/role-packs', (call) => {
    const at = managing(call);
    return save(at, {
      id: randomUUID(),
      merchant_id: at.outlet.merchant_id,
      name: requiredText(call.body, 'name'),
      description: optionalText(call.body, 'description') ?? null,
      role_ids: roleIdsFrom(call, at),
    });
  });

  routes.patch('/merchants/:merchantId/role-packs/:packId', (call) => {
    const at = managing(call);
    const { body } = call;
    // A field that is missing from the body keeps its value, because spreading false adds nothing.
    // The role ids can't be changed here, as they need the check in roleIdsFrom.
    return save(at, {
      ...packOf(call, at),
      ...('name' in body && { name: requiredText(body, 'name') }),
      ...('description' in body && { description: optionalText(body, 'description') ?? null }),
    });
  });

  routes.put('/merchants/:merchantId/role-packs/:packId/items', (call) => {
    const at = managing(call);
    const pack = packOf(call, at);
    // The pack's present ids go in as known, which limits the check of rights to what is new.
    return save(at, { ...pack, role_ids: roleIdsFrom(call, at, roleIdsOf(pack)) });
  });

  routes.delete('/merchants/:merchantId/role-packs/:packId', (call) => {
    const at = managing(call);
    // Goes through save like any other change, so that the holders are renewed on a deletion as
    // well.
    save(at, { ...packOf(call, at), deleted_at: services.now().toISOString() });
    return { ok: true };
  });
}
