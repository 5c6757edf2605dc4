const LEADING_COMMENTS = /^(?:\s+|--[^\n]*(?:\n|$)|\/\*[\s\S]*?\*\/)+/;

/** The word that says what a statement does, in capitals. Of a text with several statements, that of the first. */
export function firstWord(sql: string): string {
  return /^[a-z]+/i.exec(sql.replace(LEADING_COMMENTS, ''))?.[0].toUpperCase() ?? '';
}

/** These write data or schema. All others (queries, pragmas, BEGIN, VACUUM) run as they are. */
const WRITES = new Set(['INSERT', 'UPDATE', 'DELETE', 'REPLACE', 'WITH', 'CREATE', 'ALTER', 'DROP', 'REINDEX']);

export function isWrite(sql: string): boolean {
  return WRITES.has(firstWord(sql));
}

/** SQLite counts the changed rows of these only; after any other statement it still tells an older count. */
export function isDataChange(sql: string): boolean {
  return /^(?:INSERT|UPDATE|DELETE|REPLACE|WITH)$/.test(firstWord(sql));
}

export type TransactionStep = 'begin' | 'commit' | 'rollback' | 'savepoint' | 'release' | 'rollback-to';

const STEPS: Readonly<Record<string, TransactionStep>> = {
  BEGIN: 'begin',
  COMMIT: 'commit',
  END: 'commit',
  SAVEPOINT: 'savepoint',
  RELEASE: 'release',
};

/** What a statement does to the transaction it stands in, or null for all that only work within one. */
export function transactionStep(sql: string): TransactionStep | null {
  const word = firstWord(sql);
  if (word !== 'ROLLBACK') return STEPS[word] ?? null;
  return /^rollback(?:\s+transaction)?\s+to\b/i.test(sql.replace(LEADING_COMMENTS, '')) ? 'rollback-to' : 'rollback';
}

/** Whether a text that may have run once can run a second time, given that none of it was found committed. */
export function canRunAgain(sql: string): boolean {
  if (isWrite(sql)) return true;
  const step = transactionStep(sql);
  if (step && step !== 'begin' && step !== 'savepoint') return false;
  // A text with transactions of its own may have come half its way.
  const parts = sql.split(';').filter((part) => part.trim());
  return parts.length <= 1 || parts.every((part) => firstWord(part) === 'PRAGMA');
}

const SETTING =
  /\bPRAGMA\s+(foreign_keys|cache_size|temp_store|busy_timeout|synchronous|recursive_triggers|legacy_alter_table)\s*=\s*-?\w+/gi;

/** The pragmas in a text that set how a connection behaves, by name. They last only as long as the connection. */
export function connectionSettings(sql: string): [name: string, sql: string][] {
  return Array.from(sql.matchAll(SETTING), ([text, name = '']) => [name.toLowerCase(), text]);
}
