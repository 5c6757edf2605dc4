/*
 * Decides which rows of a supplier file can be imported, and words the outcome. planSupplierImport
 * compares each row with the existing suppliers and the rows before it; buildSupplierReviewRows
 * joins that plan with the applied rows; the later functions count, label and export the result.
 * Plan, rows and import results are all matched by line number, so a line must be unique within a
 * file.
 */
import { customerPhoneKey } from '@/lib/customers/phone';
import { buildCsv } from '@/lib/documents/csv';
import { wordOf } from '@/lib/values/words';
import type { AppliedSupplierRow, SupplierImportRow } from './columns';

// What becomes of each row of a file. The server plans, as only it knows all suppliers.

export interface SupplierMatch {
  kind: 'name' | 'phone' | 'email';
  /** A supplier of the organisation, or an earlier row of the same file. */
  source: 'existing' | 'file';
  supplier_name: string;
  line?: number;
}

export interface SupplierImportPlanEntry {
  line: number;
  status: 'ready' | 'review' | 'skipped';
  issues: { message: string }[];
  match?: SupplierMatch;
}

export interface SupplierImportResult {
  results: { line: number; status: 'imported' | 'not_imported'; reason?: string; supplier_id?: string }[];
}

interface KnownSupplier {
  name?: unknown;
  contact_phone?: unknown;
  contact_email?: unknown;
}

/**
 * Fields of known suppliers are typed unknown, so whatever isn't a string is read as empty.
 */
const text = (value: unknown) => (typeof value === 'string' ? value : '');

/** "Densu Beverages Ltd." and "densu  beverages ltd" are one name. */
const nameKey = (name: unknown) =>
  wordOf(name)
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim() || wordOf(name);

/**
 * The order ranks the matches: planSupplierImport reports only the first kind found, so a name
 * goes before a phone and a phone before an email. An empty key means that there is nothing to
 * compare.
 */
const keysOf = (supplier: KnownSupplier, country?: string | null) =>
  [
    ['name', nameKey(supplier.name)],
    ['phone', customerPhoneKey(text(supplier.contact_phone), country)],
    ['email', wordOf(supplier.contact_email)],
  ] as const;

/** Somebody who may be there already is for a person to decide. */
export function planSupplierImport(
  rows: readonly SupplierImportRow[],
  existing: readonly KnownSupplier[],
  /** Where a number without a country's code belongs. */
  country?: string | null,
): SupplierImportPlanEntry[] {
  // The kind is part of each key, so a name can't match another supplier's phone or email.
  const known = new Map<string, Omit<SupplierMatch, 'kind'>>();
  const note = (supplier: KnownSupplier, match: Omit<SupplierMatch, 'kind'>) => {
    for (const [kind, key] of keysOf(supplier, country)) {
      // Whoever is noted first keeps the key. Without the test for an empty key, all suppliers
      // lacking a phone would match each other.
      if (key && !known.has(`${kind}:${key}`)) known.set(`${kind}:${key}`, match);
    }
  };
  // Must run before the rows, so that an existing supplier is named as the match rather than an
  // earlier row with the same key.
  for (const supplier of existing) note(supplier, { source: 'existing', supplier_name: text(supplier.name) });
  return rows.map((row): SupplierImportPlanEntry => {
    const { line, name } = row;
    // Returns before the row is noted, so later rows are not compared with the phone or email of a
    // row without a name.
    if (!name.trim()) return { line, status: 'skipped', issues: [{ message: 'Supplier name is blank.' }] };
    const [match] = keysOf(row, country).flatMap(([kind, key]) => {
      const found = key ? known.get(`${kind}:${key}`) : undefined;
      return found ? { kind, ...found } : [];
    });
    // Must follow the lookup, or each row would match itself. If rows 2 and 3 share a name that no
    // existing supplier has, row 2 is ready and row 3 needs review because of row 2. Rows under
    // review are noted as well.
    note(row, { source: 'file', supplier_name: name, line });
    return match ? { line, status: 'review', issues: [], match } : { line, status: 'ready', issues: [] };
  });
}

