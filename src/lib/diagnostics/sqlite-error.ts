/** A failure reported by SQLite, with its (extended) result code. The low byte is the plain code. */
export class SqliteError extends Error {
  override readonly name = 'SqliteError';

  constructor(
    message: string,
    readonly code: number,
  ) {
    super(message);
  }
}

/** Screens show it as it stands. Whatever was being written is rolled back. */
export const NO_ROOM_TEXT = 'This device has no room left, so this was not saved. Free some space, then try again.';

/** As above. */
export const OTHER_WINDOW_SILENT_TEXT =
  'Another Vesk POS window keeps the local data and does not answer. Bring that window to the front or close it, then try again.';

export const SQLITE_ERROR = 1;
export const SQLITE_BUSY = 5;
export const SQLITE_LOCKED = 6;
export const SQLITE_IOERR = 10;
export const SQLITE_FULL = 13;
export const SQLITE_CANTOPEN = 14;
export const SQLITE_CONSTRAINT = 19;
export const SQLITE_MISUSE = 21;
