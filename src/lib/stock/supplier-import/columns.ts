/*
 * Reads a supplier file into rows that can be planned for import. sniffSupplierCsv parses the text
 * and suggests which column feeds which target, validateSupplierMapping reports what is wrong with
 * a mapping, and applySupplierMapping reads the records through it and gathers warnings. The list
 * of targets serves all three steps, with its order, labels and alias words. A mapping goes by
 * position, so it must stay in step with the headers and cells it was made for.
 */
import { describePhoneProblem, isImportEmail, normalizeImportPhone } from '@/lib/customers/import/rows';
import { buildCsv } from '@/lib/documents/csv';
import {
  blankPlaceholder,
  type CsvSniffResult,
  cleanCell,
  normalizeHeader,
  scoreHeadersByAliases,
  sniffCsv,
  uniqueParts,
} from '@/lib/documents/csv-reading';

// From the columns of a file to suppliers.

const words = (text: string) => text.split(' ');

/** In the order in which columns are matched. Of its words, the first that is a header wins. */
export const SUPPLIER_IMPORT_TARGETS = [
  {
    key: 'name',
    label: 'Supplier name',
    words: words(
      'supplier_name supplier vendor_name vendor name company_name company business_name business trading_name ' +
        'distributor_name distributor manufacturer wholesaler wholesaler_name organisation organization ' +
        'organisation_name organization_name firm supplier_company vendor_company',
    ),
  },
  {
    key: 'contact_name',
    label: 'Contact person',
    words: words(
      'contact_name contact_person contact_person_name contact rep sales_rep representative account_manager attention ' +
        'attn person owner manager key_contact primary_contact',
    ),
  },
  {
    key: 'contact_phone',
    label: 'Phone',
    words: words(
      'phone phone_number phone_no contact_phone contact_number contact_no mobile mobile_number mobile_no telephone tel ' +
        'cell cellphone whatsapp whatsapp_number supplier_phone vendor_phone office_phone phone_1 phone1',
    ),
  },
  {
    key: 'contact_email',
    label: 'Email',
    words: words('email email_address e_mail mail contact_email supplier_email vendor_email'),
  },
  {
    key: 'address',
    label: 'Address',
    words: words(
      'address street street_address physical_address location digital_address gps_address ghana_post_gps address_1 ' +
        'address1 address_line_1 address_2 address2 address_line_2 city town region area country',
    ),
  },
  {
    key: 'description',
    label: 'Notes',
    words: words(
      'notes note description remarks remark comment comments terms payment_terms category products supplies lead_time',
    ),
  },
] as const;

/**
 * Taken from the list above, so a target added there joins this type by itself.
 */
export type SupplierTarget = (typeof SUPPLIER_IMPORT_TARGETS)[number]['key'];
/**
 * The index is that of the column; null means that the column is not imported.
 */
export type SupplierMapping = readonly (SupplierTarget | null)[];
export type SupplierSniff = CsvSniffResult<SupplierTarget | null>;

/** Several columns may feed these; each of the others has one. */
const SEVERAL: readonly SupplierTarget[] = ['address', 'description'];
const ALIASES = Object.fromEntries(SUPPLIER_IMPORT_TARGETS.map(({ key, words: aliases }) => [key, aliases]));

export const MAX_SUPPLIER_IMPORT_ROWS = 2000;

const TEMPLATE_HEADERS = ['Supplier name', 'Contact person', 'Phone', 'Email', 'Address', 'Notes'];
/**
 * Ties the template to applySupplierMapping, which drops a row of this name, so a sample left in
 * the file is not imported.
 */
const SAMPLE_NAME = 'Sample Traders Ltd';

export const buildSupplierTemplateCsv = (): string =>
  buildCsv(TEMPLATE_HEADERS, [
    [SAMPLE_NAME, 'Abena Sarpong', '0201234567', 'orders@sample-traders.example', '12 Market Road, Accra', 'Net 30'],
  ]);

/**
 * A key that isn't in the list is shown as it stands.
 */
export const supplierImportTargetLabel = (target: string | null): string =>
  target ? (SUPPLIER_IMPORT_TARGETS.find(({ key }) => key === target)?.label ?? target) : "Don't import";

export const sniffSupplierCsv = (text: string): SupplierSniff =>
  sniffCsv(text, {
    subject: 'supplier',
    aliasScore: (cells) => scoreHeadersByAliases(cells, ALIASES, { name: 10 }),
    suggestMapping: suggestSupplierMapping,
  });

export function suggestSupplierMapping(headers: readonly string[]): (SupplierTarget | null)[] {
  const names = headers.map(normalizeHeader);
  const mapping = names.map((): SupplierTarget | null => null);
  for (const { key, words: aliases } of SUPPLIER_IMPORT_TARGETS) {
    // The aliases form the outer loop, so their order decides, not that of the columns. With the
    // normalized headers "vendor" and "supplier", column 1 becomes the name because "supplier"
    // stands earlier in the list, and column 0 stays null. Columns already given to an earlier
    // target are passed over.
    const free = aliases.flatMap((alias) => names.flatMap((name, at) => (name === alias && !mapping[at] ? at : [])));
    // A target with a single column takes only the first find; the other finds stay free for later
    // targets.
    for (const column of SEVERAL.includes(key) ? free : free.slice(0, 1)) mapping[column] = key;
  }
  return mapping;
}

