/*
 * Lists waiting and failed print jobs, with buttons to retry or clear them all. Jobs and printers
 * come in as props, so the list changes only when the caller passes new ones. The card's own state
 * covers just the spinner of a running retry.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Button, Card, StatusBadge } from '@/components/kit';
import { Heading, Hint, Label, layout } from '@/components/printing/parts';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import type { PrinterRecord, PrintJob } from '@/lib/printing/printer';
import { useAuthStore } from '@/stores/auth-store';
import { askToClearQueue, retryQueue } from './printer-actions';

/**
 * Limits the rows, not the actions: with 8 jobs the card shows five and "and 3 more", yet Clear is
 * asked about all 8.
 */
const SHOWN_JOBS = 5;

/** The jobs that aren't on paper yet. */
export function QueueCard({ jobs, printers }: { jobs: readonly PrintJob[]; printers: readonly PrinterRecord[] }) {
  // Receipt times are shown in the timezone of the selected store; with no store selected, the
  // hook receives undefined.
  const timezone = useStoreTimezone(useAuthStore((state) => state.selectedStore?.id));
  const [isRetrying, setIsRetrying] = useState(false);
  // `retryQueue` catches a failing queue and shows the error itself, so the spinner is also taken
  // down after a failed retry.
  const retry = async () => {
    setIsRetrying(true);
    await retryQueue();
    setIsRetrying(false);
  };
  return (
    <Card style={layout.stack}>
      <Heading>Print queue</Heading>
      {jobs.length ? null : (
        <Hint>Nothing is waiting. While a printer is off, its receipts are kept here and print when it is back.</Hint>
      )}
      {jobs.slice(0, SHOWN_JOBS).map(({ id, createdAt, printerId, status, lastError }) => (
        <View key={id} style={layout.row}>
          <View style={layout.fill}>
            <Label>{`Receipt of ${formatStoreDateTime(createdAt, timezone)}`}</Label>
            <Hint>
              {[printers.find((printer) => printer.id === printerId)?.name, lastError].filter(Boolean).join(' · ')}
            </Hint>
          </View>
          {status === 'failed' ? (
            <StatusBadge tone="danger" label="Failed" />
          ) : (
            <StatusBadge tone="warning" label="Waiting" />
          )}
        </View>
      ))}
      {jobs.length > SHOWN_JOBS ? <Hint>{`and ${jobs.length - SHOWN_JOBS} more`}</Hint> : null}
      {jobs.length ? (
        <View style={layout.row}>
          <Button variant="secondary" title="Clear" style={layout.grow} onPress={() => askToClearQueue(jobs.length)} />
          <Button title="Print now" style={layout.grow} loading={isRetrying} onPress={retry} />
        </View>
      ) : null}
    </Card>
  );
}
