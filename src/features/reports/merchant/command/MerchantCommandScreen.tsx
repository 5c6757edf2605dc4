/*
 * Puts the figures of the organisation on one page: totals and leaders as tiles, a bar chart and a
 * table of outlets. One answer of the report hook feeds commandKpis, commandLeaders and the
 * columns. The same tiles, columns and rows then go to the frame and to the html page, so a change
 * to them shows in both.
 */
import { AppText } from '@/components/base/Text';
import { KpiRow } from '@/components/charts';
import { formatAverage } from '@/lib/money';
import { formatCredit } from '@/lib/reports/merchant/labels';
import type { CommandData, OutletFigures } from '@/lib/reports/merchant/query';
import { formatCount } from '@/lib/text/count';
import { getReportAccent } from '@/theme/report-colors';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { figureColumn, reportPageHtml, wordsColumn } from '../../text-columns';
import type { MerchantReportScreenProps } from '../MerchantReportArtifactScreen';
import { MerchantReportFrame } from '../MerchantReportFrame';
import { useMerchantCcReport } from '../use-merchant-cc-report';
import { commandKpis, commandLeaders } from './figures';

const TITLE = 'Insights';
/**
 * Used as the footer on the screen and in the note of the html page, so both state the same way of
 * counting.
 */
const COUNTS = 'Counts every sale that wasn’t voided, paid or not, less returns. What customers owe is as of now.';

/** How all outlets of the organisation are doing, on one page. */
export function MerchantCommandScreen({ onBack, ...options }: Partial<MerchantReportScreenProps>) {
  // The report id is fixed here. The other options, such as the first person or the outlet lock,
  // pass through to the hook.
  const report = useMerchantCcReport('command_dashboard', options);
  const colors = useThemeColor();
  const { isMobile } = useResponsive();
  const { money, currency } = report;
  // Handed to both the totals and the leaders, so that an average reads the same in either place.
  const average = (cents: number) => formatAverage(cents, 1, currency);
  const data: CommandData | undefined = report.data;
  // Empty until an answer has come, which also leaves out the chart and the leaders without
  // further checks.
  const outlets = data?.outlet_strip ?? [];
  const kpis = commandKpis(data, money, colors.mode, average);
  const leaders = commandLeaders(outlets, money, colors.mode, average);
  const color = getReportAccent('command_dashboard', 'sales', colors.mode);
  // For the name, only render is set anew and the rest of wordsColumn stays, since the same
  // columns also go to reportPageHtml.
  const columns = [
    {
      ...wordsColumn<OutletFigures>('name', 'Outlet', ({ name }) => name),
      render: ({ name }: OutletFigures) => (
        <AppText weight="bold" style={{ color: colors.neutralStrong }}>
          {name}
        </AppText>
      ),
    },
    figureColumn<OutletFigures>('net', 'Net merchandise', (outlet) => money(outlet.net_merchandise_cents), 140),
    figureColumn<OutletFigures>('visit_count', 'Visits', (outlet) => formatCount(outlet.visit_count), 80),
    figureColumn<OutletFigures>(
      'outstanding',
      'Owed by customers',
      (outlet) => formatCredit(outlet.outstanding, money),
      150,
    ),
  ];
  // Bars compare outlets, so a single one gives null instead of a chart. In the html note,
  // filter(Boolean) drops a missing comparison note before joining, which avoids a stray space.
  // Leaders stand side by side, or one below another on a phone.
  return (
    <MerchantReportFrame<OutletFigures>
      {...{ report, onBack }}
      title={TITLE}
      narrowBy={['audience', 'channel', 'compare']}
      kpis={kpis}
      chartTitle="Net merchandise by outlet"
      chart={
        outlets.length > 1
          ? {
              kind: 'bar',
              points: outlets.map(({ name, net_merchandise_cents: value }) => ({ label: name, value, color })),
            }
          : null
      }
      tableTitle="Outlets"
      columns={columns}
      rows={outlets}
      keyExtractor={({ store_id }) => store_id}
      html={() =>
        reportPageHtml({
          title: TITLE,
          subtitle: report.data?.coverage?.label ?? '',
          kpis,
          columns,
          rows: outlets,
          footerNote: [data?.comparison?.note, COUNTS].filter(Boolean).join(' '),
        })
      }
      footerText={COUNTS}
    >
      {leaders.length > 0 ? <KpiRow items={leaders} columns={isMobile ? 1 : leaders.length} /> : null}
    </MerchantReportFrame>
  );
}
