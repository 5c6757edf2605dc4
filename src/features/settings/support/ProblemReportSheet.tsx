/*
 * Takes an optional note and sends it, with logs, as a diagnostics report. While a report is under
 * way the field is locked and the sheet's own close does nothing. A rejection shows a banner and
 * keeps the note for another try; a resolved result swaps the form for the success view.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Banner, Sheet, TextField } from '@/components/kit';
import { SheetActions } from '@/components/kit/SheetActions';
import { Hint } from '@/components/kit/Words';
import { messageOr } from '@/lib/values/error-message';
import { type DiagnosticSubmitResult, submitDiagnosticReport } from '@/services/device/diagnostics-report-service';
import { useAuthStore } from '@/stores/auth-store';
import { DiagnosticReportSuccessView } from './DiagnosticReportSuccessView';

export function ProblemReportSheet({ onClose }: { onClose(): void }) {
  // Undefined while no store is selected; the hint then leaves its store sentence out.
  const outletName = useAuthStore((state) => state.selectedStore?.name);
  const [note, setNote] = useState('');
  const [isSending, setIsSending] = useState(false);
  const [error, setError] = useState('');
  const [outcome, setOutcome] = useState<DiagnosticSubmitResult | null>(null);
  const send = () => {
    setIsSending(true);
    setError('');
    // With both handlers in one call, a rejection goes to the banner and a result goes whole into
    // outcome. The finally runs after either, so the button is free again after a failure.
    void submitDiagnosticReport({ note, includeLogs: true })
      .then(setOutcome, (failure) => setError(messageOr(failure, 'Could not send the report.')))
      .finally(() => setIsSending(false));
  };
  // Whatever the resolved result says, it ends the form. Nothing here clears outcome, so another
  // report needs a newly mounted sheet.
  if (outcome) return <DiagnosticReportSuccessView outcome={outcome} onDone={onClose} />;
  return (
    <Sheet
      visible
      scroll
      title="Report a problem"
      onClose={() => isSending || onClose()}
      footer={<SheetActions title="Send report" loading={isSending} onPress={send} onCancel={onClose} />}
    >
      <View style={styles.body}>
        <Hint>
          We will send a sanitized diagnostics snapshot for this device and store.
          {outletName ? ` Store: ${outletName}.` : ''}
        </Hint>
        <TextField
          accessibilityLabel="What went wrong?"
          placeholder="What went wrong? (optional)"
          multiline
          maxLength={1000}
          editable={!isSending}
          value={note}
          onChangeText={setNote}
          inputStyle={styles.note}
        />
        {error ? <Banner tone="danger">{error}</Banner> : null}
      </View>
    </Sheet>
  );
}

/**
 * On Android a tall multiline field centres its text unless textAlignVertical says top.
 */
const styles = StyleSheet.create({
  body: { gap: 12 },
  note: { minHeight: 96, paddingVertical: 12, textAlignVertical: 'top' },
});
