/** The jobs that people have inside an outlet, and what each is called. */
const JOBS = {
  team_member: { label: 'Team member', blurb: 'On the team, no till job yet' },
  manager: { label: 'Manager', blurb: 'Runs this outlet' },
  supervisor: { label: 'Supervisor', blurb: 'Supervises this outlet' },
  cashier: { label: 'Cashier', blurb: 'Sales and products' },
  storekeeper: { label: 'Storekeeper', blurb: 'Inventory and warehouse' },
  agent: { label: 'Sales Rep', blurb: 'Field sales from Van Inventory' },
} as const;

/**
 * Taken from the table's keys, so a job added there joins this type; the lists below need it
 * separately.
 */
export type StoreJobKey = keyof typeof JOBS;

/** New members join with this job; a till job is given to them afterwards. */
export const TEAM_MEMBER_ROLE_KEY = 'team_member';

/**
 * Leaves out team_member, which is a store job but can't be picked as a promotion or an
 * invitation.
 */
export const PROMOTABLE_JOB_KEYS = ['manager', 'supervisor', 'cashier', 'storekeeper', 'agent'] as const;
export const INVITABLE_JOB_KEYS = PROMOTABLE_JOB_KEYS;
export const STORE_JOB_KEYS: readonly StoreJobKey[] = [TEAM_MEMBER_ROLE_KEY, ...PROMOTABLE_JOB_KEYS];

/**
 * Owner and admin get a label here without being jobs: they have no blurb, and isStoreJob refuses
 * them.
 */
export const JOB_LABELS: Readonly<Record<string, string>> = {
  ...Object.fromEntries(Object.entries(JOBS).map(([key, { label }]) => [key, label])),
  owner: 'Owner',
  admin: 'Admin',
};

export const JOB_BLURBS: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(JOBS).map(([key, { blurb }]) => [key, blurb]),
);

export interface RolePack {
  id: string;
  name: string;
}

/** What a job picker starts from. */
export interface JobAssignment {
  roleKey: StoreJobKey;
  packIds: string[];
}

/**
 * The own-key check matters because the table inherits from Object: "constructor" would otherwise
 * find a function. Unknown keys come back with a capital first letter, so "merchant_admin" reads
 * "Merchant_admin".
 */
export function jobLabel(key: string): string {
  return Object.hasOwn(JOB_LABELS, key) ? (JOB_LABELS[key] ?? key) : key.charAt(0).toUpperCase() + key.slice(1);
}

/**
 * Undefined for whatever isn't in the jobs table, including "owner" and inherited names such as
 * "constructor".
 */
export function jobBlurb(key: string): string | undefined {
  return Object.hasOwn(JOB_BLURBS, key) ? JOB_BLURBS[key] : undefined;
}

export function isPromotableJob(key: string): boolean {
  return PROMOTABLE_JOB_KEYS.some((job) => job === key);
}

export const isInvitableJob = isPromotableJob;

/**
 * Matches exactly, without trimming or lowercasing, and narrows the type, so callers can use the
 * key as a StoreJobKey afterwards. Null and undefined give false.
 */
export function isStoreJob(key: string | null | undefined): key is StoreJobKey {
  return STORE_JOB_KEYS.some((job) => job === key);
}

export function isBareTeamMemberRole(key: string | null | undefined): boolean {
  return key === TEAM_MEMBER_ROLE_KEY;
}

/**
 * A missing or unknown key, "owner" included, starts the picker at cashier. The pack list is a new
 * array on each call, so callers don't share one.
 */
export function defaultJobAssignment(key?: string | null): JobAssignment {
  return { roleKey: isStoreJob(key) ? key : 'cashier', packIds: [] };
}

/**
 * Empty names are dropped first: "Refunds", "" and "Stock" give "Cashier · Refunds, Stock", and
 * with no names left the label stands alone.
 */
export function jobWithPacksLabel(key: string, packs: readonly Pick<RolePack, 'name'>[]): string {
  const names = packs.map((pack) => pack.name).filter(Boolean);
  return names.length > 0 ? `${jobLabel(key)} · ${names.join(', ')}` : jobLabel(key);
}

/**
 * Looser than isStoreJob: " Agent " counts here, since spaces and case are ignored.
 */
export const isSalesRepJob = (role: string | null | undefined): boolean => role?.trim().toLowerCase() === 'agent';
