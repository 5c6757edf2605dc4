/*
 * Turns a normalized device record into the short texts that lists and cards show: titles,
 * subtitles, presence and paused uploads. Titles try the names a person would know and fall back
 * to words for the platform, while subtitles join their parts with one separator. Ages are
 * measured against a nowMs that callers may pass in, so several texts can be told from the same
 * moment. Missing or unreadable values end in a fixed wording, not in an error.
 */
import { jobLabel } from '@/lib/access/job-roles';
import { recentAgeText } from '@/lib/dates/age';
import type { DeviceRecord } from './device-record';

export const RECENTLY_ACTIVE_MS = 300_000;

/**
 * Expects trimmed capitals, as isStationCode prepares them. The lookahead refuses exactly SEEN and
 * AUTO, so SEEN1 still counts as a code.
 */
const STATION_CODE = /^(?!SEEN$|AUTO$)[A-Z0-9]{3,7}$/;
const BROWSER_AGENT = /mozilla|webkit|chrome|safari|firefox|edg\//i;
const LONGEST_TITLE = 48;
const LONGEST_JOB = 24;
const SEPARATOR = ' · ';

const PLATFORMS = new Map([
  ['android', { label: 'Android', title: 'Android phone' }],
  ['ios', { label: 'iPhone', title: 'iPhone' }],
  ['web', { label: 'Browser', title: 'Browser' }],
  ['desktop', { label: 'Computer', title: 'Computer' }],
  ['electron', { label: 'Computer', title: 'Computer' }],
]);

/**
 * A platform that isn't in the map reads "Browser" in a list but "Device" as a title.
 */
const platformWords = (platform: unknown) =>
  PLATFORMS.get(typeof platform === 'string' ? platform.trim().toLowerCase() : '') ?? {
    label: 'Browser',
    title: 'Device',
  };

export const platformListLabel = (platform: unknown): string => platformWords(platform).label;

/** A short code such as "TILL1", which tells devices apart but is no name for a person to read. */
export const isStationCode = (value: unknown): boolean =>
  typeof value === 'string' && STATION_CODE.test(value.trim().toUpperCase());

export function deviceIsRecentlyActive(lastSeenAt: string | null | undefined, nowMs = Date.now()): boolean {
  // A missing or unreadable time parses to NaN, and a comparison with NaN is false, so such a
  // device isn't active. A time ahead of nowMs gives a negative age and counts as active.
  return nowMs - Date.parse(lastSeenAt ?? '') < RECENTLY_ACTIVE_MS;
}

/**
 * Sorts out missing and unreadable times first, so that format receives a valid date and may call
 * toISOString, which throws on an invalid one.
 */
function seenText(time: string | null | undefined, format: (date: Date) => string): string {
  if (!time) return 'Never seen';
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? 'Unknown' : format(date);
}

/**
 * Gives null where the platform can't format the date, so each caller can choose its own fallback.
 * No time zone is passed, so day and hour are those of the device that shows the text.
 */
function britishText(date: Date, options: Intl.DateTimeFormatOptions): string | null {
  try {
    return date.toLocaleString('en-GB', { day: '2-digit', month: 'short', ...options });
  } catch {
    return null;
  }
}

export const formatRelativeSeen = (time: string | null | undefined, nowMs = Date.now()): string =>
  seenText(time, (date) => recentAgeText(nowMs - date.getTime(), ' min') ?? britishText(date, {}) ?? 'Seen');

export const formatSeenInFull = (time: string | null | undefined): string =>
  seenText(
    time,
    (date) => britishText(date, { year: 'numeric', hour: '2-digit', minute: '2-digit' }) ?? date.toISOString(),
  );

export function merchantDeviceTitle(device: DeviceRecord): string {
  const name = device.deviceName.trim();
  // Browsers may report their user agent as a name, such as "Mozilla/5.0 …", which tells a reader
  // nothing.
  if (name && name.length <= LONGEST_TITLE && !BROWSER_AGENT.test(name)) return name;
  const labels = [device.hardwareLabel?.trim(), device.label.trim()];
  return labels.find((label) => label && !isStationCode(label)) ?? platformWords(device.platform).title;
}

/**
 * An empty jobLabel falls through to the role as well, because of || in place of ??.
 */
const jobOf = ({ lastUsedBy }: DeviceRecord): string =>
  (lastUsedBy?.jobLabel || jobLabel(lastUsedBy?.role ?? '')).trim();

interface SubtitleOptions {
  nowMs?: number;
  /**
   * Puts "This device" in place of the presence, whatever lastSeenAt says.
   */
  isCurrent?: boolean;
  /** From the list kept on the device, which doesn't know who used it. */
  isCached?: boolean;
}

export function merchantDeviceSubtitle(
  device: DeviceRecord,
  { nowMs = Date.now(), isCurrent = false, isCached = false }: SubtitleOptions = {},
): string {
  const job = jobOf(device);
  return [
    platformListLabel(device.platform),
    ...(isCached ? [] : [device.lastUsedBy?.name?.trim() || 'No account yet']),
    isCurrent ? 'This device' : presenceText(device.lastSeenAt, nowMs),
    ...(job && job.length <= LONGEST_JOB ? [job] : []),
  ].join(SEPARATOR);
}

/**
 * The prefix is left out without a time, or the text would read "Last opened Never seen".
 */
function presenceText(lastSeenAt: string | null, nowMs: number): string {
  if (deviceIsRecentlyActive(lastSeenAt, nowMs)) return 'Online now';
  const seen = formatRelativeSeen(lastSeenAt, nowMs);
  return lastSeenAt ? `Last opened ${seen}` : seen;
}

/** For lists in which the person comes before the device. */
export const rosterTitle = (device: DeviceRecord): string =>
  device.lastUsedBy?.name || device.addedBy?.name || device.displayName || device.label;

export function rosterSubtitle(device: DeviceRecord, nowMs = Date.now()): string {
  const presence = device.isOnline ? 'Online' : formatRelativeSeen(device.lastSeenAt, nowMs);
  // The set drops a repeated text and keeps its first place: label and hardwareLabel both TILL1
  // show once.
  return [...new Set([jobOf(device), device.label, device.hardwareLabel, presence])].filter(Boolean).join(SEPARATOR);
}

/** Null while its uploads go through. */
export function uploadsPausedText({ pushQuarantinedAt, pushQuarantineReason: reason }: DeviceRecord): string | null {
  if (!pushQuarantinedAt) return null;
  return reason && reason !== 'manual' ? 'Uploads paused automatically (unusual changes)' : 'Uploads paused';
}
