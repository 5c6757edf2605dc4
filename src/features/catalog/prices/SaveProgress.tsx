/*
 * Shows a batch save while it runs and its result afterwards, from counts that the parent passes
 * in. The flag saving switches the whole card: while it is set there is a spinner and Done is
 * disabled; once it is cleared, the badge, the banners and the buttons for retrying and reviewing
 * follow from failed and conflicts. Both kinds of trouble can show at once, each with its own
 * banner and button, but the title and colour come from the graver one. Nothing is saved or
 * retried here: the buttons just call back.
 */
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Banner, Button, Card, StatusBadge } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import type { BatchProgress } from '@/lib/pricing/session/batches';
import { formatCount } from '@/lib/text/count';
import { type BadgeTone, resolveBadgeColors } from '@/theme/kit-tokens';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { useTextEnlargement } from '@/theme/use-type-scale';

interface SaveProgressProps extends BatchProgress {
  /**
   * Has to be cleared even when a save ends badly, because neither Done nor the banners are
   * available before that.
   */
  saving: boolean;
  /** Why units weren't saved, in the server's words. */
  reasons?: readonly string[];
  /**
   * Without this callback there is no retry button, though the banner about failed units still
   * appears. The same goes for onReviewConflicts and its own button.
   */
  onRetry?: () => void;
  onReviewConflicts?: () => void;
  onDone(): void;
}

/**
 * Keyed by the gravest thing that happened. The tone colours both the badge and the finished bar,
 * so the two agree.
 */
const OUTCOMES = {
  fine: { title: 'Price updates saved', badge: 'Complete', tone: 'success' },
  conflicts: { title: 'Save finished with issues', badge: 'Conflicts found', tone: 'warning' },
  failed: { title: 'Save finished with issues', badge: 'Attention needed', tone: 'danger' },
} as const;

/** How far a save is, and what became of each unit. */
export function SaveProgress(props: SaveProgressProps) {
  // The reasons are put under the sentence about failed units, one to a line, so they show just
  // when failed is above zero and the save is over.
  const { batchesDone, batchesTotal, saved, unchanged, conflicts, failed, saving, reasons = [] } = props;
  const colors = useThemeColor();
  const { isMobile } = useResponsive();
  // Failures outrank conflicts: 1 failed and 5 conflicts give “Attention needed”, 0 failed and 5
  // conflicts give “Conflicts found”.
  const outcome = OUTCOMES[failed > 0 ? 'failed' : conflicts > 0 ? 'conflicts' : 'fine'];
  // The bar's limits never fall below zero, and its value stays between them, as a progressbar
  // needs: 5 done of 4 is drawn as 4 of 4.
  const max = Math.max(0, batchesTotal);
  const now = Math.min(Math.max(0, batchesDone), max);
  // 3 of 4 batches make 75. With no batches at all the division would give NaN, so the bar is
  // empty while saving and full afterwards.
  const share = max > 0 ? Math.round((now / max) * 100) : saving ? 0 : 100;
  // The primary colour while the result is still open; then the foreground of the outcome's badge,
  // for instance the danger tone after a failure.
  const bar = saving ? colors.primary : resolveBadgeColors(outcome.tone, colors).foreground;
  return (
    <Card style={styles.panel}>
      <View style={styles.head}>
        <View style={styles.words}>
          <Label role="heading" variant="lg">
            {saving ? 'Saving price updates' : outcome.title}
          </Label>
          <Hint aria-live="polite">{`${batchesDone} of ${batchesTotal} batches`}</Hint>
        </View>
        {saving ? (
          <ActivityIndicator size="small" color={colors.primary} accessibilityLabel="Saving batches" />
        ) : (
          <StatusBadge label={outcome.badge} tone={outcome.tone} />
        )}
      </View>
      <View
        role="progressbar"
        accessibilityLabel="Batch save progress"
        aria-valuemin={0}
        aria-valuemax={max}
        aria-valuenow={now}
        style={[styles.track, { backgroundColor: colors.surfaceMuted }]}
      >
        <View style={[styles.bar, { width: `${share}%`, backgroundColor: bar }]} />
      </View>
      <View style={styles.counts}>
        <SummaryCard label="Saved" count={saved} tone="success" />
        <SummaryCard label="Unchanged" count={unchanged} tone="neutral" />
        <SummaryCard label="Conflicts" count={conflicts} tone="warning" />
        <SummaryCard label="Failed" count={failed} tone="danger" />
      </View>
      {!saving && failed > 0 ? (
        <Banner tone="danger">
          {`${formatCount(failed)} ${failed === 1 ? 'unit' : 'units'} failed to save. Unsaved rows stay in your draft so you can retry.${reasons.map((reason) => `\n${reason}`).join('')}`}
        </Banner>
      ) : null}
      {!saving && conflicts > 0 ? (
        <Banner tone="warning">
          {`${formatCount(conflicts)} ${conflicts === 1 ? 'unit changed' : 'units changed'} on the server before saving. Review conflicts to reload the latest prices.`}
        </Banner>
      ) : null}
      <View style={isMobile ? styles.stacked : styles.buttons}>
        {!saving && failed > 0 && props.onRetry ? <Button title="Retry failed" onPress={props.onRetry} /> : null}
        {!saving && conflicts > 0 && props.onReviewConflicts ? (
          <Button
            variant={failed > 0 ? 'outline' : 'primary'}
            title="Review conflicts"
            onPress={props.onReviewConflicts}
          />
        ) : null}
        <Button
          variant={failed + conflicts > 0 ? 'secondary' : 'primary'}
          title="Done"
          disabled={saving}
          onPress={props.onDone}
        />
      </View>
    </Card>
  );
}

/** Grey while there is nothing to count. */
function SummaryCard({ label, count, tone }: { label: string; count: number; tone: BadgeTone }) {
  // A count of zero takes the neutral tone whatever the card stands for, so that “Failed: 0”
  // doesn't look like an alarm.
  const colors = resolveBadgeColors(count > 0 ? tone : 'neutral', useThemeColor());
  // The starting width grows with the reader's text size: an enlargement of 1.5 makes 195 out of
  // 130. As the row may wrap, fewer cards then share a line instead of squeezing their labels.
  const flexBasis = 130 * useTextEnlargement('sm');
  return (
    <View
      role="group"
      accessibilityLabel={`${label}: ${count}`}
      style={[styles.count, { flexBasis, backgroundColor: colors.background }]}
    >
      <AppText variant="sm" weight="semiBold" style={{ color: colors.foreground }}>
        {label}
      </AppText>
      <AppText variant="xl" weight="bold" style={[styles.figure, { color: colors.foreground }]}>
        {formatCount(count)}
      </AppText>
    </View>
  );
}

/**
 * The track clips its contents, so the bar keeps within the rounded ends at any width.
 */
const styles = StyleSheet.create({
  panel: { gap: 16, width: '100%', maxWidth: 880, alignSelf: 'center' },
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12 },
  words: { flexGrow: 1, flexShrink: 1, flexBasis: 140 },
  track: { height: 8, borderRadius: 4, overflow: 'hidden' },
  bar: { height: 8, borderRadius: 4 },
  counts: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  count: { flexGrow: 1, gap: 2, padding: 12, borderRadius: 12 },
  figure: { fontVariant: ['tabular-nums'] },
  buttons: { flexDirection: 'row', justifyContent: 'flex-end', gap: 12 },
  stacked: { gap: 8 },
});
