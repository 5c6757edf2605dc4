/*
 * Supplies the rules and wording for moving customers between sales reps, either as a temporary
 * cover or as a permanent transfer. Route and key parsers turn loose text into a view, a mode or a
 * source, and fall back to a default instead of failing. The source and the mode then decide which
 * destinations are offered, and the label functions describe the choice, its duration and its
 * history. The store pool has no user id, so an empty id stands for it as a destination.
 */
import { formatCalendarYmd } from '@/lib/dates/calendar-date';
import { weekdayLabel } from '@/lib/field/goal-inputs';
import { textSearch } from '@/lib/values/fold';
import { groupBy } from '@/lib/values/group-by';
import { firstNameOf, STORE_POOL_LABEL } from './book';

// Customers move between sales reps: for a while, as a cover, or for good.

export type AssignmentView = 'transfer' | 'covers' | 'history';
export type AssignmentMode = 'temp' | 'perm';
export type AssignmentSource = { kind: 'all' } | { kind: 'pool' } | { kind: 'owner'; ownerUserId: string };

/** Nobody's id stands for the store pool. */
export interface AssignmentDestination {
  userId: string;
  displayName: string;
  /** Has customers, and no longer the job: they can only be taken away. */
  hasLeft?: boolean;
}

type Text = string | null | undefined;

export const ASSIGNMENT_SOURCE_ALL = 'all';
export const ASSIGNMENT_SOURCE_POOL = 'pool';
/**
 * The prefix keeps an owner's id apart from the plain words "all" and "pool", even if the id were
 * one of them.
 */
const OWNER_KEY = 'owner:';

export const ASSIGNMENT_REASONS = [
  'Medical / Sick Leave',
  'Annual Leave / Vacation',
  'Territory Rebalance',
  'Staff Relocation',
] as const;

export const ASSIGNMENT_DURATION_KEYS = ['7', '14', '30', 'open'] as const;

/**
 * The empty userId is what destDisplayName takes for the pool, so it must stay falsy.
 */
export const STORE_POOL_DEST: AssignmentDestination = { userId: '', displayName: 'Store Pool' };

const SEPARATOR = ' · ';
const ARROW = ' → ';

const routeWord = (value: unknown) =>
  String(value ?? '')
    .trim()
    .toLowerCase();

/**
 * Ignores case and outer spaces; unknown or absent values open the transfer view.
 */
export function parseAssignmentView(value: unknown): AssignmentView {
  const word = routeWord(value);
  if (word === 'covers' || word === 'cover') return 'covers';
  return word === 'history' ? 'history' : 'transfer';
}

/**
 * "transfer" counts as permanent here, though it is also the name of a view. Anything unknown
 * becomes a temporary cover, the milder of the two.
 */
export const parseAssignmentMode = (value: unknown): AssignmentMode =>
  ['perm', 'permanent', 'transfer'].includes(routeWord(value)) ? 'perm' : 'temp';

/**
 * The inverse of parseAssignmentSource: an owner with id u1 becomes "owner:u1" and is read back as
 * the same source. Change both together.
 */
export function assignmentSourceKey(source: AssignmentSource): string {
  if (source.kind === 'owner') return `${OWNER_KEY}${source.ownerUserId}`;
  return source.kind === 'pool' ? ASSIGNMENT_SOURCE_POOL : ASSIGNMENT_SOURCE_ALL;
}

/**
 * Falls back to all customers for an empty or unknown key, and also for "owner:" with no id after
 * it, so an owner source from here has an id.
 */
export function parseAssignmentSource(key: Text): AssignmentSource {
  const text = key?.trim() ?? '';
  if (text === ASSIGNMENT_SOURCE_POOL) return { kind: 'pool' };
  const ownerUserId = text.startsWith(OWNER_KEY) ? text.slice(OWNER_KEY.length).trim() : '';
  return ownerUserId ? { kind: 'owner', ownerUserId } : { kind: 'all' };
}

/**
 * A customer without an owner belongs to the pool, so a missing id gives the pool and not all
 * customers.
 */
export const sourceFromOwnerId = (ownerUserId: Text): AssignmentSource =>
  ownerUserId ? { kind: 'owner', ownerUserId } : { kind: 'pool' };

