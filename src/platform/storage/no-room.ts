/** As browsers, SQLite and Android word it. A server may speak of a quota, too. */
const NO_ROOM = /QuotaExceeded|QUOTA_REACHED|EDQUOT|NO_(?:DEVICE_)?SPACE|no (?:space|room) left|disk is full/i;

let tell = (): void => {};

/** Calls the listener whenever there was no room for something that the application writes by itself. */
export function onNoRoom(listener: () => void): void {
  tell = listener;
}

/** For a write that nobody waits for. Where somebody does, their screen says why it failed. */
export function noteFailedWrite(error: unknown): void {
  if (NO_ROOM.test(String(error))) tell();
}
