import type { ReadDb } from '@/db';
import { errorText } from '@/db/sql-helpers';
import { TABLES_WITH_TOKENS, withEmptyStandIns } from './without-tokens';

/** Beside these, the ones of `without-tokens.ts`, which are read through their stand-ins only. */
const OPEN_TABLES = [
  'customers',
  'global_units',
  'inventory',
  'product_categories',
  'product_uom_stacks',
  'products',
  'store_settings',
  'transactions',
];

interface Step {
  opcode: string;
  /** Of an opened table or index: its first page, and the database that it is in. */
  p2: number;
  p3: number;
}

const notAllowed = (tables: readonly string[]) => new Error(`Query blocked: table not allowed (${tables.join(', ')}).`);

/** Goes by the program that SQLite compiles, so no way of writing a table's name gets past it. Nothing runs. */
export async function assertReadsOnlyAllowedTables(db: ReadDb, statement: string): Promise<void> {
  const [first = ''] = statement.split(';');
  const compiled = await compile(db, first).catch((error: unknown) => {
    const unknownTable = /no such table: (\S+)/.exec(errorText(error))?.[1]?.toLowerCase();
    if (unknownTable && !TABLES_WITH_TOKENS.includes(unknownTable)) throw notAllowed([unknownTable]);
    throw first === statement ? error : new Error('Multiple statements are not allowed.');
  });
  const place = (table: string) => first.toLowerCase().search(new RegExp(`\\b${table}\\b`));
  const refused = [...new Set(await tablesOf(db, compiled))].filter((table) => !OPEN_TABLES.includes(table));
  if (refused.length > 0) throw notAllowed(refused.sort((a, b) => place(a) - place(b)));
  // It might never end, and the till shares its connection.
  if (compiled.plan.includes('RECURSIVE STEP')) throw new Error('Query blocked: recursive queries are not allowed.');
}

async function compile(db: ReadDb, statement: string) {
  // By itself first: a text that compiles only inside brackets has closed them.
  await db.getAllAsync(`EXPLAIN ${statement}`);
  const probe = await withEmptyStandIns(db, statement);
  const steps = await db.getAllAsync<Step>(`EXPLAIN ${probe}`);
  const plan = await db.getAllAsync<{ detail: string }>(`EXPLAIN QUERY PLAN ${probe}`);
  return { steps, plan: plan.map(({ detail }) => detail) };
}

async function tablesOf(db: ReadDb, { steps, plan }: { steps: Step[]; plan: string[] }): Promise<string[]> {
  const pages = await db.getAllAsync<{ rootpage: number; tbl_name: string }>(
    'SELECT rootpage, tbl_name FROM sqlite_master',
  );
  const tableAt = new Map(pages.map(({ rootpage, tbl_name }) => [rootpage, tbl_name.toLowerCase()]));
  const stored = steps
    .filter(({ opcode }) => ['OpenRead', 'OpenWrite', 'ReopenIdx'].includes(opcode))
    .map(({ p2, p3 }) => (p3 === 0 ? (tableAt.get(p2) ?? 'sqlite_master') : 'temp'));
  if (!steps.some(({ opcode }) => opcode === 'VOpen')) return stored;
  // The plan knows these by their alias, which may be the name of an open table.
  const virtual = plan.flatMap((line) => /^SCAN (\w+) VIRTUAL TABLE/.exec(line)?.[1]?.toLowerCase() ?? []);
  return [...stored, virtual.find((name) => !OPEN_TABLES.includes(name)) ?? 'virtual table'];
}
