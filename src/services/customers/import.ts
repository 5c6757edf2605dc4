/*
 * Turns a customer CSV into rows of the local database in two steps: a check that only reads, then
 * a write in small chunks. The check maps the columns, builds a record per row and gives each an
 * outcome, judged against the customers, institutions and departments on the device. Outcomes
 * chosen by the caller get their store id in toImportItems, and importCustomersBatch writes each
 * as a customer plus its sync entry. One bad row or chunk is reported in the results and doesn't
 * end the run. The institution reference is a separate read that lists names with their ids.
 */
import { withLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { insertOneRow } from '@/db/one-row';
import { chunkList } from '@/db/sql-helpers';
import { findCountryByCode } from '@/lib/countries/country-dial-codes';
import type { Candidate } from '@/lib/customers/import/duplicates';
import {
  applyCustomerMapping,
  type CustomerMapping,
  MAX_CUSTOMER_IMPORT_ROWS,
  type MappedCustomers,
  sniffCustomerCsv,
  stopsImport,
  validateCustomerMapping,
} from '@/lib/customers/import/mapping';
import {
  type CustomerImportOutcome,
  type CustomerImportResult,
  classifyCustomerImportRows,
  summarizeCustomerImport,
} from '@/lib/customers/import/outcomes';
import { buildCustomerImportRow } from '@/lib/customers/import/rows';
import { csvText } from '@/lib/documents/csv';
import { newId } from '@/lib/ids';
import { messageOr } from '@/lib/values/error-message';
import { nextTask } from '@/platform/next-task';
import { type LocalWrite, triggerForegroundSync, writeLocally } from '@/services/local-write';
import { localDataEvents } from '@/stores/local-data-events';
import { newCustomerRow } from './create';
import { storeCountryCode } from './read';

/** A sale waits for the chunk that is being written, so a chunk is short. */
const CHUNK_SIZE = 20;

const MISSING_NAME =
  'Missing "Name" column in CSV. Use the template headers (Name, Phone, Email, …) or match a column to Name.';
export const TRUNCATED_NOTICE = `Stopped at ${MAX_CUSTOMER_IMPORT_ROWS.toLocaleString('en')} customers. Split the rest into another file.`;

export interface CustomerImportValidation {
  outcomes: CustomerImportOutcome[];
  summary: ReturnType<typeof summarizeCustomerImport>;
  truncated: boolean;
  /** Row 0 is the file itself. */
  invalidRecords: { row: number; error: string }[];
}

/**
 * A mapping given by the caller replaces the suggested one whole; the two aren't merged.
 */
export async function validateCustomersCsv(
  storeId: string,
  text: string,
  mapping?: CustomerMapping,
): Promise<CustomerImportValidation> {
  const sniff = sniffCustomerCsv(text);
  const columns = mapping ?? sniff.suggestedMapping;
  const issue = validateCustomerMapping(columns, sniff.headers).find(stopsImport);
  // An error from reading the file comes before a mapping issue. Either one ends the check here,
  // so no row is looked at and the result holds a single record for row 0.
  const error = sniff.error ?? (issue?.kind === 'missing_name' ? MISSING_NAME : issue?.message);
  if (!error) return validateCustomerImportRows(storeId, applyCustomerMapping(sniff, columns));
  return { outcomes: [], summary: summarizeCustomerImport([]), truncated: false, invalidRecords: [{ row: 0, error }] };
}

export async function validateCustomerImportRows(
  storeId: string,
  { rows, truncated }: MappedCustomers,
): Promise<CustomerImportValidation> {
  const storeCountry = await storeCountryCode(storeId);
  const known = await withLocalDb(async (db) => {
    // The table name goes straight into the SQL text, so pass only fixed names such as the two
    // below.
    const idsOf = async (table: string) =>
      new Set(
        (await db.getAllAsync<{ id: string }>(`SELECT id FROM ${table} WHERE deleted_at IS NULL`)).map(({ id }) => id),
      );
    return {
      knownInstitutionIds: await idsOf('institutions'),
      knownDepartmentIds: await idsOf('departments'),
      // Those switched off too: a file's inactive rows would otherwise come in anew each time it is taken up.
      existing: await db.getAllAsync<Candidate>(
        'SELECT name, phone, email, town, address FROM customers WHERE store_id = ? AND deleted_at IS NULL',
        [storeId],
      ),
    };
  });
  const country = findCountryByCode(storeCountry);
  const built = rows.map((row) => buildCustomerImportRow(row, country));
  const outcomes = classifyCustomerImportRows(built, { ...known, storeCountry });
  // Only skipped rows are listed here; rows with another status are found in outcomes alone.
  const invalidRecords = outcomes.flatMap(({ row, status, reason }) =>
    status === 'skipped' ? { row, error: reason ?? 'Skipped' } : [],
  );
  // Truncation doesn't block the import: the rows that were kept still have their outcomes, and
  // this notice is added beside them.
  if (truncated) invalidRecords.push({ row: 0, error: TRUNCATED_NOTICE });
  return { outcomes, summary: summarizeCustomerImport(outcomes), truncated, invalidRecords };
}

/**
 * Outcomes of every status pass through, and the batch writes whatever it is given, so filter to
 * the ready ones first.
 */
export const toImportItems = (storeId: string, outcomes: readonly CustomerImportOutcome[]) =>
  outcomes.map(({ row, record }) => ({ row, record: { ...record, store_id: storeId } }));

type ImportItem = ReturnType<typeof toImportItems>[number];

/**
 * done counts failed rows as well as imported ones, and chunk starts at 1.
 */
export type CustomerImportProgress = Record<'done' | 'total' | 'imported' | 'failed' | 'chunk' | 'chunks', number>;

interface ImportOptions {
  importBatchId?: string;
  chunkSize?: number;
  onProgress?(progress: CustomerImportProgress): void;
  /**
   * Asked once before each chunk, so a chunk that has begun is finished. It must go on answering
   * true, or a later chunk is written after all.
   */
  shouldStop?(): boolean;
}

interface Batch {
  batchId: string;
  createdBy: string | null;
}

export async function importCustomersBatch(
  items: readonly ImportItem[],
  actor: { actorUserId?: string | null } = {},
  options: ImportOptions = {},
) {
  const batch = { batchId: options.importBatchId ?? newId(), createdBy: actor.actorUserId ?? null };
  // A size of zero or less becomes 1. With the default of 20, 45 items make chunks of 20, 20 and
  // 5.
  const chunks = chunkList(items, Math.max(1, options.chunkSize ?? CHUNK_SIZE));
  const results: CustomerImportResult[] = [];
  // The keys are the result statuses themselves, since the loop adds to counts[status].
  const counts = { imported: 0, failed: 0, not_started: 0 };
  for (const [place, chunk] of chunks.entries()) {
    const stops = options.shouldStop?.();
    const written = stops
      ? chunk.map(({ row }) => ({ row, status: 'not_started' as const }))
      : await writeChunk(chunk, batch, place);
    for (const { status } of written) counts[status] += 1;
    results.push(...written);
    // Chunks passed over after a stop still add a not_started result for each row, but report no
    // progress and need no pause.
    if (stops) continue;
    const { imported, failed } = counts;
    options.onProgress?.({
      done: results.length,
      total: items.length,
      imported,
      failed,
      chunk: place + 1,
      chunks: chunks.length,
    });
    // Gives other waiting work a turn before the next chunk.
    await new Promise<void>((resume) => nextTask(resume));
  }
  // With nothing imported, nobody is told. The sync isn't awaited and its failure is only logged,
  // so it can't turn a finished import into an error.
  if (counts.imported > 0) {
    localDataEvents.emit({ source: 'local-write', reason: 'customer-import', tables: ['customers'] });
    triggerForegroundSync().catch((error) => console.warn('[customerService] Failed to trigger sync:', error));
  }
  return {
    batchId: batch.batchId,
    success: counts.imported,
    failed: counts.failed,
    notStarted: counts.not_started,
    results,
  };
}

/** Screens and sync hear of the whole batch once, at its end. */
function writeChunk(chunk: readonly ImportItem[], batch: Batch, place: number): Promise<CustomerImportResult[]> {
  const label = `importCustomersBatch:${batch.batchId}:${place}`;
  return writeLocally({ reason: 'customer-import', tables: [], label, askForSync: false }, async (write) => {
    const results: CustomerImportResult[] = [];
    for (const item of chunk) {
      const { row } = item;
      try {
        // Each row has its own transaction, handed the chunk's write.tx, so a failed row is
        // recorded and the loop goes on to the next.
        const customerId = await withDbTransaction(() => insertImportedCustomer(write, item, batch), label, write.tx);
        results.push({ row, status: 'imported', customerId });
      } catch (error) {
        console.error('Import Error Row:', row, error);
        results.push({ row, status: 'failed', error: messageOr(error, 'Could not save row') });
      }
    }
    // This list counts only if the whole write succeeds. If it rejects, the catch below reports
    // every row of the chunk as failed, even those marked imported here.
    return results;
  }).catch((error) =>
    chunk.map(({ row }) => ({ row, status: 'failed', error: messageOr(error, 'Could not save this chunk') })),
  );
}

/** In nobody's book, whoever imports. */
async function insertImportedCustomer(write: LocalWrite, { row, record }: ImportItem, batch: Batch): Promise<string> {
  // is_active comes after the spread so that the file's value wins over the new row's, as 0 or 1
  // for the column.
  const customer = {
    ...newCustomerRow({ ...record, created_by: batch.createdBy }),
    is_active: Number(record.is_active),
  };
  await insertOneRow(write.db, 'customers', customer);
  // The batch id and the source row travel only in the sync entry; the local customer row is
  // inserted without them.
  const payload = { ...customer, import_batch_id: batch.batchId, import_source_row: row };
  await write.enqueue({ entityType: 'customers', entityId: customer.id, operation: 'create', payload });
  return customer.id;
}

export async function importCustomersCsv(storeId: string, text: string) {
  const { outcomes, invalidRecords } = await validateCustomersCsv(storeId, text);
  const ready = outcomes.filter(({ status }) => status === 'ready');
  // Takes no stop or progress callbacks, so it runs through all ready rows. With 10 ready, 1 of
  // them failing to save, and 2 skipped, it returns success 9 and failed 3.
  const { success, failed } = await importCustomersBatch(toImportItems(storeId, ready));
  return {
    success,
    failed: failed + invalidRecords.length,
    errors: invalidRecords.map(({ row, error }) => `Row ${row}: ${error}`),
  };
}

/**
 * An institution with three departments gives three lines, and one without any still gives a line,
 * its department fields null. A department that names no store counts for every outlet; an
 * institution must belong to the outlet's merchant.
 */
export async function getInstitutionReferenceCsv(storeId: string): Promise<string> {
  const rows = await withLocalDb((db) =>
    db.getAllAsync<Record<'name' | 'id' | 'department' | 'departmentId', string | null>>(
      `SELECT i.name, i.id, d.name AS department, d.id AS departmentId FROM institutions i
       LEFT JOIN departments d ON d.institution_id = i.id AND d.deleted_at IS NULL AND COALESCE(d.store_id, ?1) = ?1
       WHERE i.deleted_at IS NULL AND COALESCE(i.status, 'active') = 'active'
         AND i.merchant_id = (SELECT merchant_id FROM stores WHERE id = ?1)
       ORDER BY i.name COLLATE NOCASE, d.name COLLATE NOCASE`,
      [storeId],
    ),
  );
  if (rows.length === 0)
    throw new Error('No institutions on this device yet. Use Sync now, then download the reference again.');
  const lines = rows.map(({ name, id, department, departmentId }) => [name, id, department, departmentId]);
  return csvText([['Institution Name', 'Institution ID', 'Department Name', 'Department ID'], ...lines]);
}
