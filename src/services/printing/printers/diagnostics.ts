/*
 * Collects printer setup events in memory and turns them into a snapshot object or a text for the
 * clipboard. Recording trims an event's detail, appends it to a bounded list and echoes it to the
 * console; errors also go to the logging service. The readers share that list and a session id,
 * and clearing replaces both, so a report covers only what was recorded since the last clearing.
 */
import { loggingService } from '@/lib/diagnostics/logger';
import { collectSupportEnvironment, formatSupportEnvironmentLines } from '@/lib/diagnostics/support-environment';
import { getVersionInfo } from '@/lib/diagnostics/version-info';
import { messageOr } from '@/lib/values/error-message';
import { readDeviceInfo } from '@/platform/app/device-info';
import { getRuntimeTarget, isElectron } from '@/platform/app/runtime';

/** The last steps of setting up a printer, so that a person can hand them to support with one tap. */

type Detail = Record<string, unknown>;

export interface PrinterDiagEvent {
  at: string;
  level: 'info' | 'success' | 'warn' | 'error';
  code: string;
  message: string;
  detail?: Detail;
}

const KEPT_EVENTS = 40;
const LONGEST_TEXT = 200;

const newSessionId = () => `prt_${Date.now().toString(36)}`;

let sessionId = newSessionId();
let events: PrinterDiagEvent[] = [];

/**
 * A text of 250 characters becomes its first 200 plus "…". Values that aren't strings pass through
 * whatever their size.
 */
const shortened = (value: unknown) =>
  typeof value === 'string' && value.length > LONGEST_TEXT ? `${value.slice(0, LONGEST_TEXT)}…` : value;

/**
 * Only undefined entries are dropped; null, false and 0 stay, as they may tell something.
 */
const cleaned = (detail: Detail): Detail =>
  Object.fromEntries(
    Object.entries(detail).flatMap(([key, value]) => (value === undefined ? [] : [[key, shortened(value)]])),
  );

export function recordPrinterDiag(level: PrinterDiagEvent['level'], code: string, message: string, detail?: Detail) {
  const event = { at: new Date().toISOString(), level, code, message, detail: detail && cleaned(detail) };
  // With 40 events kept, the 41st pushes out the oldest.
  events = [...events, event].slice(-KEPT_EVENTS);
  // The console has no "success" method, so success and info both use log. Console and logging
  // service get the detail as it was passed in, not the trimmed copy.
  console[level === 'error' || level === 'warn' ? level : 'log'](`[PrinterDiag] ${code}: ${message}`, detail ?? '');
  if (level === 'error') void loggingService.logError(message, `Printer:${code}`, detail);
}

export const getPrinterDiagEvents = () => [...events];

export function clearPrinterDiagEvents(): void {
  events = [];
  sessionId = newSessionId();
}

/**
 * A missing detail becomes null here, because JSON would leave out an undefined one.
 */
export function getPrinterDiagSnapshot() {
  const { version, buildNumber } = getVersionInfo();
  const { os } = readDeviceInfo();
  return {
    sessionId,
    generatedAt: new Date().toISOString(),
    runtime: { os, isElectron: isElectron(), target: getRuntimeTarget(), appVersion: version, buildNumber },
    eventCount: events.length,
    events: events.map((event) => ({ ...event, detail: event.detail ?? null })),
  };
}

function eventLine({ at, level, code, message, detail }: PrinterDiagEvent): string {
  // A detail of { port: 9100, ok: false } ends the line with " | port=9100, ok=false"; without a
  // detail the line stops after the message.
  const pairs = Object.entries(detail ?? {}).map(([key, value]) => `${key}=${String(value)}`);
  return `[${at}] ${level.toUpperCase()} ${code}: ${message}${pairs.length ? ` | ${pairs.join(', ')}` : ''}`;
}

export async function formatPrinterDiagForSupport(): Promise<string> {
  // The events are taken before the environment is awaited, so one recorded in the meantime is not
  // in the text.
  const story = events.length
    ? [`Recent events (${events.length}):`, ...events.map(eventLine), '', '— Paste this message to Vesk support —']
    : ['No printer setup events recorded yet.', 'Open Printer Setup, try connecting, then copy again.'];
  return [
    'Vesk POS — Printer details for support',
    `Session: ${sessionId}`,
    `Time: ${new Date().toISOString()}`,
    '',
    ...formatSupportEnvironmentLines(await collectSupportEnvironment()),
    '',
    ...story,
  ].join('\n');
}

export async function copyPrinterDiagForSupport(): Promise<{ ok: boolean; empty: boolean; error?: string }> {
  // Tells the caller that the copied text holds only the hint to try connecting first. It is
  // settled before the awaits, during which events may arrive.
  const empty = events.length === 0;
  try {
    // Loading the module inside the try turns a failed import into an ordinary `ok: false` answer,
    // just like a refused copy.
    const { setStringAsync } = await import('expo-clipboard');
    if (!(await setStringAsync(await formatPrinterDiagForSupport())))
      throw new Error('The clipboard is not available.');
    return { ok: true, empty };
  } catch (error) {
    return { ok: false, empty, error: messageOr(error, 'Could not copy.') };
  }
}
