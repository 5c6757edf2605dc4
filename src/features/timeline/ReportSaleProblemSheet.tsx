/*
 * Lets the user send a problem report about one sale, with an optional note. The sheet moves from
 * a form to a result: send passes the sale's ids, the loaded context and the note to
 * reportSaleProblem, and then either outcome or failure is set. An outcome replaces the form and
 * turns the footer button into Done, while a failure leaves the form in place for another try.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Banner, Button, Sheet, TextField } from '@/components/kit';
import type { OrderTimelineContext } from '@/lib/orders/timeline/records';
import { orderTimelineHref } from '@/lib/orders/timeline-link';
import { messageOr } from '@/lib/values/error-message';
import type { DiagnosticSubmitResult } from '@/services/device/diagnostics-report-service';
import { reportSaleProblem } from '@/services/device/sale-problem';
import { Fact } from './text';
import type { TimelineSale } from './use-order-timeline';

interface ReportSaleProblemSheetProps {
  sale: TimelineSale;
  /** Null when the story couldn't be read, which is worth a report too. */
  context: OrderTimelineContext | null;
  /**
   * The caller must unmount the sheet in response, because it is rendered with visible permanently
   * set.
   */
  onClose: () => void;
}

export function ReportSaleProblemSheet({ sale, context, onClose }: ReportSaleProblemSheetProps) {
  const [note, setNote] = useState('');
  const [isSending, setIsSending] = useState(false);
  // Nothing sets this back to null, so a second report needs the sheet to be mounted again, which
  // also starts with an empty note.
  const [outcome, setOutcome] = useState<DiagnosticSubmitResult | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  // Clears the last failure first, so an old message doesn't linger during a new try. The two
  // handlers given to then cover success and rejection, so the await doesn't throw and the loading
  // state ends in both cases. The note is kept after a failure.
  const send = async () => {
    const { storeId, saleId, currencyCode: currency } = sale;
    setIsSending(true);
    setFailure(null);
    await reportSaleProblem(
      { storeId, saleId, currency, context, screen: { route: orderTimelineHref(saleId) } },
      note,
    ).then(setOutcome, (error) => setFailure(messageOr(error, 'Could not save the report. Try again.')));
    setIsSending(false);
  };
  // Depends on there being an outcome, not on outcome.sent. A report that was saved but not yet
  // sent is finished from the user's side, so it gets Done and an informational banner instead of
  // a retry.
  const button = outcome ? (
    <Button title="Done" fullWidth onPress={onClose} />
  ) : (
    <Button title="Send report" fullWidth loading={isSending} onPress={send} />
  );
  return (
    <Sheet visible onClose={onClose} title="Report a problem" scroll footer={button}>
      {outcome ? (
        <Banner
          tone={outcome.sent ? 'success' : 'info'}
          title={
            outcome.sent
              ? `Report sent.${outcome.ticket ? ` Your ticket is ${outcome.ticket}.` : ''}`
              : 'Report saved. It will be sent when this device is online.'
          }
        />
      ) : (
        <View style={styles.form}>
          <TextField
            label="What looks wrong? (optional)"
            value={note}
            onChangeText={setNote}
            maxLength={1000}
            multiline
          />
          <Fact text="Support gets this order's records from this device, without the customer's contact details." />
          {failure ? <Banner tone="danger" title={failure} /> : null}
        </View>
      )}
    </Sheet>
  );
}

const styles = StyleSheet.create({ form: { gap: 12 } });
