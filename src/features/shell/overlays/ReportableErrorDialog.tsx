/*
 * Shows the failure kept in the reportable-error store in a sheet, with a button that shares it as
 * a report. The outer component needs only the title and visibility; the content reads the rest
 * from the same store and keeps the sharing state.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Button, Sheet } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { showErrorToast } from '@/components/overlays/toast';
import { shareIssueReport } from '@/services/device/issue-report';
import { useReportableErrorStore } from '@/stores/reportable-error-store';
import { useThemeColor } from '@/theme/theme-store';

/** A failure that a screen had no answer of its own to. Whoever wants to can send support what it was. */
export function ReportableErrorDialog() {
  const { visible, title, hide } = useReportableErrorStore();
  return (
    <Sheet scroll visible={visible} onClose={hide} title={title}>
      <Failure />
    </Sheet>
  );
}

function Failure() {
  const colors = useThemeColor();
  const { message, screen, action, error, hide } = useReportableErrorStore();
  const [isSharing, setIsSharing] = useState(false);
  // Missing parts leave no stray separator: 'Orders' with 'save' gives 'Orders · save', 'Orders'
  // alone gives 'Orders', and neither gives an empty string, which hides the line.
  const place = [screen, action].filter(Boolean).join(' · ');

  // A failed share ends in a toast and never rejects, so the button can drop the promise. The
  // dialog stays open either way, and the finally block frees the button for another try.
  const share = async () => {
    setIsSharing(true);
    try {
      await shareIssueReport({ message, screen, action, error });
    } catch {
      showErrorToast('The report could not be shared.');
    } finally {
      setIsSharing(false);
    }
  };

  return (
    <View style={styles.content}>
      <View role="alert" style={styles.texts}>
        <AppText selectable style={{ color: colors.neutralStrong }}>
          {message}
        </AppText>
        {place ? <Hint>{place}</Hint> : null}
      </View>
      <Button fullWidth size="lg" title="OK" onPress={hide} />
      <Button
        fullWidth
        variant="ghost"
        title="Send a report to support"
        loading={isSharing}
        onPress={() => void share()}
      />
    </View>
  );
}

const styles = StyleSheet.create({ content: { gap: 12 }, texts: { gap: 4, marginBottom: 8 } });
