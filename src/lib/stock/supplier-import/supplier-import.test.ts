/*
 * Takes CSV text through each stage of a supplier import: suggested column mapping, cleaned rows
 * with their warnings, the plan against suppliers already there, the review rows and the report.
 * The last test covers store assignments, which are counted and filtered apart from the import.
 * Messages and CSV headings are compared word for word, so a change of wording has to be made here
 * too.
 */
import { expect, it } from 'vitest';
import { countAssignmentChanges, filterSupplierAssignRows, toSupplierAssignRows } from '../supplier-assignment';
import {
  applySupplierMapping,
  buildSupplierTemplateCsv,
  sniffSupplierCsv,
  suggestSupplierMapping,
  validateSupplierMapping,
} from './columns';
import { buildSupplierImportReportCsv, buildSupplierReviewRows, planSupplierImport } from './plan';

/**
 * The mapping is the one the sniffer suggests, so a header that is no longer recognised fails
 * these tests as well.
 */
const read = (csv: string, dialCode?: string) => {
  const sniff = sniffSupplierCsv(csv);
  return applySupplierMapping(sniff, sniff.suggestedMapping, dialCode);
};

it('finds the columns of other programs, and refuses two for one field', () => {
  const headers = ['Vendor', 'Contact', 'Tel', 'E-mail', 'Street', 'City', 'Remarks'];
  // Street and City both go to the address: two columns may share that field, whereas two for a
  // phone are refused below.
  expect(suggestSupplierMapping(headers)).toEqual([
    'name',
    'contact_name',
    'contact_phone',
    'contact_email',
    'address',
    'address',
    'description',
  ]);
  // "Supplier" takes the name field though "Name" comes first, and the loser stays unmatched
  // instead of making a duplicate.
  expect(suggestSupplierMapping(['Name', 'Supplier'])).toEqual([null, 'name']);
  expect(validateSupplierMapping(['contact_phone', 'contact_phone'], ['Phone', 'Mobile'])).toMatchObject([
    { kind: 'missing_name' },
    { message: 'Phone is matched to 2 columns ("Phone", "Mobile"). Keep one.' },
  ]);
});

it('keeps what can be used of a row and tells what it left out', () => {
  // Of two phones the first is kept, and a town that only repeats the address in other case isn't
  // added. "n/a" goes without a word, "nobody" with a warning. The last row has no name and no
  // usable phone, so it yields nothing.
  const csv = [
    'Supplier,Phone,Email,Address,Town',
    'Mills,0241234567 / 0201112223,SALES@Mills.example,Block B,block b',
    'Bay,n/a,nobody,,',
    ',12,,,',
  ].join('\n');
  expect(read(csv).rows).toEqual([
    {
      row: {
        line: 2,
        name: 'Mills',
        contact_phone: '+233241234567',
        contact_email: 'sales@mills.example',
        address: 'Block B',
      },
      warnings: [],
    },
    { row: { line: 3, name: 'Bay' }, warnings: ['Email "nobody" is not valid — left empty.'] },
  ]);
  expect(read('Supplier,Phone\nLagos Mills,08031234567', '+234').rows[0]?.row.contact_phone).toBe('+2348031234567');
  // A template sent back as it was handed out brings in no suppliers.
  expect(read(buildSupplierTemplateCsv()).rows).toEqual([]);
});

it('takes 2,000 suppliers of a file', () => {
  const file = (count: number) => ['Supplier', ...Array.from({ length: count }, (_, at) => `S ${at}`)].join('\n');
  expect(read(file(2000))).toMatchObject({ truncated: false, rows: { length: 2000 } });
  // One row too many cuts the list at 2,000 and sets the flag; the file isn't refused.
  expect(read(file(2001))).toMatchObject({ truncated: true, rows: { length: 2000 } });
});

it('leaves who may be there already to a person, and says why', () => {
  // Both ways of writing 024 123 4567 come to +233241234567, which is how row 4 clashes with row
  // 3. A nameless row with a good phone is kept, to be shown as skipped.
  const applied = read('Supplier,Phone\n"Mills, Ltd.",\nBay,0241234567\nBay Two,024 123 4567\n,0209998887').rows;
  const plan = planSupplierImport(
    applied.map(({ row }) => row),
    [{ name: 'mills ltd' }],
  );
  const rows = buildSupplierReviewRows(applied, plan);
  expect(rows.map(({ status, notes }) => [status, ...notes])).toEqual([
    ['review', 'Same name as existing supplier "mills ltd".'],
    ['ready'],
    ['review', 'Same phone as row 3 "Bay" in this file.'],
    ['skipped', 'Supplier name is blank.'],
  ]);
  const result = { results: [{ line: 3, status: 'imported' as const }] };
  expect(buildSupplierImportReportCsv(rows.slice(0, 2), { result })).toBe(
    [
      '"Row","Supplier","Contact","Status","Notes"',
      '"2","Mills, Ltd.","","Needs review","Same name as existing supplier ""mills ltd""."',
      '"3","Bay","+233241234567","Imported",""',
    ].join('\n'),
  );
});

it('counts only the assignments that change', () => {
  const shop = (id: string) => ({ id, name: id });
  const rows = toSupplierAssignRows([
    { id: 'a', name: 'Mills', assigned_stores: [shop('osu'), shop('tema')] },
    { id: 'b', name: 'Bay', assigned_stores: [shop('osu')] },
    { id: 'c', name: 'Gone', is_active: false },
  ]);
  const [both, chosen] = [new Set(['a', 'b']), ['osu', 'tema']];
  // Adding osu and tema gives only b a new store, tema, hence 1. Removing takes two from a and one
  // from b, hence 3.
  expect(countAssignmentChanges(rows, both, chosen, 'add')).toBe(1);
  expect(countAssignmentChanges(rows, both, chosen, 'remove')).toBe(3);
  const idsOf = (filter: 'missing' | 'assigned', storeIds: string[]) =>
    filterSupplierAssignRows(rows, { query: '', filter, storeIds }).map(({ id }) => id);
  // "missing" finds who lacks at least one chosen store, "assigned" who has them all. With none
  // chosen the first gives both active suppliers and the second nobody; the inactive c is in no
  // list.
  expect([idsOf('missing', chosen), idsOf('assigned', chosen), idsOf('missing', []), idsOf('assigned', [])]).toEqual([
    ['b'],
    ['a'],
    ['a', 'b'],
    [],
  ]);
});
