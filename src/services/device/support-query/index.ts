/*
 * Runs a pasted support query against the local database and returns the rows as JSON text, or an
 * error message in their place. The text passes the permission check, then the checks on its form,
 * then the check of the tables it reads, and only then runs with tokens kept out and the row count
 * capped. Everything happens inside one try, so refusals and SQLite errors come back in the answer
 * and do not reject.
 */
import { withLocalDb } from '@/db';
import { errorText } from '@/db/sql-helpers';
import { isOwnerLikeRole } from '@/lib/permissions/roles';
import { assertReadsOnlyAllowedTables } from './tables-read';
import { withoutTokens } from './without-tokens';

const SUPPORT_QUERY_PREFIX = 'XHNC-GXOHPLF:';

const MOST_ROWS = 100;
/**
 * Looks for whole words anywhere in the statement, so the function `replace()` is refused as well,
 * while a column such as updated_at passes.
 */
const BLOCKED_WORDS =
  /\b(?:insert|update|delete|alter|drop|create|truncate|replace|pragma|attach|detach|vacuum|reindex)\b/i;

export interface SupportQueryAsker {
  canSettingsUpdate: boolean;
  storeMemberRole?: string | null;
  accountUserRole?: string | null;
}

/** One of the two is empty. */
export interface SupportQueryAnswer {
  error: string;
  result: string;
}

/**
 * Settings permission or an owner-like store role is enough. The account role counts only as admin
 * or support, whatever its case and surrounding spaces; an account role of owner does not.
 */
export function canRunPosSupportSqlQuery(asker: SupportQueryAsker): boolean {
  if (asker.canSettingsUpdate || isOwnerLikeRole(asker.storeMemberRole)) return true;
  return ['admin', 'support'].includes((asker.accountUserRole ?? '').trim().toLowerCase());
}

export async function runSupportQuery(text: string, asker: SupportQueryAsker): Promise<SupportQueryAnswer> {
  try {
    if (!canRunPosSupportSqlQuery(asker)) throw new Error('You do not have permission to run support queries.');
    const statement = statementOf(text.trim());
    return await withLocalDb(async (db) => {
      await assertReadsOnlyAllowedTables(db, statement);
      if (statement.includes(';')) throw new Error('Multiple statements are not allowed.');
      const query = withLimit(statement);
      // Inside brackets nothing but a query compiles, and whatever its own LIMIT means, the outer one holds.
      const rows = await db.getAllAsync(`SELECT * FROM (${await withoutTokens(db, query)}) LIMIT ${MOST_ROWS}`);
      // `query` is the statement with its limit, not the wrapped text that ran.
      return { error: '', result: JSON.stringify({ rowCount: rows.length, query, rows }, null, 2) };
    });
  } catch (error) {
    // Whoever writes the query needs SQLite's own words.
    return { error: errorText(error) || 'Failed to execute query.', result: '' };
  }
}

function statementOf(text: string): string {
  if (!text) throw new Error('Paste a support query first.');
  if (!text.toUpperCase().startsWith(SUPPORT_QUERY_PREFIX)) {
    throw new Error(`Support queries must start with ${SUPPORT_QUERY_PREFIX}.`);
  }
  // Only semicolons at the very end go. One further in stays, and runSupportQuery refuses it.
  const statement = text.slice(SUPPORT_QUERY_PREFIX.length).trimStart().replace(/;+$/, '');
  if (!/^select\b/i.test(statement)) throw new Error('Only read-only SELECT support queries are allowed.');
  if (BLOCKED_WORDS.test(statement)) throw new Error('Query blocked: only read-only SELECT statements are allowed.');
  return statement;
}

function withLimit(statement: string): string {
  // Reads the first LIMIT followed by a number. Without one, Number(undefined) is NaN, the
  // comparison is false and LIMIT 100 is added. `LIMIT 0, 150` is read as 0 and passes, and the
  // outer LIMIT still gives at most 100 rows.
  const limit = /\blimit\s+(\d+)/i.exec(statement)?.[1];
  if (Number(limit) > MOST_ROWS) throw new Error(`Support queries are capped at LIMIT ${MOST_ROWS}.`);
  return limit ? statement : `${statement} LIMIT ${MOST_ROWS}`;
}
