import { isSame } from '../../values/changes';
import { parseQueuePayload } from '../outbox/queue-payload';

/**
 * A product update travels as a patch: the product's fields, and in `changed_fields` the names of those the person
 * changed. When the server's product is newer, only these are laid over it.
 */
const NEVER_COUNTED = new Set(['id', 'stock_quantity', 'updated_at', 'created_at', 'version', 'changed_fields']);

type ProductFields = Record<string, unknown>;

const sorted = (names: Iterable<string>) => [...new Set(names)].sort();

export function computeProductChangedFields(before: ProductFields | null | undefined, after: ProductFields): string[] {
  if (!before) return [];
  return sorted(Object.keys(after).filter((name) => !NEVER_COUNTED.has(name) && !isSame(before[name], after[name])));
}

/** The fields of a patch that takes the place of older ones, or null when one of them can't say what it changed. */
export function unionChangedFieldsForSupersede(
  newerFields: unknown,
  olderPatches: readonly unknown[],
): string[] | null {
  if (!Array.isArray(newerFields)) return null;
  const names = newerFields.map(String);
  for (const older of olderPatches) {
    const patch = parseQueuePayload(older);
    if (!patch) continue;
    if (!Array.isArray(patch.changed_fields)) return null;
    names.push(...patch.changed_fields.map(String));
  }
  return sorted(names);
}

/** The server's product with the person's own changes over it, or null when there is nothing to lay over it. */
export function rebaseProductPatchOnServer(
  localPatch: unknown,
  serverRow: ProductFields | null | undefined,
  message: string | null = null,
): ProductFields | null {
  const local = parseQueuePayload(localPatch);
  if (!local || !serverRow || !Array.isArray(local.changed_fields)) return null;
  const changedFields = local.changed_fields.map(String);
  if (changedFields.length === 0) return null;

  const held = changedFields.filter((name) => Object.hasOwn(local, name));
  return {
    ...serverRow,
    ...Object.fromEntries(held.map((name) => [name, local[name]])),
    // The outlet that sends the change, which needn't be the product's home.
    ...(local.store_id != null && { store_id: local.store_id, tenant_id: local.store_id }),
    id: local.id ?? serverRow.id,
    version: serverRow.version ?? local.version,
    changed_fields: changedFields,
    merged_from_conflict: true,
    conflict_hint: { strategy: 'rebase_latest_user_intent', message },
  };
}
