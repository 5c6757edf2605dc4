import { isMicroRole, microRoleRecords, rightsOfMicroRole } from '../auth/micro-roles';
import type { Row } from '../data/rows';
import type { Store, Writer } from '../data/store';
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
export const packColumns = (packs: readonly Row[]): Row => ({
  packs: packs.map(({ id, name }) => ({ id, name })),
  pack_rights: [...new Set(packs.flatMap(rightsOfPack))],
});

/** After a pack has changed or gone, everybody who holds it has what it says now, and their devices hear of it. */
export function renewHolders(write: Writer, store: Store, changed: Row): void {
  const packs = packsOf(store, String(changed.merchant_id));
  const holders = store.all('store_members').filter((member) => packIdsOf(member).includes(String(changed.id)));
  for (const member of holders) {
    const held = packs.filter((pack) => packIdsOf(member).includes(String(pack.id)));
    write.put('store_members', { id: member.id, ...packColumns(held), ...nextRights(write, store, member) });
  }
}
