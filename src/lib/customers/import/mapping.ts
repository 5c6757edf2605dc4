import { csvText } from '@/lib/documents/csv';
import {
  blankPlaceholder,
  type CsvRecord,
  type CsvSniffResult,
  cleanCell,
  normalizeHeader,
  scoreHeadersByAliases,
  sniffCsv,
  uniqueParts,
} from '@/lib/documents/csv-reading';

// Which column of a file feeds which field of a customer.

const one = <Key extends string>(key: Key, label: string, words: string) => ({
  key,
  label,
  words: words.split(' '),
  several: false,
});
const many = <Key extends string>(key: Key, label: string, words: string) => ({
  ...one(key, label, words),
  several: true,
});

const PHONE = one(
  'phone',
  'Phone',
  'phone phone_number phone_no mobile mobile_number mobile_phone telephone tel cell contact_number contact phone_1 portable numero',
);

export const CUSTOMER_IMPORT_TARGETS = [
  one(
    'name',
    'Name',
    'name customer_name customer full_name client_name client business_name shop_name company nom_complet nom_client',
  ),
  one('first_name', 'First name', 'first_name firstname given_name prenom prenoms'),
  one('last_name', 'Last name', 'last_name lastname surname family_name nom'),
  PHONE,
  many(
    'alt_phone',
    'Other phone',
    'alt_phone alternate_phone alternative_phone other_phone phone_2 phone2 mobile_2 whatsapp whats_app',
  ),
  one('country_code', 'Country code', 'country_code dial_code calling_code'),
  one('email', 'Email', 'email e_mail email_address e_mail_address'),
  many('address', 'Address', 'address street street_address address_1 address_line_1 location adresse'),
  many('address_extra', 'More address', 'address_2 address_line_2 landmark area digital_address'),
  one('town', 'Town', 'town city village ville commune'),
  many('notes', 'Notes', 'notes note comments comment remarks remarque remarques'),
  many('source_ref', 'Reference', 'customer_id customer_code customer_no account_number code reference ref id'),
  many('plus_code', 'Plus code', 'plus_code pluscode'),
  one('status', 'Status', 'status active is_active'),
  one('latitude', 'Latitude', 'latitude lat'),
  one('longitude', 'Longitude', 'longitude lng lon long'),
  one('institution_id', 'Institution ID', 'institution_id employer_id'),
  one('department_id', 'Department ID', 'department_id'),
];

export type ImportTarget = (typeof CUSTOMER_IMPORT_TARGETS)[number]['key'];
export type CustomerMapping = readonly (ImportTarget | null)[];
export type CustomerSniff = CsvSniffResult<ImportTarget | null>;

export const MAX_CUSTOMER_IMPORT_ROWS = 10_000;

const SAMPLE = { name: 'Example Customer', phone: '0201234567' };

export const customerCsvTemplate = (): string =>
  csvText([
    'Name,Phone,Email,Address,Town,Notes,Status,Latitude,Longitude,Institution ID,Department ID'.split(','),
    [SAMPLE.name, SAMPLE.phone, '', '12 Market Road', 'Accra', 'This row is never imported', 'Active', '', '', '', ''],
  ]);

const ALIASES = Object.fromEntries(CUSTOMER_IMPORT_TARGETS.map(({ key, words }) => [key, words]));

export const sniffCustomerCsv = (text: string): CustomerSniff =>
  sniffCsv(text, {
    subject: 'customer',
    aliasScore: (cells) => scoreHeadersByAliases(cells, ALIASES),
    suggestMapping: suggestCustomerMapping,
  });

export function suggestCustomerMapping(headers: readonly string[]): (ImportTarget | null)[] {
  const names = headers.map(normalizeHeader);
  const mapping = names.map((): ImportTarget | null => null);
  const free = (word: string) => names.flatMap((name, column) => (name === word && !mapping[column] ? column : []));
  for (const { key, words, several } of CUSTOMER_IMPORT_TARGETS) {
    if ((key === 'first_name' || key === 'last_name') && mapping.includes('name')) continue;
    for (const column of words.flatMap(free).slice(0, several ? undefined : 1)) mapping[column] = key;
  }
  const secondPhone = names.findIndex((name, column) => !mapping[column] && PHONE.words.includes(name));
  if (secondPhone >= 0 && !mapping.includes('alt_phone')) mapping[secondPhone] = 'alt_phone';
  return mapping;
}

export interface MappingIssue {
  kind: 'missing_name' | 'name_conflict' | 'duplicate_target' | 'coordinate_pair';
  message: string;
}

export const stopsImport = (issue: MappingIssue): boolean => issue.kind !== 'coordinate_pair';

const columnsOf = (mapping: CustomerMapping, target: ImportTarget) =>
  mapping.flatMap((to, column) => (to === target ? column : []));

