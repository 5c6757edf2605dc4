/*
 * Reads a device from the server's overview into a checked entry and settles, at that moment,
 * which single trouble its card names. readTeamDevice does both; the heading, subtitle, facts,
 * search and filter functions then work from the finished entry. The issue is fixed at reading,
 * while the ages in subtitle and facts are measured again at each call, so an entry kept for long
 * needs to be read anew for its issue to move on. Wording and severity of a tone come from one
 * table.
 */
import { jobLabel } from '@/lib/access/job-roles';
import { textSearch } from '@/lib/values/fold';
import { isRecord } from '@/lib/values/guards';
import { normalizeDeviceRecord } from './device-record';
import { formatRelativeSeen, isStationCode, merchantDeviceSubtitle } from './device-texts';

// A phone of the outlet, as its manager looks for work that hasn't reached the server.

interface TeamDeviceAccount {
  userId: string;
  name: string;
  /**
   * The words for the role, made on reading; the role itself isn't kept.
   */
  jobLabel: string;
}

export interface TeamDeviceEntry {
  deviceId: string;
  label: string;
  hardwareLabel: string;
  platform: string;
  /**
   * Null also for an empty string. Times aren't checked to be readable here.
   */
  lastSeenAt: string | null;
  /** "blocked" may not sell. */
  status: string;
  issue: { tone: DeviceIssueTone; line: string };
  usualAccount: TeamDeviceAccount | null;
  lastAccount: TeamDeviceAccount | null;
  otherAccounts: TeamDeviceAccount[];
  /**
   * Null when the overview holds no queue for this phone, which is not the same as an empty one:
   * findIssue can't call such a phone clear.
   */
  queue: { pending: number; failed: number; reportedAt: string | null; oldestWaitingAt: string | null } | null;
  sync: {
    /**
     * Stands in for queue.failed in findIssue when there is no queue.
     */
    failedCount: number;
    needsReviewCount: number;
    lastPushAt: string | null;
    lastPullAt: string | null;
  } | null;
}

/**
 * Which tone applies is decided by the order of checks in findIssue, not by the order here. The
 * types below are derived from this table, so a new tone is added here first.
 */
const ISSUES = {
  blocked: { label: 'Blocked', severity: 'bad' },
  held: { label: 'Uploads held', severity: 'bad' },
  failed: { label: 'Send failed', severity: 'bad' },
  waiting: { label: 'Sales not sent', severity: 'warn' },
  mismatch: { label: 'Does not match', severity: 'warn' },
  choice: { label: 'Needs a choice', severity: 'warn' },
  unknown: { label: 'No update', severity: 'warn' },
  silent: { label: 'Not in touch', severity: 'silent' },
  clear: { label: 'Nothing waiting', severity: 'clear' },
} as const;

export type DeviceIssueTone = keyof typeof ISSUES;
export type DeviceIssueSeverity = (typeof ISSUES)[DeviceIssueTone]['severity'];

/**
 * Accepts any string. Object.hasOwn keeps a word such as "constructor" from finding something
 * inherited by the object.
 */
const issueOf = (tone: string) => (Object.hasOwn(ISSUES, tone) ? ISSUES[tone as DeviceIssueTone] : undefined);

export const deviceStatusLabel = (tone: string): string | undefined => issueOf(tone)?.label;
/**
 * An unknown tone is shown as a warning, though deviceStatusLabel has no words for it.
 */
export const deviceStatusSeverity = (tone: string): DeviceIssueSeverity => issueOf(tone)?.severity ?? 'warn';

/**
 * Up to one hour after its last report a phone without troubles counts as clear, up to 24 hours as
 * silent, and beyond that as unknown. Both limits still belong to the milder tone.
 */
const SILENT_MS = 3_600_000;
const LONG_SILENT_MS = 86_400_000;

const text = (value: unknown): string => (typeof value === 'string' ? value : '');
const time = (value: unknown): string | null => text(value) || null;
/**
 * Numeric strings are read too. "3" gives 3, 2.7 gives 2, and -1 or a missing value gives 0.
 */
const count = (value: unknown): number => Math.max(0, Math.trunc(Number(value)) || 0);

/**
 * Answers with a list of none or one, so that flatMap drops the broken entries of otherAccounts
 * and [0] ?? null serves the single accounts.
 */
function readAccount(value: unknown): TeamDeviceAccount[] {
  if (!isRecord(value)) return [];
  return [{ userId: text(value.userId), name: text(value.name), jobLabel: jobLabel(text(value.role)) }];
}