export const shouldAutoSelectSource = ({ kind }: AssignmentSource): boolean => kind !== 'all';

/** Nobody takes over from themselves, and a cover is always a person. */
export function destinationOptions<Rep extends AssignmentDestination>(asked: {
  source: AssignmentSource;
  reps: readonly Rep[];
  mode: AssignmentMode;
}): (Rep | AssignmentDestination)[] {
  const { source, reps, mode } = asked;
  const from = source.kind === 'owner' ? source.ownerUserId : null;
  // Drops entries without an id, the current owner and reps who have left. For the pool or all
  // customers from is null, so nobody is dropped as the current owner.
  const others = reps.filter(({ userId, hasLeft }) => userId && userId !== from && !hasLeft);
  return mode === 'temp' ? others : [...others, STORE_POOL_DEST];
}

/**
 * Falls back to "Sales Rep" both when the id is not in the list and when the name is empty.
 */
const repName = (userId: string, reps: readonly AssignmentDestination[]) =>
  reps.find((rep) => rep.userId === userId)?.displayName || 'Sales Rep';

export function sourceDisplayName(
  source: AssignmentSource,
  reps: readonly AssignmentDestination[],
  allLabel = 'All Reps & Pool',
): string {
  if (source.kind === 'owner') return repName(source.ownerUserId, reps);
  return source.kind === 'pool' ? STORE_POOL_LABEL : allLabel;
}

export const sourceTriggerTitle = (source: AssignmentSource, reps: readonly AssignmentDestination[]): string =>
  `From: ${sourceDisplayName(source, reps, 'All Customers & Reps')}`;

const TRIGGER_SUBS = { all: 'Entire store', pool: 'Unassigned pool', owner: 'Sales Rep' };

export const sourceTriggerSub = ({ kind }: AssignmentSource): string => TRIGGER_SUBS[kind];

export const destDisplayName = (userId: Text, reps: readonly AssignmentDestination[]): string =>
  userId ? repName(userId, reps) : STORE_POOL_DEST.displayName;

export const summaryTypeLabel = (mode: AssignmentMode): string =>
  mode === 'temp' ? 'Temporary Leave Cover' : 'Permanent Ownership Transfer';

/**
 * Zero or less gives a prompt instead of an action; 1 gives "1 Customer" and 2 gives "2
 * Customers".
 */
export function executeButtonLabel(mode: AssignmentMode, count: number): string {
  if (count <= 0) return 'Select customers to proceed';
  const what = `${count} ${count === 1 ? 'Customer' : 'Customers'}`;
  return mode === 'temp' ? `Start Leave Cover for ${what}` : `Permanently Transfer ${what}`;
}

export const selectedCountLabel = (count: number): string => `${count} ${count === 1 ? 'customer' : 'customers'}`;

export const checklistCountLabel = (selected: number, visible: number): string => `${selected} of ${visible} selected`;

/**
 * Three customers covered for key "14" read "3 customers · A → B · Cover · 2 Weeks". A transfer
 * ends in "Transfer" and ignores durationKey.
 */
export function assignmentSummaryLine(move: {
  mode: AssignmentMode;
  durationKey: string;
  selectedCount: number;
  sourceName: string;
  targetName: string;
}): string {
  const type = move.mode === 'temp' ? `Cover${SEPARATOR}${durationShortLabel(move.durationKey)}` : 'Transfer';
  return [selectedCountLabel(move.selectedCount), `${move.sourceName}${ARROW}${move.targetName}`, type].join(SEPARATOR);
}

/** A day on which a rep is sent to customers who are in somebody else's book by then. */
export interface RouteLeft {
  repName: string;
  /** From 1 for Monday; null for a route of one date. */
  weekday: number | null;
  date: string | null;
}