export function describeSupplierMatch({ kind, source, supplier_name, line }: SupplierMatch): string {
  const same = { name: 'Same name as', phone: 'Same phone as', email: 'Same email as' }[kind];
  return source === 'existing'
    ? `${same} existing supplier "${supplier_name}".`
    : `${same} row ${line} "${supplier_name}" in this file.`;
}

export interface SupplierReviewRow {
  line: number;
  status: SupplierImportPlanEntry['status'];
  name: string;
  contact: string;
  notes: string[];
}

/**
 * Missing and empty parts are left out, so no separator stands alone.
 */
export const supplierContactLine = (supplier: {
  contact_name?: string | null;
  contact_phone?: string | null;
  contact_email?: string | null;
}): string => [supplier.contact_name, supplier.contact_phone, supplier.contact_email].filter(Boolean).join(' · ');

export function buildSupplierReviewRows(
  applied: readonly AppliedSupplierRow[],
  plan: readonly SupplierImportPlanEntry[],
): SupplierReviewRow[] {
  // The plan decides which rows appear and in what order; this map only adds what the file said.
  const byLine = new Map(applied.map((entry) => [entry.row.line, entry]));
  return plan.map(({ line, status, issues, match }) => {
    // A planned line with no applied row still shows, with an empty name and contact and no
    // warnings.
    const { row, warnings = [] } = byLine.get(line) ?? {};
    const verdict = status === 'skipped' ? issues.map(({ message }) => message) : match && describeSupplierMatch(match);
    // The verdict comes before the warnings. It may be a text, a list or nothing, and `flat` makes
    // one list of them.
    const notes = [verdict ?? [], warnings].flat();
    return { line, status, name: row?.name ?? '', contact: row ? supplierContactLine(row) : '', notes };
  });
}

/**
 * Lists only the rows that need a decision; ready rows need no mention and skipped ones are never
 * offered.
 */
export const reviewLinesToInclude = (rows: readonly SupplierReviewRow[], includeReview: boolean): number[] =>
  includeReview ? rows.filter(({ status }) => status === 'review').map(({ line }) => line) : [];

/**
 * With 5 ready, 2 under review and 1 skipped, this gives 7 if the review rows are included and 5
 * if not.
 */
export const countSupplierImport = (rows: readonly SupplierReviewRow[], includeReview: boolean): number =>
  rows.filter(({ status }) => status === 'ready').length + reviewLinesToInclude(rows, includeReview).length;

const STATUS_LABELS = { ready: 'Ready', review: 'Needs review', skipped: 'Skipped' };

type ResultRow = SupplierImportResult['results'][number];

/**
 * Once there is a result it replaces the planned status.
 */
export const supplierOutcomeLabel = ({ status }: SupplierReviewRow, result?: ResultRow): string =>
  result ? (result.status === 'imported' ? 'Imported' : 'Not imported') : STATUS_LABELS[status];

/**
 * The reason from the import comes first, and is taken out of the notes so that it isn't told
 * twice.
 */
export const supplierOutcomeNotes = ({ notes }: SupplierReviewRow, result?: ResultRow): string[] =>
  result?.reason ? [result.reason, ...notes.filter((note) => note !== result.reason)] : notes;

export function buildSupplierImportReportCsv(
  rows: readonly SupplierReviewRow[],
  { result, onlyIssues = false }: { result?: SupplierImportResult | null; onlyIssues?: boolean } = {},
): string {
  // Without a result the map is empty, so the report falls back on the planned statuses and can be
  // made before the import.
  const results = new Map(result?.results.map((entry) => [entry.line, entry]));
  // With onlyIssues, a ready row stays if it has notes, for example about an email that was left
  // empty.
  const told = rows.filter(({ status, notes }) => !onlyIssues || status !== 'ready' || notes.length > 0);
  return buildCsv(
    ['Row', 'Supplier', 'Contact', 'Status', 'Notes'],
    told.map((row) => {
      const own = results.get(row.line);
      return [
        row.line,
        row.name,
        row.contact,
        supplierOutcomeLabel(row, own),
        supplierOutcomeNotes(row, own).join(' '),
      ];
    }),
  );
}