/** A device of the server's overview; null for what is none. */
export function readTeamDevice(value: unknown, nowMs = Date.now()): TeamDeviceEntry | null {
  // Without a device id there is nothing to tell the entry by, so it is refused; any other missing
  // field gets an empty value.
  if (!isRecord(value) || !text(value.deviceId)) return null;
  const { queue, sync, otherAccounts } = value;
  const entry = {
    deviceId: text(value.deviceId),
    label: text(value.label),
    hardwareLabel: text(value.hardwareLabel),
    platform: text(value.platform),
    lastSeenAt: time(value.lastSeenAt),
    status: text(value.status),
    usualAccount: readAccount(value.usualAccount)[0] ?? null,
    lastAccount: readAccount(value.lastAccount)[0] ?? null,
    otherAccounts: Array.isArray(otherAccounts) ? otherAccounts.flatMap(readAccount) : [],
    queue: isRecord(queue)
      ? {
          pending: count(queue.pending),
          failed: count(queue.failed),
          reportedAt: time(queue.reportedAt),
          oldestWaitingAt: time(queue.oldestWaitingAt),
        }
      : null,
    sync: isRecord(sync)
      ? {
          failedCount: count(sync.failedCount),
          needsReviewCount: count(sync.needsReviewCount),
          lastPushAt: time(sync.lastPushAt),
          lastPullAt: time(sync.lastPullAt),
        }
      : null,
  };
  const differs = isRecord(sync) && sync.differs === true;
  // A hold counts as soon as uploadsHeldAt is a non-empty string; its time isn't shown.
  return { ...entry, issue: findIssue(entry, { isHeld: Boolean(time(value.uploadsHeldAt)), differs }, nowMs) };
}

/** The gravest first: one line is all that a card says before it is opened. */
function findIssue(
  { status, queue, sync }: Omit<TeamDeviceEntry, 'issue'>,
  { isHeld, differs }: { isHeld: boolean; differs: boolean },
  nowMs: number,
): TeamDeviceEntry['issue'] {
  const toReview = sync?.needsReviewCount ?? 0;
  // Changes that wait for a decision are taken off the failed ones, so they aren't reported twice.
  // The queue's own count goes first, even when it is 0, and sync's steps in without a queue. The
  // floor of 0 covers a review count larger than the failed one.
  const failed = Math.max(0, (queue?.failed ?? sync?.failedCount ?? 0) - toReview);
  const pending = queue?.pending ?? 0;
  const things = (number: number, one: string, many: string) => `${number} ${number === 1 ? one : many}`;
  // From here the first match wins, so moving a line changes what managers see. A blocked phone
  // with held uploads reads as blocked, and a held one with failed changes as held.
  if (status === 'blocked') return { tone: 'blocked', line: 'It cannot sell here' };
  if (isHeld) return { tone: 'held', line: 'Its work stays on it until uploads are released' };
  if (failed > 0) return { tone: 'failed', line: `${things(failed, 'change', 'changes')} could not be sent` };
  if (pending > 0) return { tone: 'waiting', line: `${things(pending, 'change is', 'changes are')} still on it` };
  if (differs) return { tone: 'mismatch', line: 'Its records differ from the shop’s' };
  if (toReview > 0)
    return { tone: 'choice', line: `${things(toReview, 'change waits', 'changes wait')} for somebody to decide` };
  // Comes after the counts on purpose: pending or failed changes are told even when no report time
  // came with them. From here on an empty queue is believed only as far as its report is recent.
  if (!queue?.reportedAt) return { tone: 'unknown', line: 'It has not said what is still on it' };
  // It may have sold offline since.
  const silentMs = nowMs - Date.parse(queue.reportedAt);
  if (silentMs > LONG_SILENT_MS) {
    return { tone: 'unknown', line: `Last heard of ${formatRelativeSeen(queue.reportedAt, nowMs)}` };
  }
  // Each phone is at night: that is no trouble yet.
  if (silentMs > SILENT_MS) {
    // The line speaks of the time of the report, not of now: after eight hours it reads "Nothing
    // was waiting 8h ago".
    return { tone: 'silent', line: `Nothing was waiting ${formatRelativeSeen(queue.reportedAt, nowMs)}` };
  }
  return { tone: 'clear', line: 'All its work has arrived' };
}

