import {
  isStoreJob,
  JOB_BLURBS,
  JOB_LABELS,
  type JobAssignment,
  type RolePack,
  STORE_JOB_KEYS,
} from '@/lib/access/job-roles';
import {
  type SellsFromChoice,
  type SellsFromWarehouse,
  sellsFromDraftChanged,
  storekeeperSellSwitchEnabled,
} from '@/lib/stock/sells-from';

// What a member's job is made of while somebody changes it: the job, its packs, and where they sell from.

export interface JobRecord {
  role_key: string;
  display_name?: string | null;
  role_kind: string;
  sort_order?: number | null;
}

export interface JobChoice {
  key: string;
  label: string;
  blurb?: string;
}

const blurbOf = (key: string): Pick<JobChoice, 'blurb'> => (JOB_BLURBS[key] ? { blurb: JOB_BLURBS[key] } : {});

/** The organisation's jobs in its own order; without any, those that every outlet knows. */
export function jobChoices(records: readonly JobRecord[] = []): JobChoice[] {
  const jobs = records.filter(({ role_kind: kind, role_key: key }) => kind !== 'micro' && isStoreJob(key));
  if (jobs.length === 0) {
    return STORE_JOB_KEYS.map((key) => ({ key, label: JOB_LABELS[key] ?? key, ...blurbOf(key) }));
  }
  return jobs
    .toSorted((a, b) => (a.sort_order ?? 0) - (b.sort_order ?? 0))
    .map(({ role_key: key, display_name: name }) => ({ key, label: name || JOB_LABELS[key] || key, ...blurbOf(key) }));
}

export interface PackContent {
  description?: string | null;
  items: readonly { display_name?: string | null; role_key?: string | null }[];
}

export const packItemTitles = ({ items }: PackContent): string[] =>
  items.map((item) => item.display_name || item.role_key || '').filter(Boolean);

export const packDetail = (pack: PackContent): string =>
  packItemTitles(pack).join(', ') || pack.description || 'Custom pack';

export function togglePack({ roleKey, packIds }: JobAssignment, id: string): JobAssignment {
  const rest = packIds.filter((known) => known !== id);
  return { roleKey, packIds: rest.length < packIds.length ? rest : [...packIds, id] };
}

export interface SellsFrom {
  locationId: string | null;
  /** Of a storekeeper only. */
  canSell: boolean;
}

export interface SellsFromPlaces {
  choices: readonly SellsFromChoice[];
  floorId: string | null;
  warehouses: readonly SellsFromWarehouse[];
}

export const choosesPlace = (roleKey: string): boolean => ['agent', 'manager', 'storekeeper'].includes(roleKey);

/**
 * What the job makes of the place and the switch that were chosen: a place that it can't sell from is left. While the
 * places aren't known, a saved one stays; else a failed read would take a storekeeper off their warehouse.
 */
export function settleSellsFrom(
  { roleKey, wasRole }: { roleKey: string; wasRole: string },
  chosen: SellsFrom,
  places: SellsFromPlaces | null,
): SellsFrom {
  if (!choosesPlace(roleKey)) return { locationId: null, canSell: false };
  const mayKeepSwitch = roleKey === 'storekeeper' && chosen.canSell;
  if (!places) return { locationId: chosen.locationId, canSell: mayKeepSwitch };
  const isThere = places.choices.some(({ id }) => id === chosen.locationId);
  if (roleKey === 'manager') return { locationId: isThere ? chosen.locationId : places.floorId, canSell: false };
  // The vans of an outlet whose data isn't on this device can't be listed.
  const staysInVan = roleKey === 'agent' && wasRole === 'agent' && places.choices.length === 0;
  const locationId = isThere || staysInVan ? chosen.locationId : null;
  const warehouse = places.warehouses.find(({ id }) => id === locationId);
  return { locationId, canSell: mayKeepSwitch && storekeeperSellSwitchEnabled(warehouse) };
}

export interface JobHolder extends SellsFrom {
  role: string;
  packs: readonly RolePack[];
}

const isSameSet = (a: readonly string[], b: readonly string[]) =>
  a.length === b.length && a.every((id) => b.includes(id));

export function isJobChanged(member: JobHolder, job: JobAssignment, place: SellsFrom): boolean {
  const isSameJob = job.roleKey === member.role;
  const held = member.packs.map(({ id }) => id);
  if (!isSameJob || !isSameSet(job.packIds, held)) return true;
  return sellsFromDraftChanged({
    roleKey: job.roleKey,
    locationId: place.locationId,
    initialLocationId: member.locationId,
    canSell: place.canSell,
    initialCanSell: member.canSell,
  });
}
