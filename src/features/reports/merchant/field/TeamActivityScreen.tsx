/*
 * Shows the activity report in two views, a table of people and the page of one person. The
 * agentId kept by the report hook decides between them: tapping a row sets it and closing the
 * inner page clears it. Both views add up the same rows on the device, and the days of a person
 * come from a separate part of the answer. When the answer covers exactly one outlet, the person's
 * page also shows the alerts for that person, outlet and period.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { AlertsDashboard } from '@/components/alerts/AlertsDashboard';
import { useAlertsDashboardModel } from '@/components/alerts/use-alerts-dashboard-model';
import { Icon, type IconName } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import type { KpiItem } from '@/components/charts';
import { Card } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint } from '@/components/kit/Words';
import { PageWithin } from '@/components/navigation/PageWithin';
import { PlaceOf, useOutletPlace } from '@/components/place';
import { useSyncQueueIndicator } from '@/components/status/use-sync-queue-indicator';
import { scoreboardLedgerHref } from '@/lib/field/ledger-drill';
import type { MerchantReportData } from '@/lib/reports/merchant/query';
import { TEAM_ACTIVITY_REPORT_ID, teamActivityFlagLabel } from '@/lib/reports/merchant/team-activity';
import { formatCount } from '@/lib/text/count';
import { KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';
import { useMinWidth } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { drawnColumn, figureColumn, reportPageHtml, wordsColumn } from '../../text-columns';
import type { MerchantReportScreenProps } from '../MerchantReportArtifactScreen';
import { MerchantReportFrame } from '../MerchantReportFrame';
import { type MerchantCcReport, useMerchantCcReport } from '../use-merchant-cc-report';
import { useFieldLedger } from './use-field-ledger';

/**
 * One person at one outlet. Somebody who worked at two outlets can have two rows, so person_id
 * alone doesn't identify a row.
 */
interface PersonRow {
  person_id: string;
  person_name: string;
  store_id: string;
  store_name: string;
  net_merchandise_cents: number;
  discounts_cents: number;
  ticket_count: number;
  return_count: number;
  void_count: number;
  visit_count: number;
  productive_count: number;
  short_cents: number;
  flags: string[];
}

/**
 * One day of the chosen person. The date serves as the key of the row, so it has to be unique
 * within the list.
 */
interface PersonDay {
  date: string;
  net_merchandise_cents: number;
  ticket_count: number;
}

const TITLE = 'Team activity';
const COUNTS = 'Counts every sale that wasn’t voided, paid or not, less returns.';

/** What the people of the outlets did, and what somebody may want to ask them about. */
export function TeamActivityScreen({
  onBack,
  initialAgentId = null,
  lockToSessionOutlet = false,
}: MerchantReportScreenProps) {
  // With initialAgentId the screen can open directly on a person, without going through the table.
  const report = useMerchantCcReport(TEAM_ACTIVITY_REPORT_ID, { lockToSessionOutlet, initialAgentId });
  // What another report answered is nobody's activity.
  const data = report.data?.report_id === TEAM_ACTIVITY_REPORT_ID ? report.data : undefined;
  // Empty while there is no fitting answer. The cast checks nothing, so the sums below rely on the
  // server sending these fields as numbers.
  const rows = (data?.rows ?? []) as unknown as PersonRow[];
  if (!report.agentId) return <PeopleView {...{ report, data, rows, onBack }} />;
  // Keeps the rows from all outlets, which PersonView then adds up.
  const own = rows.filter(({ person_id }) => person_id === report.agentId);
  // Closing goes back to the table of people and doesn't leave the report, which is why onBack is
  // not passed on to PersonView.
  return (
    <PageWithin onClose={() => report.setAgentId(null)}>
      <PersonView {...{ report, data, own }} />
    </PageWithin>
  );
}

/**
 * data comes beside report because it has passed the check on report_id. A view that read
 * report.data instead could show the rows of another report.
 */
interface ViewProps {
  report: MerchantCcReport;
  data: MerchantReportData | undefined;
}

/**
 * Joining no flags gives '', which || turns into a dash. The table cell and the column's text both
 * use this.
 */
const flagsText = ({ flags }: PersonRow) => flags.map(teamActivityFlagLabel).join(' · ') || '—';

function FlagText({ row }: { row: PersonRow }) {
  const colors = useThemeColor();
  const isFlagged = row.flags.length > 0;
  return (
    <AppText
      variant="sm"
      numberOfLines={2}
      weight={isFlagged ? 'bold' : 'regular'}
      style={{ color: isFlagged ? colors.warningStrong : colors.neutral }}
    >
      {flagsText(row)}
    </AppText>
  );
}