/**
 * The hardware's name goes first, then the label, then "Phone". Station codes are passed over in
 * both, as teamDeviceFacts has a line for the label's code.
 */
export function deviceCardHeading({ hardwareLabel, label }: Pick<TeamDeviceEntry, 'hardwareLabel' | 'label'>): {
  title: string;
  aside?: string;
} {
  const isName = (words: string) => words !== '' && !isStationCode(words);
  const hardware = hardwareLabel.trim();
  const name = label.trim();
  // isStationCode refuses SEEN and AUTO, so isName would let them through as names; they are
  // sorted out here.
  const ownName = isName(name) && !['SEEN', 'AUTO'].includes(name.toUpperCase()) ? name : '';
  if (!isName(hardware)) return { title: ownName || 'Phone' };
  // Spreading an empty string or false adds no key, so aside is absent, not undefined, when there
  // is nothing to add.
  return { title: hardware, ...(ownName && ownName !== hardware && { aside: ownName }) };
}

export function teamDeviceSubtitle(entry: TeamDeviceEntry, nowMs = Date.now()): string {
  const { deviceId, label, platform, hardwareLabel, lastSeenAt, lastAccount: lastUsedBy } = entry;
  // Goes through the general record so that the wording stays the same as in other device lists.
  // The last account carries its jobLabel but no role, which is enough for the subtitle; without
  // an account it says "No account yet".
  const device = normalizeDeviceRecord({ deviceId, label, platform, hardwareLabel, lastSeenAt, lastUsedBy });
  return merchantDeviceSubtitle(device, { nowMs });
}

export function deviceMatchesQuery(entry: TeamDeviceEntry, query: string): boolean {
  const accounts = [entry.usualAccount, entry.lastAccount, ...entry.otherAccounts];
  const words = [entry.hardwareLabel, entry.label, entry.platform];
  // Everything is joined into one text, so a query may match the hardware, label, platform or the
  // name or job of any account.
  const all = [...words, ...accounts.flatMap((account) => [account?.name, account?.jobLabel])];
  return textSearch(query)(all.filter(Boolean).join(' '));
}

export function deviceInFilter(entry: TeamDeviceEntry, filter: string): boolean {
  const { tone } = entry.issue;
  // Silent phones are left out here and under "clear", so the two filters together don't add up to
  // the whole list. A filter with any other name lets every entry through.
  if (filter === 'issues') return tone !== 'clear' && tone !== 'silent';
  return filter !== 'clear' || tone === 'clear';
}

/** What an opened card adds. The last line of a blocked device is a warning. */
export function teamDeviceFacts(entry: TeamDeviceEntry, nowMs = Date.now()): { text: string; isWarning?: boolean }[] {
  const { queue, sync, usualAccount, lastAccount, otherAccounts } = entry;
  const ago = (at: string | null | undefined) => (at ? formatRelativeSeen(at, nowMs) : 'Not recorded');
  // The order here is the order on the card. A line that doesn't apply leaves false, null or
  // another empty value, which the flatMap below drops.
  const facts: (string | false | null | undefined)[] = [
    isStationCode(entry.label) && `Station code ${entry.label.trim()}`,
    otherAccounts.length > 0 && `Also used by ${otherAccounts.map(({ name }) => name).join(', ')}`,
    lastAccount &&
      usualAccount &&
      lastAccount.userId !== usualAccount.userId &&
      `Last signed in ${lastAccount.name}${lastAccount.jobLabel ? ` (${lastAccount.jobLabel})` : ''}`,
    queue
      ? `Still to send ${queue.pending} · Failed on the phone ${queue.failed} · Reported ${ago(queue.reportedAt)}`
      : 'This phone has not said what is still on it.',
    queue?.oldestWaitingAt && `Oldest sale still on it ${ago(queue.oldestWaitingAt)}`,
    sync && sync.failedCount > 0 && `Send attempts that failed ${sync.failedCount}`,
    `Last send attempt ${ago(sync?.lastPushAt)} · Last shop update ${ago(sync?.lastPullAt)}`,
    sync && sync.needsReviewCount > 0 && `Needs a choice ${sync.needsReviewCount}`,
  ];
  const lines = facts.flatMap((fact) => (fact ? [{ text: fact }] : []));
  if (entry.status !== 'blocked') return lines;
  const text = 'Blocked. It cannot sell until it is unblocked from Control Centre → Devices.';
  return [...lines, { text, isWarning: true }];
}
