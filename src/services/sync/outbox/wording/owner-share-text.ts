/*
 * Turns a snapshot of the sync status into a plain text report, one array entry for each line,
 * joined at the end. The sections come in a fixed order: device, summary, uploads, downloads,
 * activity. Helpers build the lines of a section from the snapshot and the context they are given,
 * and nothing is read or stored here. Inside a line, optional parts become empty strings and
 * vanish when joined, whereas an empty string among the lines is a deliberate blank line.
 */
import type { OwnerSyncStatusSnapshot, PullStatusSnapshot, SyncActivityEntry } from '../owner-status';
import type { OutboundStatusItem } from './outbound-list';

/** What the sync status itself doesn't know. */
export interface OwnerShareContext {
  storeName?: string | null;
  storeId?: string | null;
  /** Describe the device and the application. With them the four fields below are left out. */
  environmentLines?: readonly string[];
  deviceId?: string | null;
  appVersion?: string | null;
  buildNumber?: string | number | null;
  /** "embedded" is the version that was installed, without a later update. */
  updateId?: string | null;
}

const NONE = '—';
const SHOWN_ERROR_LENGTH = 120;

/** The sync status as plain text that an owner can send to support. */
export function buildOwnerSyncShareText(status: OwnerSyncStatusSnapshot, context: OwnerShareContext = {}): string {
  // Don't filter empty entries out of this list: they separate the sections. `||` rather than `??`
  // in the store line makes an empty name or id show as a dash too.
  return [
    'Vesk POS — Sync Status (owner share)',
    `Generated: ${status.generatedAt}`,
    `Store: ${context.storeName || NONE} (${context.storeId || NONE})`,
    ...environment(context),
    '',
    'Summary',
    ...summary(status),
    '',
    'Waiting to upload (device → online)',
    ...orNone(status.outbound.map(outboundLine), '- None'),
    ...(status.outboundTruncated ? ['- (list truncated)'] : []),
    '',
    'Waiting to download (online → device)',
    ...downloads(status.pull),
    '',
    'Recent sync activity',
    ...orNone(status.activity.map(activityLine), '- No recent sync audit rows on this device'),
    '',
    '— End —',
  ].join('\n');
}

const orNone = (lines: string[], none: string) => (lines.length > 0 ? lines : [none]);

/** The text, when there is something to say; a count of 0 is something. */
const when = (value: unknown, text: string) => (value === null || value === undefined || value === '' ? '' : text);

function environment({ environmentLines = [], ...context }: OwnerShareContext): string[] {
  // Ready-made lines replace the device and application lines altogether, after a blank line. An
  // empty list counts as none, so the fields below are used.
  if (environmentLines.length > 0) return ['', ...environmentLines];
  const { deviceId, appVersion, buildNumber, updateId } = context;
  // The text is built before `when` looks at the value, so a missing number makes "build
  // undefined" for a moment, which is then thrown away. A build number of 0 is kept.
  const build = when(buildNumber, `build ${buildNumber}`);
  // The first 8 characters identify the update. Version 1.4, build 12 and update abcdef123456 give
  // "App: 1.4 · build 12 · ota abcdef12".
  const update = updateId && updateId !== 'embedded' ? `ota ${updateId.slice(0, 8)}` : '';
  return [`Device: ${deviceId || NONE}`, `App: ${[appVersion || NONE, build, update].filter(Boolean).join(' · ')}`];
}

function summary(status: OwnerSyncStatusSnapshot): string[] {
  const { summary: counts, processingDiagnostics: stuck, unconfirmedLocalOrphans: orphans } = status;
  const lines = [
    `- Pending upload: ${counts.pending}`,
    `- Processing: ${counts.processing}`,
    `- Failed: ${counts.failed}`,
    `- Needs review: ${counts.needsReview}`,
    `- Synced (local tally): ${counts.synced}`,
  ];
  // The start time and the retry count are added when known; a highest retry count of 0 is left
  // out.
  if (stuck.count > 0) {
    const since = stuck.oldestStartedAt ? ` (oldest since ${stuck.oldestStartedAt})` : '';
    const retries = stuck.maxRetryCount ? `; max retries=${stuck.maxRetryCount}` : '';
    lines.push(
      `- WARNING: ${stuck.count} upload(s) stuck sending${since}${retries}. Peer devices will not see these sales until Sync now finishes uploading them. Do not wipe this device.`,
    );
  }
  if (orphans > 0) {
    lines.push(
      `- WARNING: ${orphans} sale(s) are marked un-uploaded but were not rung up on this device, so they are NOT being uploaded. This points at a sync bug, not a backlog — please share this report.`,
    );
  }
  return lines;
}

function outboundLine(item: OutboundStatusItem): string {
  const { retryPolicyReason: reason, pushAttempts, retryCount, hold, lastError } = item;
  const label = [item.entityLabel, item.detail].filter(Boolean).join(' — ');
  // Joined without a separator, so each optional part brings its own leading space. pushAttempts
  // and retryCount are tested for truth and disappear at 0, unlike the counts in activityLine.
  return [
    `- [${item.syncStatus}] ${item.operation} ${item.entityType} ${label} id=${item.entityId}`,
    item.willUpload ? '' : ' not_sent=1',
    when(reason, ` reason=${reason}`),
    pushAttempts ? ` pushAttempts=${pushAttempts}` : '',
    retryCount ? ` retries=${retryCount}` : '',
    hold ? ` where=${hold.where} why=${hold.why}` : '',
    errorPart(lastError),
    ` created=${item.createdAt}`,
  ].join('');
}

/**
 * `?.` is needed although `when` drops a null error, because the template is evaluated first.
 * Longer errors are cut to 120 characters without a mark.
 */
const errorPart = (error: string | null) => when(error, ` err=${error?.slice(0, SHOWN_ERROR_LENGTH)}`);

function downloads(pull: PullStatusSnapshot): string[] {
  const { pendingPullReason: reason, pendingPullMessage: message, lastFailureMessage: failure } = pull;
  return [
    `- Last successful sync: ${pull.lastSuccessfulSyncAt ?? 'never'}`,
    `- Last successful download: ${pull.lastSuccessfulPullAt ?? 'not recorded'}`,
    `- Pull cursor (oplog watermark): ${pull.lastPullAt ?? 'never'}`,
    `- Last push: ${pull.lastPushAt ?? 'never'} (${pull.lastPushStatus ?? NONE})`,
    `- Pending-pull signal: ${pull.hasPendingPullSignal ? 'yes' : 'no'}${when(reason, ` (${reason})`)}`,
    ...(message ? [`- Message: ${message}`] : []),
    ...(failure ? [`- Last failure: ${failure}${when(pull.lastFailureAt, ` @ ${pull.lastFailureAt}`)}`] : []),
    `- Note: ${pull.note}`,
  ];
}

function activityLine(entry: SyncActivityEntry): string {
  const { trigger, processed, succeeded, failed, durationMs } = entry;
  // These counts go through `when`, so a run with no failures still says "fail=0", while a null
  // count leaves its part out.
  return [
    `- ${entry.timestamp} ${entry.outcome}`,
    when(trigger, ` via ${trigger}`),
    when(processed, ` processed=${processed}`),
    when(succeeded, ` ok=${succeeded}`),
    when(failed, ` fail=${failed}`),
    when(durationMs, ` ${durationMs}ms`),
    errorPart(entry.errorMessage),
  ].join('');
}
