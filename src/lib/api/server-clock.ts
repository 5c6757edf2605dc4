/**
 * How far this device's clock is from the server's, as told by the answers that arrive anyway. Somebody may set the
 * clock at any time; a second clock that can't be set shows that, and the measurement is dropped.
 */
let measured: { offsetMs: number; clockStart: number } | null = null;

/** Answers name their time in whole seconds, and took some time themselves. */
const PRECISION_MS = 1000;

/** What seems to have taken longer was answered before a sleep, or before somebody set the clock. */
const LONGEST_CALL_MS = 120_000;

/** When the clock would have stood at the start of the process. Changes only when the clock is set, or after a sleep. */
const clockStart = () => Date.now() - performance.now();

export function noteServerDate(date: string | null | undefined, sentAtMs: number): void {
  const serverMs = Date.parse(date ?? '');
  if (Number.isNaN(serverMs) || Math.abs(Date.now() - sentAtMs) > LONGEST_CALL_MS) return;
  // In the middle of its second, answered half-way between question and answer.
  const offsetMs = Math.round((sentAtMs + Date.now()) / 2 - (serverMs + PRECISION_MS / 2));
  measured = { offsetMs, clockStart: clockStart() };
}

/** The device's clock less the server's, in milliseconds; null while it isn't known. */
export function serverClockOffsetMs(): number | null {
  if (!measured || Math.abs(clockStart() - measured.clockStart) > PRECISION_MS) return null;
  return measured.offsetMs;
}

/** A clock that is this far off would put changes before or after somebody's access, or in another day. */
export const SKEW_THRESHOLD_MS = 60_000;

/** This device's time on the server's clock, unless they are too close for their answers to tell. */
export const onServerClock = (ms: number, offsetMs: number | null = serverClockOffsetMs()): number =>
  offsetMs !== null && Math.abs(offsetMs) > SKEW_THRESHOLD_MS ? ms - offsetMs : ms;

export function forgetServerClock(): void {
  measured = null;
}
