/*
 * Pins down how documents are routed, named and built as HTML. Most cases run the real builders
 * and compare strings, either a whole table or fragments of a page, so a change to markup or class
 * order shows up here. The one state shared between cases is the shop name reader, which the last
 * block sets and puts back.
 */
import { describe, expect, it, onTestFinished } from 'vitest';
import { pdfFileName } from './file-name';
import { resolveDocumentTarget } from './kinds';
import { buildStandardReportHtml, buildTableHtml, metaGridHtml, provideShopName, wrapReportHtml } from './report-page';

describe('where a document is printed', () => {
  it.each([
    ['grn', { grn: 'a4' }, true, 'a4'],
    ['grn', {}, true, 'receipt'],
    ['grn', {}, false, 'a4'],
    ['count_sheet', { count_sheet: 'receipt' }, true, 'a4'],
  ] as const)('%s with %o, a receipt printer: %s', (kind, targets, hasThermalPrinter, target) => {
    // The count sheet can't go to a receipt printer, so its stored choice of "receipt" gives way
    // to "a4".
    expect(resolveDocumentTarget(kind, targets, { hasThermalPrinter })).toBe(target);
  });
});

it.each([
  ['Stock: A/B', 'Stock- A-B.pdf'],
  ['  ', 'document.pdf'],
  ['report.PDF', 'report.PDF'],
  ['../../secrets', '..-..-secrets.pdf'],
])('saves "%s" as "%s"', (name, file) => {
  expect(pdfFileName(name)).toBe(file);
});

describe('a printed table', () => {
  const columns = [
    { header: 'Name', value: (row: { name: string }) => row.name, nowrap: true },
    { header: 'Left', value: () => 3, align: 'right' as const, width: '5%' },
    { header: 'Counted', value: () => 9, blank: true },
  ];

  it('escapes what callers say, and leaves room for a pen', () => {
    // The name has 20 characters before escaping, within the limit of 24, so its cell keeps
    // "nowrap" although the escaped text is far longer.
    const html = buildTableHtml(columns, [{ name: `<b>"Milo" & 'co'</b>` }], { totalRow: ['Total', 3] });
    expect(html).toBe(
      [
        '<table><thead><tr><th class="nowrap">Name</th><th class="num" style="width: 5%">Left</th><th>Counted</th></tr></thead>',
        '<tbody><tr><td class="nowrap">&lt;b&gt;&quot;Milo&quot; &amp; &#39;co&#39;&lt;/b&gt;</td><td class="num">3</td><td class="blank"></td></tr></tbody>',
        '<tfoot><tr><td class="nowrap">Total</td><td class="num">3</td></tr></tfoot></table>',
      ].join(''),
    );
  });

  it('says when it is empty, and is set small with many columns', () => {
    const many = Array.from({ length: 7 }, (_, at) => ({ header: String(at) }));
    const html = buildTableHtml(many, [], { emptyText: 'Nothing <sold>', className: 'sales' });
    expect(html).toContain('<table class="sales compact">');
    expect(html).toContain('<td colspan="7" class="muted center">Nothing &lt;sold&gt;</td>');
    const size = (columnCount: number) =>
      /size: A4 (\w+)/.exec(buildStandardReportHtml({ title: '', columns: many.slice(0, columnCount), rows: [] }))?.[1];
    expect([size(6), size(7)]).toEqual(['portrait', 'landscape']);
  });
});

it('puts the parts of a page in their order, and leaves out facts that nobody gave', () => {
  const page = wrapReportHtml('Count', '', '<i>body</i>', {
    stamp: 'DRAFT',
    meta: [
      ['Place', ' '],
      ['Counter', 'Ama'],
    ],
    signatures: ['Checked by'],
    footer: 'Keep it.',
  });
  // The title also stands in the head and "subtitle" in the stylesheet, so these parts carry their
  // tag or attribute to match the right place.
  const order = [
    'DRAFT',
    '<h1>Count',
    'class="subtitle"',
    'Ama',
    '<i>body</i>',
    'Checked by',
    'Keep it.',
    '<span>Count',
  ];
  const places = order.map((part) => page.indexOf(part));
  // Sorting a copy matters: sort works in place and would otherwise change both sides alike.
  expect(places).toEqual([...places].sort((a, b) => a - b));
  expect(page).not.toContain('Place');
  expect(metaGridHtml([['Place', null]])).toBe('');
});

it.each([
  ['Sales', 'Sales · Adom, Osu'],
  ['Statement of Adom, Osu', 'Statement of Adom, Osu'],
])('the foot of the page "%s" names the shop once', (title, foot) => {
  provideShopName(() => 'Adom, Osu');
  // Registered before the expectation, so the reader is put back even when that fails.
  onTestFinished(() => provideShopName(() => null));
  expect(wrapReportHtml(title, '', '')).toContain(`<span>${foot}</span>`);
});
