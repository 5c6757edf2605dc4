/*
 * Lists the stops of the report as rows, with totals above and a card that unfolds under the
 * tapped one. Stops, totals and people come from one answer of the report hook, which also keeps
 * the chosen rep. Which stop is open is kept here and is cleared when another rep is chosen. The
 * stops and tiles on the screen are also what runPage writes into the html page.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import type { KpiItem } from '@/components/charts';
import { useLast } from '@/components/data/use-last';
import { Card, EmptyState } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { IconButton } from '@/components/kit/IconButton';
import { LinkRow } from '@/components/kit/LinkRow';
import { buildStandardReportHtml } from '@/lib/documents/report-page';
import { runLedgerHref } from '@/lib/field/ledger-drill';
import { fieldAgentColor, formatDwellSeconds, ON_AGENT_COLOR } from '@/lib/field/visit-map';
import {
  type RunStop,
  type RunSummary,
  runStopMeta,
  runStopMoney,
  runStopResult,
  runStopTimes,
} from '@/lib/reports/merchant/table/agent-run';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import type { MerchantReportScreenProps } from '../MerchantReportArtifactScreen';
import { MerchantReportFrame } from '../MerchantReportFrame';
import { useMerchantCcReport } from '../use-merchant-cc-report';
import { PeopleChips } from './PeopleChips';
import { useFieldLedger } from './use-field-ledger';

const TITLE = 'A Sales Rep’s day';

type Money = (cents: number) => string;

/** The stops of a rep's day in their order, with what each brought. */
export function FieldAgentRunScreen({ reportId, onBack, ...options }: MerchantReportScreenProps) {
  const report = useMerchantCcReport(reportId, options);
  const colors = useThemeColor();
  // May be missing, in which case the card of a visit gets no link to the ledger.
  const openLedger = useFieldLedger(report);
  // A single id, so at most one card is open. An id that is not among the stops opens nothing.
  const [openId, setOpenId] = useState<string | null>(null);
  const { data, money, agentId, setAgentId } = report;
  // The cast checks nothing: the code below relies on the server sending the fields of RunStop
  // under these names.
  const stops = (data?.rows ?? []) as unknown as RunStop[];
  // An empty summary keeps the tiles in place before an answer, with zeros where a fallback is
  // given below.
  const summary = (data?.summary ?? {}) as RunSummary;
  // With nobody in the list, PeopleChips draws nothing unless a rep is already chosen.
  const people = (useLast(data?.agents) ?? []) as { id: string; name: string }[];
  // A missing amount and null are both shown as an amount of zero, not as a blank.
  const figure = (value: number | null | undefined) => money(value ?? 0);
  // strike_rate is taken as a percentage already: 40 gives '40%', with no multiplying here. The
  // dwell time goes to its format as it came, so that function has to deal with a missing value.
  const kpis: KpiItem[] = [
    {
      key: 'stops',
      label: 'Stops',
      value: String(summary.visit_count ?? 0),
      icon: 'flag-outline',
      iconColor: colors.primary,
    },
    {
      key: 'strike',
      label: 'Strike',
      value: `${summary.strike_rate ?? 0}%`,
      icon: 'flash-outline',
      iconColor: colors.success,
    },
    {
      ...{ key: 'dwell', label: 'Avg dwell', value: formatDwellSeconds(summary.avg_dwell_seconds) },
      ...{ icon: 'time-outline', iconColor: colors.brandSky },
    },
    { key: 'van', label: 'Van', value: figure(summary.van_sale_cents), icon: 'car-outline', iconColor: colors.primary },
    {
      ...{ key: 'collected', label: 'Cash collected', value: figure(summary.collected_cents) },
      ...{ icon: 'cash-outline', iconColor: colors.success },
    },
    {
      ...{ key: 'booked', label: 'Booked', value: figure(summary.booked_cents) },
      ...{ icon: 'clipboard-outline', iconColor: colors.warning },
    },
  ];
  // The frame hands its figures to around, which puts the chips in front of them. A row names its
  // rep only while all reps are shown and there is more than one, since otherwise the name would
  // be the same on each row.
  return (
    <MerchantReportFrame
      {...{ report, onBack, kpis }}
      title={TITLE}
      narrowBy={[]}
      around={(figures) => (
        <>
          <PeopleChips
            label="Sales Reps"
            everybody="All Sales Reps"
            people={people}
            chosenId={agentId}
            onChoose={(id) => {
              // Without this, a stop opened under one rep would still be open after a change to
              // all reps, whose list can hold the same stop.
              setOpenId(null);
              // null stands for all reps.
              setAgentId(id);
            }}
          />
          {figures}
        </>
      )}
      html={(cut) => runPage(stops, kpis, data?.coverage?.label ?? '', money, cut)}
    >
      {stops.length === 0 ? (
        <EmptyState
          icon="trail-sign-outline"
          title="No visits in this period"
          description="Try another day, or another Sales Rep."
        />
      ) : (
        <Card padded={false} style={styles.stops}>
          {stops.map((stop) => {
            // Tapping the open row closes it, and tapping another moves the card there, as setting
            // the new id drops the old one.
            const isOpen = stop.id === openId;
            return (
              <View key={stop.id}>
                <StopRow
                  {...{ stop, money }}
                  selected={isOpen}
                  withAgent={!agentId && people.length > 1}
                  onPress={() => setOpenId(isOpen ? null : stop.id)}
                />
                {isOpen ? (
                  <VisitCard
                    visit={stop}
                    money={money}
                    onClear={() => setOpenId(null)}
                    onOpenLedger={openLedger && (() => openLedger(ledgerOf(stop)))}
                  />
                ) : null}
              </View>
            );
          })}
        </Card>
      )}
    </MerchantReportFrame>
  );
}