export interface SupplierMappingIssue {
  kind: 'missing_name' | 'duplicate_target';
  message: string;
}

/**
 * Indexes come out in ascending order, so joined values follow the order of the columns in the
 * file.
 */
const columnsOf = (mapping: SupplierMapping, target: SupplierTarget) =>
  mapping.flatMap((to, column) => (to === target ? column : []));

/**
 * An empty list means that the mapping can be used. Only the name is required; other targets may
 * go without a column.
 */
export function validateSupplierMapping(mapping: SupplierMapping, headers: readonly string[]): SupplierMappingIssue[] {
  const issues: SupplierMappingIssue[] = [];
  if (!mapping.includes('name')) issues.push({ kind: 'missing_name', message: 'Match a column to Supplier name.' });
  for (const { key, label } of SUPPLIER_IMPORT_TARGETS) {
    const columns = columnsOf(mapping, key);
    if (columns.length < 2 || SEVERAL.includes(key)) continue;
    // A column without a header is told by its place, counted from 1: index 2 reads "Column 3".
    const named = columns.map((column) => (headers[column] ? `"${headers[column]}"` : `Column ${column + 1}`));
    const message = `${label} is matched to ${columns.length} columns (${named.join(', ')}). Keep one.`;
    issues.push({ kind: 'duplicate_target', message });
  }
  return issues;
}

export interface SupplierImportRow {
  /** Of the file. */
  line: number;
  /** May be empty. */
  name: string;
  /**
   * This and the fields below are absent, not empty, when the file has no usable value for them.
   */
  contact_name?: string;
  contact_phone?: string;
  contact_email?: string;
  address?: string;
  description?: string;
}

export interface AppliedSupplierRow {
  row: SupplierImportRow;
  warnings: string[];
}

/**
 * Runs of whitespace, line breaks included, shrink to one space, so a value always fits on one
 * line.
 */
const readCell = (cell: string | undefined) => blankPlaceholder(cleanCell(cell)).replace(/\s+/g, ' ').trim();

const GHANA = '+233';

/** A local number takes the outlet's dialling code. In Ghana a long number without a code is told as such. */
function phoneOf(cell: string, dialCode: string): { value?: string; warning?: string } {
  // One cell may list several numbers, divided by signs such as "/" or by the word "or". The word
  // boundaries keep "or" inside a longer word from splitting it.
  const parts = cell.split(/\s*(?:[/,;|&]|\bor\b)\s*/i);
  // Skips the empty part that a leading separator leaves. A cell of nothing but separators has no
  // other part, so the whole cell goes on to the check.
  const first = parts.find(Boolean) ?? cell;
  const { e164, problem } = normalizeImportPhone(first, dialCode === GHANA ? '' : dialCode);
  return { value: e164, warning: problem && describePhoneProblem(first, problem) };
}

function emailOf(cell: string): { value?: string; warning?: string } {
  // An empty cell is no mistake: it gives an empty value without a warning, which
  // applySupplierMapping later filters out.
  if (!cell || isImportEmail(cell)) return { value: cell.toLowerCase() };
  // No value is returned, so the row goes on without an email and the warning tells why.
  return { warning: `Email "${cell}" is not valid — left empty.` };
}

export function applySupplierMapping(
  { records }: Pick<SupplierSniff, 'records'>,
  mapping: SupplierMapping,
  dialCode = '',
): { rows: AppliedSupplierRow[]; truncated: boolean } {
  // Looked up once for the whole file rather than again for each record.
  const columns = new Map(SUPPLIER_IMPORT_TARGETS.map(({ key }) => [key, columnsOf(mapping, key)]));
  const rows: AppliedSupplierRow[] = [];
  for (const { line, cells } of records) {
    // Blank cells go before the join, so "12 Market Road", "" and "Accra" make "12 Market Road,
    // Accra" without a stray comma.
    const all = (target: SupplierTarget) =>
      uniqueParts((columns.get(target) ?? []).map((column) => readCell(cells[column])).filter(Boolean));
    // Should a target have several columns, the leftmost counts. One without a column reads index
    // -1, which is undefined, just like a cell that a short record lacks.
    const first = (target: SupplierTarget) => readCell(cells[columns.get(target)?.[0] ?? -1]);
    const name = first('name');
    const phone = first('contact_phone') ? phoneOf(first('contact_phone'), dialCode) : {};
    const email = emailOf(first('contact_email'));
    const more = {
      contact_name: first('contact_name'),
      contact_phone: phone.value,
      contact_email: email.value,
      address: all('address').join(', '),
      description: all('description').join(' · '),
    };
    const filled = Object.entries(more).filter(([, value]) => value);
    // A row with no usable value vanishes without a word. One that lacks only the name is kept, so
    // that planSupplierImport can report it as skipped.
    if ((!name && filled.length === 0) || name.toLowerCase() === SAMPLE_NAME.toLowerCase()) continue;
    // Stands after the skips above, so only a further usable row counts as cut off: exactly 2000
    // of them followed by blank ones still give `truncated: false`.
    if (rows.length === MAX_SUPPLIER_IMPORT_ROWS) return { rows, truncated: true };
    rows.push({
      row: { line, name, ...Object.fromEntries(filled) },
      warnings: [phone.warning, email.warning].flatMap((warning) => warning ?? []),
    });
  }
  return { rows, truncated: false };
}
