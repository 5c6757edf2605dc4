/*
 * Shows the new prices for a last look and lets them be typed over, left out or saved. Rows,
 * counts and the issues filter come from the caller, and each change goes back through its
 * callbacks; the one thing kept here is the cell in focus with its text as typed. That state also
 * holds a row in the filtered list while it is being mended. Saving stays closed while a price is
 * invalid or there is nothing to save.
 */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Button, EmptyState, FilterChip } from '@/components/kit';
import { LongList } from '@/components/kit/LongList';
import { Hint } from '@/components/kit/Words';
import type { PriceReviewRow, PriceWarning, ReviewCounts } from '@/lib/pricing/session/review';
import { formatCount } from '@/lib/text/count';
import { type BadgeTone, resolveBadgeColors } from '@/theme/kit-tokens';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { Foot, useHasColumns, WordsAround } from './parts';
import { ReviewHeading, ReviewRow } from './ReviewRow';

interface ReviewListProps {
  editor: 'catalog' | 'book';
  rows: readonly PriceReviewRow[];
  counts: ReviewCounts;
  /** Changed by somebody else before the last save. */
  conflicts: ReadonlySet<string>;
  showIssuesOnly: boolean;
  /**
   * The filter is the caller's state, so it outlasts this component; here it is just read and
   * asked to flip.
   */
  onToggleShowIssues(): void;
  /** As it is typed. */
  onEditProposed(key: string, text: string): void;
  onToggleExclude(key: string): void;
  onExcludeAll(keys: readonly string[]): void;
  onResetAll(): void;
  onBack(): void;
  onSave(): void;
  saving: boolean;
  /** Of changes that are no prices: they are saved along. */
  otherChanges?: number;
  banner?: ReactNode;
}

/**
 * Adds a plain "s", so `what` must be a word with a regular plural: 1 gives "1 new price", 3 gives
 * "3 new prices".
 */
const counted = (count: number, what: string) => `${formatCount(count)} new ${what}${count === 1 ? '' : 's'}`;

const volumePricesStay = (count: number) =>
  count === 1
    ? '1 unit has volume prices, which stay as they are.'
    : `${formatCount(count)} units have volume prices, which stay as they are.`;

