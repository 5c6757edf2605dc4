/** The current time as the database and the server write it: ISO-8601 in UTC with milliseconds. */
export function nowIso(): string {
  return new Date().toISOString();
}

const FIRST_RELEASE_MS = Date.parse('2026-01-01');

/** A device whose battery is dead starts with a time from years ago, and gets the right one only with the line. */
export const isUnsetClock = (nowMs: number): boolean => nowMs < FIRST_RELEASE_MS;

export function delay(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
