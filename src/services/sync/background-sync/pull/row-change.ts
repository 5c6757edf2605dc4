import type { LocalDb } from '@/db';
import { normalizeOplogChange, type PulledChange } from '@/db/marks/oplog-cursor';
import { isRecord } from '@/lib/values/guards';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import type { OpenCustomerCredit } from '@/services/sync/local-store/customers';
import type { SaleItemProjectionBatch } from '@/services/sync/sync-apply/sale-item-projection';
import type { RowRef, UnsentIndex } from '@/services/sync/sync-apply/unsent-index';

/** One change of the server, as the rules of the tables take it. */
export interface RowChange extends RowRef {
  readonly table: string;
  /** "create", "update", "delete" or another word. */
  readonly operation: string;
  /** The row as the server has it. */
  readonly row: ServerRow;
  /** When the server wrote it; the row's own times may be a device's. */
  readonly serverTime: string | null;
  readonly pulled: PulledChange;
}

/**
 * What became of a change. "applied" also stands for one that needs no writing, "skipped" for one that says too little,
 * and "held" for one that waits until this device has sent its own work on the row.
 */
export type Outcome = 'applied' | 'skipped' | 'held' | { readonly error: string };
export type Outcomes = Map<RowChange, Outcome>;

/** What the rules share while changes are applied. All of it belongs to one transaction. */
export interface Page {
  readonly db: LocalDb;
  readonly now: string;
  /** The outlet that is open. */
  readonly storeId: string | null;
  /** Every change of the page, in the order in which the server made them. */
  readonly changes: readonly RowChange[];
  readonly unsent: UnsentIndex;
  /**
   * Tables of which older changes wait among the dead letters. Null while those letters themselves are applied: they are
   * settled one by one.
   */
  readonly waitingTables: Set<string> | null;
  readonly projection: SaleItemProjectionBatch;
  /** Customers whose balance is ahead of the server's; read once, when a rule asks. */
  readonly openCredit: () => Promise<OpenCustomerCredit>;
}

/** Applies changes of a page and says what became of each. */
export type ApplyChanges = (page: Page, changes: readonly RowChange[]) => Promise<Outcomes>;

/** One try at some changes of a page. What it says of them counts only when the whole try went through. */
export interface Run extends Page {
  readonly outcomes: Outcomes;
}

export interface TableRule {
  /** For rows without an id of their own: the columns that name one, in the order in which ids join them. */
  readonly key?: readonly string[];
  write(run: Run, changes: readonly RowChange[]): Promise<void>;
  remove(run: Run, changes: readonly RowChange[]): Promise<void>;
  /** Whether the change would undo unsent work of this device. */
  isHeld(page: Page, change: RowChange): boolean;
}

function isPulledChange(change: unknown): change is PulledChange {
  return isRecord(change) && typeof change.table === 'string' && isRecord(change.data);
}

/** The changes of an answer; what isn't one is left out. */
export function readPulledChanges(list: unknown): PulledChange[] {
  return Array.isArray(list) ? list.map(normalizeOplogChange).filter(isPulledChange) : [];
}

export function readRowChange(
  pulled: PulledChange,
  key: readonly string[] = ['id'],
  openStoreId: string | null = null,
): RowChange {
  const { table, operation, data, entity_id } = pulled;
  const row = key.length > 1 ? withKeyColumns(data, key, entity_id) : data;
  const storeId = filledText(row.store_id) ?? filledText(row.tenant_id) ?? openStoreId;
  const isDelete = operation === 'delete' || Boolean(row.deleted_at || row.deleted);
  // A row can't be written without its key, but a delete may name it otherwise.
  const otherName = entity_id && (isDelete || key.length === 1) ? String(entity_id) : null;
  return {
    table,
    operation: isDelete ? 'delete' : operation,
    id: nameOf(row, key, storeId) ?? otherName,
    storeId,
    row,
    serverTime: filledText(pulled.server_timestamp),
    pulled,
  };
}

function nameOf(row: ServerRow, key: readonly string[], storeId: string | null): string | null {
  let name = '';
  for (const column of key) {
    const part = column === 'store_id' ? storeId : row[column];
    if (part === undefined || part === null || part === '') return null;
    name = name ? `${name}:${part}` : String(part);
  }
  return name;
}

/** A delete may name its row by the id alone. */
function withKeyColumns(row: ServerRow, key: readonly string[], id: string | null): ServerRow {
  if (key.every((column) => column in row)) return row;
  const parts = id?.split(':') ?? [];
  if (parts.length !== key.length) return row;
  return { ...Object.fromEntries(key.map((column, index) => [column, parts[index]])), ...row };
}
