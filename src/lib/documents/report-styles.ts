/** What the device has: a page is printed without the application's own typefaces. */
export const REPORT_FONT = 'Inter, "Segoe UI", Roboto, "Helvetica Neue", Arial, "Noto Sans", sans-serif';

/**
 * How a printed page looks. Black ink on white paper first: tints are light enough for a mono laser, rules carry the
 * structure, and figures stand in columns. Sizes are in points, as on paper.
 */
export const REPORT_STYLES = `
body { margin: 0; color: #111827; background: #fff; font: 9.5pt/1.45 ${REPORT_FONT}; }
h1 { margin: 0; font-size: 19pt; line-height: 1.15; font-weight: 700; letter-spacing: -0.3pt; }
h2 { margin: 0 0 2.5mm; font-size: 11.5pt; line-height: 1.3; font-weight: 700; break-after: avoid; }
h3 { margin: 0 0 1.5mm; font-size: 10pt; line-height: 1.3; font-weight: 700; break-after: avoid; }
p { margin: 0 0 2mm; }
.subtitle { margin: 1mm 0 5mm; color: #475569; font-size: 10pt; }
.subtitle:empty { margin: 0 0 4mm; }
.muted { color: #64748b; }

.meta-grid { display: flex; flex-wrap: wrap; gap: 3mm 8mm; margin: 0 0 6mm; padding: 3mm 0; border-top: 0.75pt solid #111827; border-bottom: 0.5pt solid #cbd5e1; }
.meta-item { min-width: 32mm; max-width: 80mm; }
.meta-label { display: block; color: #64748b; font-size: 7.5pt; font-weight: 600; letter-spacing: 0.3pt; text-transform: uppercase; }
.meta-value { display: block; font-weight: 600; overflow-wrap: anywhere; }
.meta { margin: 0 0 2mm; color: #475569; font-size: 8.5pt; }

.kpi-strip, .kpi { display: flex; flex-wrap: wrap; gap: 3mm; margin: 0 0 6mm; }
/* A card grows with its figure, and the strip takes another line: an amount is never broken. */
.kpi-card, .kpi .card { flex: 1 1 34mm; min-width: min-content; padding: 2.5mm 3.5mm; border: 0.5pt solid #cbd5e1; border-radius: 1.5mm; break-inside: avoid; }
.kpi-label, .card .label { color: #64748b; font-size: 7.5pt; font-weight: 600; }
.kpi-value, .card .value { margin-top: 0.5mm; font-size: 13pt; line-height: 1.25; font-weight: 700; font-variant-numeric: tabular-nums; }

table { width: 100%; border-collapse: collapse; }
th { padding: 1.6mm 2mm; border-bottom: 0.75pt solid #111827; background: #f1f5f9; color: #334155; font-size: 8pt; font-weight: 700; text-align: left; vertical-align: bottom; }
td { padding: 1.7mm 2mm; border-bottom: 0.5pt solid #e2e8f0; text-align: left; vertical-align: top; overflow-wrap: anywhere; }
/* Words may break anywhere, as a code can be wider than the page; beside long ones a name would stand letter by letter. */
td:not(.num, .nowrap, .center) { min-width: 18mm; }
/* One long name would leave the figures beside it too little. */
table:not(.page-frame) > tbody > tr > td:first-child:not([colspan]) { max-width: 70mm; }
tr { break-inside: avoid; }
thead { display: table-header-group; }
tbody > tr:last-child > td { border-bottom: 0.75pt solid #111827; }
tbody + tfoot td { border: 0; font-weight: 700; }
/* The sum belongs under the last row, not under every page. */
tfoot { display: table-row-group; }
.num { text-align: right; font-variant-numeric: tabular-nums; overflow-wrap: normal; }
.center { text-align: center; }
.nowrap { white-space: nowrap; overflow-wrap: normal; }
td.blank { min-width: 18mm; height: 8mm; border: 0.5pt solid #94a3b8; }
td.muted.center { padding: 8mm 2mm; }
table.compact { font-size: 8pt; line-height: 1.35; }
table.compact th { padding: 1.2mm 1.4mm; font-size: 7pt; }
table.compact td { padding: 1.2mm 1.4mm; }

.section { margin: 0 0 7mm; }
.group { margin: 0 0 4mm; break-inside: avoid; }
.totals { display: flex; justify-content: space-between; gap: 4mm; margin: 4mm 0 0 auto; padding: 0 2mm; width: 70mm; }
.total { font-weight: 700; }
.note, .footer { margin: 5mm 0 0; color: #475569; font-size: 8.5pt; }

.sig-row { display: flex; gap: 8mm; margin: 14mm 0 0; break-inside: avoid; }
.sig { flex: 1 1 0; }
.sig-line { height: 9mm; border-bottom: 0.75pt solid #111827; }
.sig-label { margin-top: 1.5mm; font-weight: 600; }
.sig-sub { color: #64748b; font-size: 7.5pt; }

.stamp { float: right; margin: 0 0 3mm 6mm; padding: 1.2mm 4mm; border: 1.5pt solid #b91c1c; border-radius: 1mm; color: #b91c1c; font-size: 13pt; font-weight: 700; letter-spacing: 1.5pt; text-transform: uppercase; }
`;

/** The footer stands at the foot of every page; the frame's own foot, repeated likewise, keeps the text clear of it. */
export const PAGE_FRAME_STYLES = `
.page-frame > tbody > tr { break-inside: auto; }
.page-frame > tbody > tr > td, .page-frame > tfoot > tr > td { padding: 0 0.3mm; border: 0; overflow-wrap: normal; }
.page-frame > tfoot { display: table-footer-group; }
.page-footer-space { height: 8mm; }
.page-footer { position: fixed; right: 0; bottom: 0; left: 0; display: flex; justify-content: space-between; gap: 6mm; padding-top: 1.5mm; border-top: 0.5pt solid #cbd5e1; color: #64748b; font-size: 7.5pt; }
@media screen {
  body { max-width: 210mm; margin: 0 auto; padding: 12mm; }
  .page-footer { position: static; }
}
`;
