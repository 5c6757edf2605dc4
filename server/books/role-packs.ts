import { isMicroRole, microRoleRecords, rightsOfMicroRole } from '../auth/micro-roles';
import type { MemberRow, Row } from '../data/rows';
import type { Store, Writer } from '../data/store';
import { asInput } from '../http/input';
import { nextRights } from './past-access';

export const packsOf = (store: Store, merchantId: string): Row[] =>
  store.all('merchant_role_packs').filter((pack) => pack.merchant_id === merchantId && !pack.deleted_at);

export const roleIdsOf = (pack: Row): string[] =>
  Array.isArray(pack.role_ids) ? pack.role_ids.map(String).filter(isMicroRole) : [];

export const rightsOfPack = (pack: Row): string[] => [...new Set(roleIdsOf(pack).flatMap(rightsOfMicroRole))];

/** As devices read it, with its micro-roles. */
export function packRecord(pack: Row): Row {
  const ids = roleIdsOf(pack);
  const items = microRoleRecords().filter(({ id }) => ids.includes(id));
  return { id: pack.id, name: pack.name, description: pack.description ?? null, items };
}

export const packIdsOf = (member: Row): string[] =>
  (Array.isArray(member.packs) ? member.packs : []).flatMap((pack) =>
    typeof pack === 'object' && pack && !Array.isArray(pack) ? [String(pack.id)] : [],
  );

/** The columns by which a member carries packs: what they are called, and what they add to the job. */
export function packColumns(packs: readonly Row[]): Row {
  const rights = [...new Set(packs.flatMap(rightsOfPack))];
  return {
    packs: packs.map(({ id, name }) => ({ id, name })),
    pack_rights: rights,
    // The one of the two that colleagues' devices keep.
    permissions: Object.fromEntries(rights.map((right) => [right, true])),
  };
}

const heldBy = (member: Row, packs: readonly Row[]): Row[] => {
  const ids = packIdsOf(member);
  return packs.filter((pack) => ids.includes(String(pack.id)));
};

function renew(write: Writer, store: Store, member: MemberRow, packs: readonly Row[]): void {
  const columns = packColumns(heldBy(member, packs));
  write.put('store_members', { id: member.id, ...columns, ...nextRights(write, store, member) });
}

/** After a pack has changed or gone, everybody who holds it has what it says now, and their devices hear of it. */
export function renewHolders(write: Writer, store: Store, changed: Row): void {
  const packs = packsOf(store, String(changed.merchant_id));
  const holders = store.all('store_members').filter((member) => heldBy(member, [changed]).length > 0);
  for (const member of holders) renew(write, store, member, packs);
}

/** Members keep what their packs allowed when these were given. By a later release they may allow something else. */
export function renewEarlierHolders(store: Store): void {
  const packs = store.all('merchant_role_packs').filter((pack) => !pack.deleted_at);
  const outdated = store.all('store_members').filter((member) => {
    const held = heldBy(member, packs);
    const rights = sortedText(packColumns(held).pack_rights);
    const kept = [member.pack_rights, Object.keys(asInput(member.permissions))];
    return held.length > 0 && kept.some((had) => sortedText(had) !== rights);
  });
  if (outdated.length > 0) {
    store.change({}, (write) => {
      for (const member of outdated) renew(write, store, member, packs);
    });
  }
}

const sortedText = (rights: unknown): string => (Array.isArray(rights) ? [...rights].sort().join() : '');
