/** The most ids bound in one IN-list; well within what every engine takes. */
export const SQLITE_IN_CHUNK_SIZE = 400;

const WEB_STORAGE_ERRORS = [
  'invalid vfs state',
  'nomodificationallowederror',
  'no modification allowed',
  'quota exceeded',
];

/** True when the browser's storage refused the database file, rather than SQLite the statement. */
export function isWebSqliteVfsOrAccessError(error: unknown): boolean {
  if (!error) return false;
  const message = errorText(error).toLowerCase();
  return WEB_STORAGE_ERRORS.some((text) => message.includes(text));
}

/** A locked browser database may still hold unsent sales: it is never wiped to get it open again. */
export function shouldWipeToRecoverWebSqliteLock(_error: unknown): boolean {
  return false;
}

export function errorText(error: unknown): string {
  if (error instanceof Error && error.message) return error.message;
  if (typeof error === 'object' && error !== null && 'message' in error && typeof error.message === 'string') {
    return error.message;
  }
  return String(error ?? '');
}

export function chunkList<T>(list: readonly T[], size = SQLITE_IN_CHUNK_SIZE): T[][] {
  const step = Math.max(1, Math.floor(size));
  const chunks: T[][] = [];
  for (let start = 0; start < list.length; start += step) chunks.push(list.slice(start, start + step));
  return chunks;
}

export function sqliteInPlaceholders(count: number): string {
  return count <= 0 ? '' : `?${', ?'.repeat(count - 1)}`;
}

/** How many ids one chunk may hold when the statement binds the list several times, besides other values. */
export function sqliteInChunkSizeForRepeatedBinds(repeats: number, fixed = 0, limit = SQLITE_IN_CHUNK_SIZE): number {
  const times = Math.max(1, Math.floor(repeats));
  const others = Math.max(0, Math.floor(fixed));
  return Math.max(1, Math.floor((limit - others) / times));
}

export async function queryInChunks<Id, Row>(
  ids: readonly Id[],
  query: (chunk: Id[], placeholders: string) => Promise<readonly Row[] | null | undefined>,
  size = SQLITE_IN_CHUNK_SIZE,
): Promise<Row[]> {
  const rows: Row[] = [];
  for (const chunk of chunkList(ids, size)) {
    const found = await query(chunk, sqliteInPlaceholders(chunk.length));
    for (const row of found ?? []) rows.push(row);
  }
  return rows;
}

/** Of a row of `users`. Whoever has signed up by a first name alone isn't called by their username. */
export const personNameSql = (users: string): string =>
  `COALESCE(NULLIF(TRIM(COALESCE(${users}.first_name, '') || ' ' || COALESCE(${users}.last_name, '')), ''), ${users}.username)`;