/** A transfer leaves the field plan as it is, and both reps would call on the shop. */
export function routesLeftLine(routes: readonly RouteLeft[]): string | null {
  if (routes.length === 0) return null;
  // Routes are gathered by rep name, so two reps with the same name share one entry. The Set lists
  // a day once even when several customers are left on it.
  const days = [...groupBy(routes, ({ repName }) => repName)].map(([name, left]) => {
    // A date wins over a weekday, so a route of one date shows that date.
    const dayOf = ({ weekday, date }: RouteLeft) => (date ? formatCalendarYmd(date) : weekdayLabel(weekday ?? 0));
    return `${name}’s route (${[...new Set(left.map(dayOf))].join(', ')})`;
  });
  return `Still on ${days.join(' and ')}. Take them off in the field plan.`;
}

/**
 * The numeric keys are strings at run time, so a lookup with "7" finds "1 Week". Any key not
 * listed reads "Open".
 */
const DURATIONS: Readonly<Record<string, string>> = { 7: '1 Week', 14: '2 Weeks', 30: '1 Month' };

export const durationShortLabel = (key: string): string => DURATIONS[key] ?? 'Open';

const shortDate = (date: Date) => date.toLocaleDateString(undefined, { month: 'short', day: 'numeric' });

export function formatReturnDate(days: number, start = new Date()): string {
  // Works on a copy, because setDate changes the date it is called on and start belongs to the
  // caller.
  const back = new Date(start);
  // setDate carries a day past the month's end into the next month: 28 January plus 7 is day 35,
  // which becomes 4 February.
  back.setDate(back.getDate() + days);
  return shortDate(back);
}

export function durationOptionLabel(key: string, start = new Date()): string {
  const label = durationShortLabel(key);
  // Tests the label, not the key, so an unknown key also gets the open wording and does not reach
  // Number(key) below.
  if (label === 'Open') return 'Open (Until ended manually)';
  // Key "30" reads just "1 Month", without a return date; "7" and "14" add theirs, counted from
  // start.
  return key === '30' ? label : `${label} (Return ${formatReturnDate(Number(key), start)})`;
}

/** No cover has an end of its own: somebody ends it. */
export const coverUntilLabel = (): string => 'Until ended';

/** How long a cover was meant to last stands in its reason, and nowhere else. */
export function composeCoverReason(reason: string, durationKey: string): string {
  // An open cover adds nothing, so its reason stays as typed. "Annual Leave / Vacation" with "14"
  // becomes "Annual Leave / Vacation · 2 Weeks".
  const duration = durationKey === 'open' ? '' : durationShortLabel(durationKey);
  return [reason.trim(), duration].filter(Boolean).join(SEPARATOR);
}

/**
 * Keeps the part before the slash: "Medical / Sick Leave" gives "Medical", and "Territory
 * Rebalance" stays whole.
 */
export const assignmentReasonChipLabel = (reason: string): string => reason.split(' / ')[0] ?? reason;

/**
 * Missing or unreadable input gives an empty string. Both dates are compared by calendar day in
 * the device's own time zone, so anything from today reads "Just now".
 */
export function formatAssignmentDate(iso: Text, now = new Date()): string {
  const date = new Date(iso ?? '');
  if (!iso || Number.isNaN(date.getTime())) return '';
  return date.toDateString() === now.toDateString() ? 'Just now' : shortDate(date);
}

/**
 * A blank reason is filtered out, so the line does not end in a bare separator.
 */
export const assignmentHistoryLine = (move: { fromName: string; toName: string; reason?: Text }): string =>
  [`${move.fromName}${ARROW}${move.toName}`, move.reason?.trim()].filter(Boolean).join(SEPARATOR);

/**
 * Null for a blank name, so the caller can leave the chip out.
 */
export const coveringChipLabel = (name: Text): string | null =>
  name?.trim() ? `Covered by ${firstNameOf(name)}` : null;

/**
 * An empty query matches every source. The two fixed sources match in either direction: "unass" is
 * found inside the pool's words, and "pool customers" matches because it contains "pool". Owners
 * are searched by name.
 */
export function matchesAssignmentSourceSearch(source: AssignmentSource & { name?: Text }, query: string): boolean {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return true;
  if (source.kind === 'all') return 'all entire store roster customers reps'.includes(wanted) || wanted.includes('all');
  if (source.kind === 'pool') return 'store pool unassigned'.includes(wanted) || wanted.includes('pool');
  return textSearch(query)(source.name);
}
