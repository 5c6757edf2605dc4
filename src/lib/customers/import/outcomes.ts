import { csvText } from '@/lib/documents/csv';
import {
  type Candidate,
  CustomerDuplicateIndex,
  type DuplicateMatch,
  describeDuplicate,
  isGenericName,
} from './duplicates';
import type { CustomerImportRow } from './rows';

// What becomes of each row of a file.

export interface CustomerImportOutcome extends Pick<CustomerImportRow, 'row' | 'name' | 'warnings' | 'original'> {
  status: 'ready' | 'review' | 'skipped';
  record: ReturnType<typeof recordOf>;
  reason?: string;
  match?: DuplicateMatch;
}

export interface CustomerImportResult {
  row: number;
  status: 'imported' | 'failed' | 'not_started';
  customerId?: string;
  error?: string;
}

export interface ImportContext {
  existing: readonly Candidate[];
  storeCountry: string;
  knownInstitutionIds: ReadonlySet<string>;
  knownDepartmentIds: ReadonlySet<string>;
}

function recordOf(row: CustomerImportRow, { knownInstitutionIds, knownDepartmentIds }: ImportContext) {
  const { name, phone, email, address, town, notes, latitude, longitude, institutionId = '', departmentId = '' } = row;
  return {
    ...{ name, phone, email, address, town, notes, latitude, longitude },
    is_active: row.isActive,
    employer_institution_id: knownInstitutionIds.has(institutionId) ? institutionId : null,
    department_id: knownDepartmentIds.has(departmentId) ? departmentId : null,
  };
}

const NOBODY_IN_PARTICULAR = 'This name could be anybody, and the row has no phone or email.';

/** Somebody who is surely there already is skipped; a mere namesake is for a person to decide. */
export function classifyCustomerImportRows(
  rows: readonly CustomerImportRow[],
  context: ImportContext,
): CustomerImportOutcome[] {
  const index = new CustomerDuplicateIndex(context.existing, context.storeCountry);
  return rows.map((row) => {
    const record = recordOf(row, context);
    const outcome = { row: row.row, name: row.name, warnings: row.warnings, original: row.original, record };
    if (row.skipReason) return { ...outcome, status: 'skipped', reason: row.skipReason };

    const twin = index.isBare(row) && index.findBareAtLocation(row);
    const match = twin ? { kind: 'name_no_contact' as const, candidate: twin } : index.find(row);
    const isThere = twin || match?.kind === 'phone' || match?.kind === 'email';
    if (!isThere) index.add(row);
    if (match) return { ...outcome, status: isThere ? 'skipped' : 'review', reason: describeDuplicate(match), match };
    // Nothing would tell that such a row is in already, when its file is taken up again.
    if (index.isBare(row) && isGenericName(row.name))
      return { ...outcome, status: 'review', reason: NOBODY_IN_PARTICULAR };

    const unknownId =
      (!record.employer_institution_id && row.institutionId) || (!record.department_id && row.departmentId);
    if (!unknownId) return { ...outcome, status: 'ready' };
    return {
      ...outcome,
      status: 'review',
      reason: `No institution or department has the ID "${unknownId}" — left empty.`,
    };
  });
}

export function summarizeCustomerImport(outcomes: readonly CustomerImportOutcome[]) {
  const count = (status: CustomerImportOutcome['status']) =>
    outcomes.filter((outcome) => outcome.status === status).length;
  const warnings = outcomes.filter((outcome) => outcome.warnings.length > 0).length;
  return {
    total: outcomes.length,
    ready: count('ready'),
    warnings,
    review: count('review'),
    skipped: count('skipped'),
  };
}

const LABELS = {
  imported: 'Imported',
  failed: 'Failed',
  not_started: 'Not imported (stopped)',
  ready: 'Ready',
  review: 'Needs review',
  skipped: 'Skipped',
};

export const customerImportOutcomeLabel = (outcome: CustomerImportOutcome, result?: CustomerImportResult): string =>
  LABELS[(result ?? outcome).status];

export const importIssuesOf = (outcome: CustomerImportOutcome, result?: CustomerImportResult): string[] =>
  [result?.error, outcome.reason, ...outcome.warnings.map(({ message }) => message)].flatMap((text) => text || []);

const REPORT_HEADER =
  'Source row,Outcome,Name,Phone,Email,Town,Issues,Original phone,Original email,Original GPS,Original status';

export function buildCustomerImportReportCsv(
  outcomes: readonly CustomerImportOutcome[],
  { results, onlyIssues }: { results?: ReadonlyMap<number, CustomerImportResult>; onlyIssues?: boolean } = {},
): string {
  const lines = outcomes.flatMap((outcome) => {
    const { row, name, record, original } = outcome;
    const result = results?.get(row);
    const issues = importIssuesOf(outcome, result).join(' | ');
    if (onlyIssues && !issues) return [];
    const pin = [original.latitude, original.longitude].filter(Boolean).join(', ');
    const label = customerImportOutcomeLabel(outcome, result);
    return [
      [
        row,
        label,
        name,
        record.phone,
        record.email,
        record.town,
        issues,
        original.phone,
        original.email,
        pin,
        original.status,
      ],
    ];
  });
  return csvText([REPORT_HEADER.split(','), ...lines]);
}