function PeopleView({ report, data, rows, onBack }: ViewProps & { rows: PersonRow[]; onBack?: () => void }) {
  const { money, setAgentId } = report;
  // Two rows of 1000 and 500 cents give 1500, and no rows give 0.
  const sum = (field: 'net_merchandise_cents' | 'short_cents') => rows.reduce((total, row) => total + row[field], 0);
  // Counts rows that have flags and not the flags themselves: a row with three of them adds one.
  const flagged = rows.filter(({ flags }) => flags.length > 0).length;
  const kpis: KpiItem[] = [
    { key: 'net', label: 'Net sales', value: money(sum('net_merchandise_cents')), icon: 'cash-outline' },
    { key: 'people', label: 'People', value: formatCount(rows.length), icon: 'people-outline' },
    { key: 'flags', label: 'To look at', value: formatCount(flagged), icon: 'flag-outline' },
    { key: 'short', label: 'Cash missing', value: money(sum('short_cents')), icon: 'alert-circle-outline' },
  ];
  // The flags column is drawn by a component, so flagsText is added as its wording in plain text.
  // The columns serve the table and the html page alike.
  const columns = [
    wordsColumn<PersonRow>('person', 'Person', ({ person_name }) => person_name, 1.2),
    { ...figureColumn<PersonRow>('net', 'Net sales', (row) => money(row.net_merchandise_cents), 120), isMain: true },
    wordsColumn<PersonRow>('outlet', 'Outlet', ({ store_name }) => store_name),
    { ...drawnColumn<PersonRow>('flags', 'To look at', (row) => <FlagText row={row} />, 190), text: flagsText },
    figureColumn<PersonRow>('sales', 'Sales', ({ ticket_count }) => formatCount(ticket_count), 76),
    figureColumn<PersonRow>('returns', 'Returns', ({ return_count }) => formatCount(return_count), 84),
    figureColumn<PersonRow>('voids', 'Voided', ({ void_count }) => formatCount(void_count), 80),
    figureColumn<PersonRow>('visits', 'Visits', ({ visit_count }) => formatCount(visit_count), 76),
  ];
  // The key joins outlet and person, so two rows of the same person stay apart. A tap sets the
  // person in the report hook, and TeamActivityScreen then shows PersonView.
  return (
    <MerchantReportFrame<PersonRow>
      {...{ report, onBack, kpis, columns, rows }}
      title={TITLE}
      narrowBy={[]}
      tableTitle="People"
      keyExtractor={({ person_id, store_id }) => `${store_id}:${person_id}`}
      onRowPress={({ person_id }) => setAgentId(person_id)}
      footerText={COUNTS}
      html={() =>
        reportPageHtml({ title: TITLE, subtitle: data?.coverage?.label ?? '', kpis, columns, rows, footerNote: COUNTS })
      }
    />
  );
}

function PersonView({ report, data, own }: ViewProps & { own: PersonRow[] }) {
  const { money, agentId } = report;
  const isWide = useMinWidth(KIT_WIDE_BREAKPOINT);
  const openLedger = useFieldLedger(report);
  // The person is loosely typed, so the cast names the fields used here and leaves them all
  // optional.
  const person = data?.person as { person_id?: string; person_name?: string; days?: PersonDay[] } | null | undefined;
  // Days are taken only if they belong to the chosen person. An answer about somebody else, or one
  // without days, gives an empty table and not the wrong person's days.
  const days = (person?.person_id === agentId && person?.days) || [];
  // Leaves out the text fields and flags, so the type admits just fields that can be added. With a
  // string, + would join instead of adding.
  const sum = (field: Exclude<keyof PersonRow, 'flags' | 'person_id' | 'person_name' | 'store_id' | 'store_name'>) =>
    own.reduce((total, row) => total + row[field], 0);
  // For plain counts. Fields in cents go through money instead.
  const count = (field: 'ticket_count' | 'return_count' | 'void_count' | 'visit_count' | 'productive_count') =>
    formatCount(sum(field));
  // Falls back from the person's detail to the first of their rows, then to the report's title. ||
  // also passes over an empty name.
  const title = person?.person_name || own[0]?.person_name || TITLE;
  // Flags from several outlets are merged without repeats: ['a', 'b'] and ['b'] give a and b. They
  // serve as keys of the lines below, which must be unique.
  const flags = [...new Set(own.flatMap((row) => row.flags))];
  const columns = [
    wordsColumn<PersonDay>('date', 'Day', ({ date }) => date),
    { ...figureColumn<PersonDay>('net', 'Net sales', (day) => money(day.net_merchandise_cents), 130), isMain: true },
    figureColumn<PersonDay>('sales', 'Sales', ({ ticket_count }) => formatCount(ticket_count)),
  ];
  // Kept in a variable because the line below needs both the amount and whether it is above zero,
  // which colours it.
  const short = sum('short_cents');
  // The table of days has a columnPrefsId of its own, as its columns differ from those of the
  // people. Rows can be tapped only if the ledger can be opened and the person has visits in the
  // whole period, so a day without visits can still be tapped when another day had some. The html
  // page gets no tiles, since the sums stand in lead and not in kpis.
  return (
    <MerchantReportFrame<PersonDay>
      {...{ report, title, columns }}
      columnPrefsId={`merchant_${report.reportId}_days`}
      narrowBy={[]}
      rows={days}
      tableTitle="Days"
      keyExtractor={({ date }) => date}
      onRowPress={
        openLedger && sum('visit_count') > 0
          ? ({ date }) => openLedger(scoreboardLedgerHref({ agent_id: agentId, date }))
          : undefined
      }
      footerText={COUNTS}
      html={() =>
        reportPageHtml({
          title,
          subtitle: data?.coverage?.label ?? '',
          kpis: [],
          columns,
          rows: days,
          footerNote: COUNTS,
        })
      }
      lead={
        <View style={[styles.sections, isWide && styles.inRow]}>
          <Section title="Sales" icon="receipt-outline" isWide={isWide}>
            <Line label="Net sales" value={money(sum('net_merchandise_cents'))} />
            <Line label="Sales" value={count('ticket_count')} />
            <Line label="Returns" value={count('return_count')} />
            <Line label="Voided sales" value={count('void_count')} />
            <Line label="Coupons taken" value={money(sum('discounts_cents'))} />
          </Section>
          <Section title="To look at" icon="flag-outline" isWide={isWide}>
            <Line label="Cash missing" value={money(short)} tone={short > 0 ? 'danger' : undefined} />
            <Line label="Visits" value={count('visit_count')} />
            <Line label="Visits that brought something" value={count('productive_count')} />
            {flags.map((flag) => (
              <Line key={flag} label={teamActivityFlagLabel(flag)} value="Check" tone="warning" />
            ))}
          </Section>
        </View>
      }
    >
      {data && agentId ? <TeamReconciliation data={data} personId={agentId} /> : null}
    </MerchantReportFrame>
  );
}