/**
 * Picks the three fields the link needs and passes business_date under the name date.
 */
const ledgerOf = ({ id, agent_id, business_date: date }: RunStop) => runLedgerHref({ id, agent_id, date });

interface StopRowProps {
  stop: RunStop;
  money: Money;
  selected: boolean;
  withAgent: boolean;
  onPress(): void;
}

/**
 * Draws one stop and reports the tap. Whether it is selected is decided by the list, so the row
 * has no state of its own.
 */
function StopRow({ stop, money, selected, withAgent, onPress }: StopRowProps) {
  const colors = useThemeColor();
  // The number comes from the stop's own sequence and not from its place in the list. A stop with
  // a GPS position gets the colour that also frames the open card, and one without is grey.
  const badge = (
    <View style={[styles.number, { backgroundColor: stop.has_gps ? fieldAgentColor(0) : colors.neutral }]}>
      <Text style={[styles.digits, { color: stop.has_gps ? ON_AGENT_COLOR : colors.surface }]}>{stop.sequence}</Text>
    </View>
  );
  // runPage uses the same function, so the result has the same words on the screen and on the html
  // page.
  const result = runStopResult(stop, money);
  // A productive stop shows its result as a value, any other as a label. filter(Boolean) drops a
  // rep's name that is switched off or empty, so the subtitle doesn't begin with a lone dot.
  return (
    <AvatarListRow
      variant="inset"
      leading={badge}
      title={stop.customer_name || 'Customer'}
      subtitle={[withAgent && stop.agent_name, runStopMeta(stop)].filter(Boolean).join(' · ')}
      subtitleWraps
      {...(stop.productive ? { trailingValue: result } : { trailingLabel: result })}
      selected={selected}
      onPress={onPress}
    />
  );
}

/**
 * onOpenLedger is optional because the ledger can't be opened in every case, and leaving it out
 * removes the link.
 */
interface VisitCardProps {
  visit: RunStop;
  money: Money;
  onClear(): void;
  onOpenLedger?: () => void;
}

/**
 * Shows the times and money of the open stop. Closing goes through onClear to the list, which
 * holds the open id.
 */
function VisitCard({ visit, money, onClear, onOpenLedger }: VisitCardProps) {
  const colors = useThemeColor();
  const grey = { color: colors.neutral };
  return (
    <View style={[styles.visit, { borderColor: fieldAgentColor(0), backgroundColor: colors.surface }]}>
      <View style={styles.head}>
        <View style={styles.names}>
          <Text style={[styles.small, grey]}>{visit.agent_name}</Text>
          <Text style={[styles.customer, { color: colors.neutralStrong }]}>{visit.customer_name || 'Customer'}</Text>
        </View>
        <IconButton icon="close" label="Close this visit" onPress={onClear} />
      </View>
      <Text style={[styles.small, grey]}>{runStopTimes(visit)}</Text>
      <Text style={[styles.small, grey]}>{runStopMoney(visit, money)}</Text>
      {onOpenLedger ? (
        <LinkRow label="Field ledger" accessibilityLabel="Open Field ledger for this visit" onPress={onOpenLedger} />
      ) : null}
    </View>
  );
}

/**
 * Writes the tiles and stops that the screen shows into a page of their own. The rep has a column
 * here in every case, unlike in the list, where the name can be left out. cut comes from the
 * frame's html callback and is placed in the footer.
 */
const runPage = (stops: readonly RunStop[], kpis: readonly KpiItem[], coverage: string, money: Money, cut: string) =>
  buildStandardReportHtml<RunStop>({
    title: TITLE,
    subtitle: coverage,
    summaryCards: kpis,
    rows: stops,
    columns: [
      { header: 'Stop', value: ({ sequence }) => sequence },
      { header: 'Sales Rep', value: ({ agent_name }) => agent_name },
      { header: 'Customer', value: ({ customer_name }) => customer_name || 'Customer' },
      { header: 'Time', value: runStopMeta },
      { header: 'Result', value: (stop) => runStopResult(stop, money), align: 'right' },
    ],
    emptyText: 'No visits in this period.',
    footerNote: cut,
  });

/**
 * The card around the stops has no padding, so overflow cuts off what reaches past its edges. A
 * radius of 16 on a box of 32 makes the badge a circle.
 */
const styles = StyleSheet.create({
  stops: { overflow: 'hidden' },
  number: { width: 32, height: 32, borderRadius: 16, alignItems: 'center', justifyContent: 'center' },
  digits: { fontSize: FONT_SIZE.sm, fontWeight: '700' },
  visit: { borderWidth: 1, borderRadius: 12, margin: 12, marginTop: 4, padding: 12, gap: 4 },
  head: { flexDirection: 'row', alignItems: 'flex-start', gap: 8 },
  names: { flex: 1 },
  small: { fontSize: FONT_SIZE.sm },
  customer: { fontSize: FONT_SIZE.md, fontWeight: '700' },
});
