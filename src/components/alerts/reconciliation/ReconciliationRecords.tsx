/*
 * Lists the records that the checks were made on, in sections for counts, sales, cash and phones.
 * ReconciliationRecords picks the sections by area and by what the report contains, and leaves the
 * paging of counts to its caller. DeviceRecords takes the same report but stands on its own, so
 * that ReviewIssues can show the phones without the rest. It keeps its own state for whether the
 * older phones are unfolded.
 */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button, Card } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import {
  CASH_RECORDED_PLAIN,
  plainTime,
  type ReconciliationDevice,
  type ReconciliationReport,
  type ReviewArea,
} from '@/lib/reports/reconciliation';

interface ReconciliationRecordsProps {
  data: ReconciliationReport;
  area: ReviewArea | 'all';
  /**
   * Takes cents and gives the finished text, so the currency is the caller's business.
   */
  money(cents: number): string;
  /**
   * Applies to the counts alone. It is held by the caller, so onShowMore has to raise it for more
   * to appear.
   */
  limit: number;
  onShowMore(): void;
}

/** What the checks were made on. */
export function ReconciliationRecords({ data, area, money, limit, onShowMore }: ReconciliationRecordsProps) {
  const { records } = data;
  const shows = (one: ReviewArea) => area === 'all' || area === one;
  // A part that is absent from the records leaves its section out, while an empty list of counts
  // keeps the section and says that nothing was counted. Changes carry their sign: 3 reads "+3",
  // -2 reads "-2" and 0 reads "as recorded".
  return (
    <>
      {records?.stock && shows('stock') ? (
        <Section title="Counts">
          {records.stock.length === 0 ? <Hint>Nothing was counted in this period.</Hint> : null}
          {records.stock.slice(0, limit).map(({ id, name, change, at }) => (
            <Hint key={id}>
              {name} · {change === 0 ? 'as recorded' : `${change > 0 ? '+' : ''}${change}`} · {plainTime(at)}
            </Hint>
          ))}
          {records.stock.length > limit ? (
            <Button size="sm" variant="secondary" title="Show more counts" onPress={onShowMore} style={styles.start} />
          ) : null}
        </Section>
      ) : null}
      {records && shows('sales') ? (
        <Section title="Sales">
          <Hint>
            {records.sales.count} sales · {money(records.sales.totalCents)}
          </Hint>
        </Section>
      ) : null}
      {records?.money && shows('money') ? (
        <Section title="Cash">
          <Hint>{CASH_RECORDED_PLAIN}</Hint>
          <Hint>
            {records.money.counts} counts · expected {money(records.money.expectedCents)} · counted{' '}
            {money(records.money.countedCents)}
          </Hint>
        </Section>
      ) : null}
      {shows('devices') ? <DeviceRecords data={data} /> : null}
    </>
  );
}

/**
 * A state not listed here is shown as "No update from this phone". Idle phones don't reach this
 * lookup, as they are listed apart.
 */
const STATES = new Map([
  ['reported_empty', 'Last time, nothing was waiting'],
  ['waiting', 'Sales still on this phone'],
]);

/**
 * Finds its words inside the scope text of the report, with capitals counting, so a change of
 * wording there makes the hint disappear. A text with both gets the sentence about sharing, as
 * that is tested first.
 */
function scopeText({ scope }: ReconciliationDevice): string | null {
  if (scope.includes('Shared-device')) return 'This phone is shared. We cannot see everything still on it.';
  if (scope.includes('acknowledgement'))
    return 'We only know if something is still waiting. We cannot tick off each sale.';
  return null;
}

/**
 * Splits the phones by state, so each one is in exactly one of the two lists. A pending or failed
 * number of 0 is shown as 0; only an absent one reads "not known".
 */
export function DeviceRecords({ data }: { data: ReconciliationReport }) {
  const [showsIdle, setShowsIdle] = useState(false);
  // If all phones are idle, the section says that none has been in contact and still offers the
  // older ones.
  const active = data.devices.filter(({ state }) => state !== 'idle');
  const idle = data.devices.filter(({ state }) => state === 'idle');
  return (
    <Section title="Phones in use">
      {active.length === 0 ? <Hint>No phone has been in contact in the last 7 days.</Hint> : null}
      {active.map((device) => (
        <View key={device.id}>
          <Label>
            {device.label} · {STATES.get(device.state) ?? 'No update from this phone'}
          </Label>
          <Hint>
            Last seen {plainTime(device.lastContact)} · Last update {plainTime(device.reportedAt)}
          </Hint>
          <Hint>
            Still to send {device.pending ?? 'not known'} · Failed {device.failed ?? 'not known'}
          </Hint>
          {scopeText(device) ? <Hint>{scopeText(device)}</Hint> : null}
        </View>
      ))}
      {idle.length > 0 ? (
        <>
          <Hint>
            {idle.length === 1
              ? '1 older phone is not in this count.'
              : `${idle.length} older phones are not in this count.`}
          </Hint>
          <Button
            size="sm"
            variant="secondary"
            title={showsIdle ? 'Hide older phones' : 'Show older phones'}
            onPress={() => setShowsIdle(!showsIdle)}
            style={styles.start}
          />
          {showsIdle
            ? idle.map((device) => (
                <Hint key={device.id}>
                  {device.label} · last contact {plainTime(device.lastContact)}
                </Hint>
              ))
            : null}
        </>
      ) : null}
    </Section>
  );
}

/**
 * The shared frame of all sections, with title and lines in a card of their own.
 */
const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <Card>
    <View style={styles.lines}>
      <Label>{title}</Label>
      {children}
    </View>
  </Card>
);

const styles = StyleSheet.create({ lines: { gap: 8 }, start: { alignSelf: 'flex-start' } });
