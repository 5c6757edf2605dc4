/*
 * Shows one stopped change with the reason it stopped, and buttons for what can be done. A choice
 * brings its own question and its own `run`; pressing it asks the question, runs the work and
 * shows the answer, or a toast if it throws. A competing change is decided on the review screen
 * instead, which can be opened from here only while the change's outlet is the open one; otherwise
 * a hint says to open that outlet.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText, Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { confirm } from '@/components/overlays/alerts';
import { showErrorToast } from '@/components/overlays/toast';
import { showSyncAnswer } from '@/components/status/show-sync-answer';
import { formatReportDateTime } from '@/lib/dates/report-date-time';
import { normalizeId } from '@/lib/ids/normalize-id';
import { messageOr } from '@/lib/values/error-message';
import type { StoppedChange, StoppedChangeChoice } from '@/services/device/stopped-changes';
import { useAuthStore } from '@/stores/auth-store';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/** What happened to one change, in words, and what can be done about it. */
export function StoppedChangeItem({ change }: { change: StoppedChange }) {
  const colors = useThemeColor();
  const { title, summary, queuedAt, where, why, refusal, choices, competes } = change;
  const openStoreId = useAuthStore(({ selectedStore }) => normalizeId(selectedStore?.id));
  // Without the null check, a change with no store would match when no outlet is open, since null
  // equals null.
  const isOfOpenOutlet = openStoreId !== null && openStoreId === change.storeId;
  const { isMobile } = useResponsive();
  // Label of the choice being run, or null. It picks the button that shows loading, and while it
  // is set the other choices are disabled too, so labels must differ within one change.
  const [running, setRunning] = useState<string | null>(null);

  const choose = async ({ label, confirm: question, isLoss, run }: StoppedChangeChoice) => {
    const options = { confirmText: question.action, destructive: isLoss };
    // Asked before `running` is set, so the buttons are not marked as busy while the question is
    // open, and a refusal leaves nothing to undo.
    if (!(await confirm(question.title, question.body, options))) return;
    setRunning(label);
    try {
      // Awaited inside the `try`, so a rejected `run` ends in the toast below and not as an
      // unhandled rejection; the button calls `choose` with `void` and catches nothing itself.
      showSyncAnswer(await run());
    } catch (error) {
      showErrorToast(messageOr(error, 'That did not work. Try again in a moment.'));
    } finally {
      // Runs after success and failure, or the choices would stay disabled.
      setRunning(null);
    }
  };

  return (
    <View role="listitem" style={[styles.item, { borderColor: colors.surfaceBorderStrong }]}>
      <View>
        <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
          {title}
        </AppText>
        <Hint>{[summary, queuedAt && formatReportDateTime(queuedAt)].filter(Boolean).join(' · ')}</Hint>
      </View>
      <View>
        {where ? (
          <AppText weight="medium" style={{ color: colors.neutralStrong }}>
            {where}
          </AppText>
        ) : null}
        <AppText style={{ color: colors.neutral }}>{why}</AppText>
      </View>
      {refusal ? (
        <Text selectable style={[styles.refusal, { color: colors.danger }]}>
          Reason: {refusal}
        </Text>
      ) : null}
      {competes || choices.length > 0 ? (
        <View style={styles.choices}>
          {competes && !isOfOpenOutlet ? <Hint>Open its outlet to decide.</Hint> : null}
          {competes && isOfOpenOutlet ? (
            <Button
              title="Compare and decide"
              variant="outline"
              onPress={() => router.push('/settings/sync-review')}
              style={isMobile && styles.choice}
            />
          ) : null}
          {choices.map((choice, index) => (
            <Button
              key={choice.label}
              title={choice.label}
              accessibilityLabel={`${choice.label}. ${choice.hint}`}
              variant={index === 0 ? 'outline' : 'secondary'}
              loading={running === choice.label}
              disabled={running !== null}
              onPress={() => void choose(choice)}
              style={isMobile && styles.choice}
            />
          ))}
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  item: { borderWidth: 1, borderRadius: KIT_RADIUS.control, padding: 12, gap: 8 },
  refusal: { fontSize: FONT_SIZE.sm, fontWeight: '400', lineHeight: 20 },
  choices: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginTop: 4 },
  choice: { flexGrow: 1 },
});