export function validateCustomerMapping(mapping: CustomerMapping, headers: readonly string[]): MappingIssue[] {
  const issues: MappingIssue[] = [];
  const hasName = mapping.includes('name');
  const hasNamePart = mapping.includes('first_name') || mapping.includes('last_name');
  if (!hasName && !hasNamePart)
    issues.push({ kind: 'missing_name', message: 'Match a column to Name (or First name + Last name).' });
  if (hasName && hasNamePart)
    issues.push({ kind: 'name_conflict', message: 'Both a full Name and First/Last name are matched. Choose one.' });
  for (const { key, label, several } of CUSTOMER_IMPORT_TARGETS) {
    const named = columnsOf(mapping, key).map((column) => `"${headers[column] || `Column ${column + 1}`}"`);
    const message = `${label} is matched to ${named.length} columns (${named.join(', ')}). Keep one.`;
    if (!several && named.length > 1) issues.push({ kind: 'duplicate_target', message });
  }
  if (mapping.includes('latitude') !== mapping.includes('longitude')) {
    issues.push({ kind: 'coordinate_pair', message: 'Match both Latitude and Longitude, or neither.' });
  }
  return issues;
}

export interface CustomerCsvRow {
  row: number;
  values: Partial<Record<ImportTarget, string>>;
  extraPhones: string[];
  altPhones: string[];
  plusCodes: string[];
  sourceRefs: { label: string; value: string }[];
}

export interface MappedCustomers {
  rows: CustomerCsvRow[];
  truncated: boolean;
}

const AS_THEY_STAND = [
  'country_code',
  'town',
  'status',
  'latitude',
  'longitude',
  'institution_id',
  'department_id',
] as const;
const PLUS_CODE = /^[23456789CFGHJMPQRVWX]{4,8}\+[23456789CFGHJMPQRVWX]{2,3}$/i;

const splitPhones = (cell: string) =>
  cell
    .split(/[/,;|&]|\bor\b/i)
    .map((part) => part.trim())
    .filter(Boolean);

/** The comma of "2,33E+11" and the slash of "N/A" part no numbers. */
const numbersIn = (cell: string) => (/^(\d,\d+e\+?\d+|n\/a)$/i.test(cell) ? [cell] : splitPhones(cell));

function mapRecord(
  { line, cells }: CsvRecord,
  columns: ReadonlyMap<ImportTarget, number[]>,
  headers: readonly string[],
): CustomerCsvRow {
  const all = (target: ImportTarget) => (columns.get(target) ?? []).map((column) => cleanCell(cells[column]));
  const first = (target: ImportTarget) => all(target)[0] ?? '';
  const filled = (...targets: ImportTarget[]) => targets.flatMap(all).filter(blankPlaceholder);
  const places = filled('address', 'address_extra');
  const [phone, ...extraPhones] = numbersIn(first('phone'));
  const values = {
    ...Object.fromEntries(AS_THEY_STAND.map((target) => [target, first(target)])),
    name: (first('name') || `${first('first_name')} ${first('last_name')}`).replace(/\s+/g, ' ').trim(),
    phone,
    email: filled('email')[0],
    address: uniqueParts(places.filter((part) => !PLUS_CODE.test(part))).join(', '),
    notes: uniqueParts(filled('notes')).join(' · '),
  };
  return {
    row: line,
    values: Object.fromEntries(Object.entries(values).filter(([, text]) => text)),
    extraPhones,
    altPhones: filled('alt_phone').flatMap(numbersIn).filter(blankPlaceholder),
    plusCodes: uniqueParts([...filled('plus_code'), ...places.filter((part) => PLUS_CODE.test(part))]),
    sourceRefs: (columns.get('source_ref') ?? [])
      .map((column) => ({ label: headers[column] ?? '', value: cleanCell(cells[column]) }))
      .filter(({ value }) => blankPlaceholder(value)),
  };
}

const holdsNothing = (row: CustomerCsvRow) =>
  [Object.keys(row.values), row.altPhones, row.plusCodes, row.sourceRefs].every((list) => list.length === 0);

/** A spreadsheet drops the leading zero of the sample's number. */
const isSample = ({ values }: CustomerCsvRow) =>
  values.name?.toLowerCase() === SAMPLE.name.toLowerCase() &&
  Number(values.phone?.replace(/\D/g, '')) === Number(SAMPLE.phone);

export function applyCustomerMapping(sniff: CustomerSniff, mapping: CustomerMapping): MappedCustomers {
  const columns = new Map(CUSTOMER_IMPORT_TARGETS.map(({ key }) => [key, columnsOf(mapping, key)]));
  const rows: CustomerCsvRow[] = [];
  for (const record of sniff.records) {
    const row = mapRecord(record, columns, sniff.headers);
    if (holdsNothing(row) || isSample(row)) continue;
    if (rows.length === MAX_CUSTOMER_IMPORT_ROWS) return { rows, truncated: true };
    rows.push(row);
  }
  return { rows, truncated: false };
}