/** Every new price before it is saved. */
export function ReviewList({ editor, rows, counts, showIssuesOnly, otherChanges = 0, ...list }: ReviewListProps) {
  const isDesktop = useHasColumns();
  const { isMobile } = useResponsive();
  const { conflicts } = list;
  // In a new price book every unit starts from the public price.
  const isNewBook = rows.every(({ row }) => row.current_cents === null);
  // In a new book this one warning would mark row after row and make the filter useless, so there
  // it doesn't count. Other warnings do, and in a book with at least one price of its own this one
  // does too.
  const needsLook = (warning: PriceWarning) => !isNewBook || warning !== 'used_public_fallback';
  // A row left out is no longer an issue, whatever its warnings or conflicts, since it won't be
  // saved. For the others one reason is enough: an invalid price, a warning that counts, or a
  // conflict.
  const hasIssue = ({ row, state, warnings }: PriceReviewRow) =>
    state !== 'excluded' && (state === 'invalid' || warnings.some(needsLook) || conflicts.has(row.key));
  // Holds the text as typed, not the price read from it, so that a half-typed number isn't
  // rewritten under the cursor.
  const [focused, setFocused] = useState<{ key: string; text: string } | null>(null);
  const onFocusRow = (key: string, text: string) => setFocused({ key, text });
  // Clears the focus only if it is still this row's. When moving from one cell to the next, the
  // new cell may report its focus before the old one reports its blur, and the late blur must not
  // wipe the new text.
  const onBlurRow = (key: string) => setFocused((now) => (now?.key === key ? null : now));
  // The text goes both ways: kept here for the cell to show, and sent to the caller to be worked
  // out as a price.
  const onChangeRowText = (key: string, text: string) => {
    setFocused({ key, text });
    list.onEditProposed(key, text);
  };
  // A price that is being mended stays in view until it is.
  const shown = showIssuesOnly ? rows.filter((item) => hasIssue(item) || item.row.key === focused?.key) : rows;
  // Taken from all rows, not just those in view, so the button below also leaves out invalid
  // prices that the filter or the scroll position hides.
  const invalid = rows.filter(({ state }) => state === 'invalid').map(({ row }) => row.key);
  // Also counted over all rows. A row kept in view only because it has the focus isn't included,
  // so the list may show one more than the chip says.
  const issues = rows.filter(hasIssue).length;
  const all: [label: string, value: number, tone?: BadgeTone][] = [
    ['Changed', counts.changed, 'primary'],
    ['Unchanged', counts.unchanged],
    ['Left out', counts.excluded],
    ['Invalid', counts.invalid, 'danger'],
    ['With notes', counts.with_warnings, 'warning'],
  ];
  // A phone has room for the prices, not for what there is none of.
  const pills = isMobile ? all.filter(([, value], at) => at === 0 || value > 0) : all;
  // Prices and costs are saved by one press, so the button counts them together.
  const toSave = counts.changed + otherChanges;
  // Invalid prices are named first because they block the save, however many good ones there are.
  // Without them, three prices and one cost read "3 new prices · 1 new cost" over a button that
  // says "Save 4".
  const title =
    invalid.length > 0
      ? `${formatCount(invalid.length)} to mend or leave out first`
      : toSave > 0
        ? [counted(counts.changed, 'price'), ...(otherChanges > 0 ? [counted(otherChanges, 'cost')] : [])].join(' · ')
        : 'Nothing to save';
  return (
    <>
      <WordsAround style={styles.head}>
        {list.banner}
        <View style={styles.pills}>
          {pills.map(([label, value, tone]) => (
            <SummaryPill key={label} label={label} value={value} tone={tone} />
          ))}
        </View>
        {counts.keep_volume_prices > 0 ? (
          <Hint>{`${volumePricesStay(counts.keep_volume_prices)} Change them on the product’s page.`}</Hint>
        ) : null}
        <View style={styles.pills}>
          {issues > 0 || showIssuesOnly ? (
            <FilterChip
              label={`To look at (${formatCount(issues)})`}
              selected={showIssuesOnly}
              onPress={list.onToggleShowIssues}
            />
          ) : null}
          {invalid.length > 0 ? (
            <Button
              size="sm"
              variant="outline"
              title={`Leave out ${formatCount(invalid.length)} invalid`}
              onPress={() => list.onExcludeAll(invalid)}
            />
          ) : null}
          <Button
            size="sm"
            variant="ghost"
            title="Reset all"
            disabled={list.saving}
            onPress={() => {
              // On a phone the press leaves the focus in a cell, which would go on showing what was typed.
              setFocused(null);
              // Dropping the focus before this takes the typed text away, so the cell goes back to
              // the price that the reset gives it.
              list.onResetAll();
            }}
          />
        </View>
      </WordsAround>
      <LongList
        rows={shown}
        keyOf={({ row }) => row.key}
        heading={isDesktop ? <ReviewHeading editor={editor} /> : undefined}
        empty={<EmptyState icon="checkmark-circle-outline" title="Nothing to look at." />}
        renderRow={(item) => (
          <ReviewRow
            item={item}
            isDesktop={isDesktop}
            editor={editor}
            isConflict={conflicts.has(item.row.key)}
            focusedText={focused?.key === item.row.key ? focused.text : undefined}
            onFocusRow={onFocusRow}
            onBlurRow={onBlurRow}
            onChangeRowText={onChangeRowText}
            onToggleExclude={list.onToggleExclude}
          />
        )}
      />
      <Foot
        title={title}
        back={{ title: 'Back', disabled: list.saving, onPress: list.onBack }}
        next={{
          title: `Save ${formatCount(toSave)}`,
          accessibilityLabel: `Save ${toSave} changes`,
          disabled: toSave === 0 || invalid.length > 0,
          loading: list.saving,
          onPress: list.onSave,
        }}
      />
    </>
  );
}

interface SummaryPillProps {
  label: string;
  /**
   * A number is written by `formatCount`; a text is shown as it comes. Only the number 0 turns the
   * pill grey, so a text "0" would keep its tone.
   */
  value: number | string;
  tone?: BadgeTone;
}

/** Grey while there is nothing to count. */
export function SummaryPill({ label, value, tone = 'neutral' }: SummaryPillProps) {
  const colors = resolveBadgeColors(value === 0 ? 'neutral' : tone, useThemeColor());
  return (
    <View
      role="group"
      accessibilityLabel={`${label}: ${value}`}
      style={[styles.pill, { backgroundColor: colors.background }]}
    >
      <AppText weight="bold" style={[styles.figure, { color: colors.foreground }]}>
        {typeof value === 'number' ? formatCount(value) : value}
      </AppText>
      <AppText variant="sm" style={{ color: colors.foreground }}>
        {label}
      </AppText>
    </View>
  );
}

/**
 * The least width keeps pills with short figures from shrinking too far, and figures of equal
 * width stop a pill from twitching as its count changes.
 */
const styles = StyleSheet.create({
  head: { gap: 8, paddingBottom: 12 },
  pills: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  pill: {
    flexGrow: 0,
    alignItems: 'center',
    minWidth: 72,
    paddingHorizontal: 12,
    paddingVertical: 6,
    borderRadius: 12,
  },
  figure: { fontVariant: ['tabular-nums'] },
});