/** What the outlet's records don't agree on about this person. */
function TeamReconciliation({ data, personId }: { data: MerchantReportData; personId: string }) {
  // Splits off the first outlet to tell three cases apart: none shows nothing, several show a
  // hint, and exactly one shows the evidence.
  const [outlet, ...others] = data.included_outlets ?? [];
  if (!outlet) return null;
  if (others.length > 0) return <Hint>Select one outlet to inspect reconciliation evidence.</Hint>;
  // The period is that of the answer, so the evidence covers the same days as the figures above
  // it. Either end may be missing.
  return <Evidence storeId={outlet.store_id} repId={personId} from={data.range?.from} to={data.range?.to} />;
}

interface EvidenceProps {
  storeId: string;
  repId: string;
  from?: string | null;
  to?: string | null;
}

/**
 * A component of its own because its hooks must run on each render, while TeamReconciliation
 * returns early when there isn't exactly one outlet.
 */
function Evidence(scope: EvidenceProps) {
  const sync = useSyncQueueIndicator();
  // The scope carries the outlet, person and period. New orders are fixed at 0 and local alerts
  // are switched off for this use.
  const model = useAlertsDashboardModel({ ...scope, sync, newOrders: 0, showLocalAlerts: false });
  // useOutletPlace is called inside the markup but without a condition, so the order of hooks
  // stays the same.
  return (
    <PlaceOf place={useOutletPlace(scope.storeId)}>
      <AlertsDashboard model={model} />
    </PlaceOf>
  );
}

interface SectionProps {
  title: string;
  icon: IconName;
  isWide: boolean;
  children: ReactNode;
}

/**
 * On a wide screen the card takes the half style, which works together with the wrapping row set
 * by PersonView.
 */
function Section({ title, icon, isWide, children }: SectionProps) {
  const colors = useThemeColor();
  return (
    <Card style={[styles.section, isWide && styles.half]}>
      <View style={styles.head}>
        <Icon name={icon} size={18} color={colors.primary} />
        <SectionHeading inCard>{title}</SectionHeading>
      </View>
      {children}
    </Card>
  );
}

interface LineProps {
  label: string;
  value: string;
  tone?: 'danger' | 'warning';
}

function Line({ label, value, tone }: LineProps) {
  const colors = useThemeColor();
  // Without a tone the value has the normal strong colour. After 'warning' is ruled out, 'danger'
  // is the one tone left.
  const color = tone === 'warning' ? colors.warningStrong : tone ? colors.danger : colors.neutralStrong;
  return (
    <View style={styles.line}>
      <AppText variant="sm" numberOfLines={2} style={[styles.label, { color: colors.neutral }]}>
        {label}
      </AppText>
      <AppText variant="sm" weight="bold" numberOfLines={2} style={[styles.value, { color }]}>
        {value}
      </AppText>
    </View>
  );
}

/**
 * A basis of 45% leaves room for the gap: in a row 800 wide, two cards start at 360 each and with
 * the gap of 12 need 732, then grow to fill the rest. In a line, the label takes the free width
 * and a long value may shrink and wrap.
 */
const styles = StyleSheet.create({
  sections: { gap: 12 },
  inRow: { flexDirection: 'row', flexWrap: 'wrap' },
  section: { gap: 8 },
  half: { flexGrow: 1, flexBasis: '45%' },
  head: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  line: { flexDirection: 'row', gap: 12 },
  label: { flex: 1 },
  value: { textAlign: 'right', flexShrink: 1 },
});
