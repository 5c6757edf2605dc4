/*
 * Draws one unit of a price review: its price of now, a cell with the proposed one, badges for
 * state and warnings, and a button that leaves it out or takes it back. What is being typed comes
 * in through focusedText, and edits go out through callbacks that carry row.key, so the parent
 * owns the text and the outcome. A narrow window gets a card, a wide one a line of columns whose
 * order ReviewHeading repeats. The memo wrapper trusts areRowPropsEqual, so a newly drawn field
 * has to join the compared lists too, or the row goes on showing its old value.
 */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button, StatusBadge } from '@/components/kit';
import { RowText } from '@/components/kit/LongList';
import { Hint, Label } from '@/components/kit/Words';
import { keptText } from '@/lib/catalog/what-stays';
import { stayingUnder } from '@/lib/pricing/session/kept';
import { formatCents } from '@/lib/pricing/session/money-cells';
import type { AdjustFailure, PriceReviewRow, PriceWarning } from '@/lib/pricing/session/review';
import type { BadgeTone } from '@/theme/kit-tokens';
import { ColumnName, MoneyCell, TypedColumnName, unitRow, usePriceText } from './parts';

export interface ReviewRowProps {
  item: PriceReviewRow;
  isDesktop: boolean;
  editor: 'catalog' | 'book';
  /**
   * Adds the badge “Changed elsewhere”, unless the row is left out or has an invalid price, since
   * notesOf returns before it gets there.
   */
  isConflict: boolean;
  /** What is being typed into it. */
  focusedText?: string;
  /**
   * Gets the text that the cell shows at that moment, so that typing can start from the formatted
   * proposed price.
   */
  onFocusRow(key: string, text: string): void;
  onBlurRow(key: string): void;
  onChangeRowText(key: string, text: string): void;
  onToggleExclude(key: string): void;
}

/**
 * Compared by identity, callbacks included. A parent that makes a new arrow function for each
 * render would have all rows drawn again with every letter.
 */
const SHOWN_PROPS = [
  'isDesktop',
  'editor',
  'isConflict',
  'focusedText',
  'onFocusRow',
  'onBlurRow',
  'onChangeRowText',
  'onToggleExclude',
] as const;
const SHOWN_FIELDS = ['proposed_cents', 'state', 'invalid_reason', 'manually_edited'] as const;
/**
 * Compared by identity as well: a list that is rebuilt with the same contents counts as a change,
 * which costs a drawing but never leaves an old figure on the screen.
 */
const SHOWN_UNIT = [
  'key',
  'name',
  'sku',
  'unit_label',
  'current_cents',
  'public_cents',
  'outlet_prices',
  'volume_prices',
] as const;

/** With every letter typed all rows are worked out anew: only what looks different is drawn again. */
export function areRowPropsEqual(before: ReviewRowProps, after: ReviewRowProps): boolean {
  if (SHOWN_PROPS.some((key) => before[key] !== after[key])) return false;
  const [was, is] = [before.item, after.item];
  // The same item object settles it at once. Otherwise the fields decide, and the warnings by
  // place: their lengths are compared first, because every() over a shorter former list would
  // overlook a warning added at its end.
  return (
    was === is ||
    (SHOWN_FIELDS.every((key) => was[key] === is[key]) &&
      SHOWN_UNIT.every((key) => was.row[key] === is.row[key]) &&
      was.warnings.length === is.warnings.length &&
      was.warnings.every((code, at) => code === is.warnings[at]))
  );
}

/**
 * A full Record, so a new AdjustFailure doesn't compile until it has words here. WARNINGS is
 * partial on purpose: a code without words there gets no badge.
 */
const FAILURES: Record<AdjustFailure, string> = {
  invalid: 'Not a price',
  negative: 'Below zero',
  overflow: 'Too high',
  no_start_price: 'No price to start from',
};

/** Outlets and quantities that keep a price are named instead. */
const WARNINGS: Partial<Record<PriceWarning, string>> = {
  used_public_fallback: 'From the public price',
  zero_price: 'Zero price',
  below_cost: 'Below cost',
  above_public: 'Above public',
  volume_price_above: 'Volume price is above',
};

/**
 * The first reason that fits hides the lesser ones: a unit left out shows that alone, and an
 * invalid price shows its failure alone. Otherwise the notes add up: an unchanged unit with a
 * conflict and the warning zero_price gets “Changed elsewhere”, “Unchanged” and “Zero price”, in
 * that order.
 */
function notesOf(
  { state, invalid_reason: reason, warnings }: PriceReviewRow,
  isConflict: boolean,
): { label: string; tone: BadgeTone }[] {
  if (state === 'excluded') return [{ label: 'Left out', tone: 'neutral' }];
  if (reason) return [{ label: FAILURES[reason], tone: 'danger' }];
  return [
    ...(isConflict ? [{ label: 'Changed elsewhere', tone: 'warning' } as const] : []),
    ...(state === 'unchanged' ? [{ label: 'Unchanged', tone: 'neutral' } as const] : []),
    ...warnings.flatMap((code) => {
      // Undefined for a code that WARNINGS doesn't word; the empty array then makes flatMap drop
      // it.
      const label = WARNINGS[code];
      return label
        ? [{ label, tone: code === 'used_public_fallback' ? ('neutral' as const) : ('warning' as const) }]
        : [];
    }),
  ];
}

/** A unit with its price of now and the one that it gets. */
export const ReviewRow = memo(function ReviewRow(props: ReviewRowProps) {
  const { item, isDesktop, editor, focusedText } = props;
  const priceText = usePriceText();
  const { row, proposed_cents: proposed, state } = item;
  const isOut = state === 'excluded';
  const name = `${row.name} ${row.unit_label}`;
  // With ?? an emptied cell stays empty while it is typed in. With || the proposed price would
  // jump back as soon as the last letter is deleted.
  const text = focusedText ?? formatCents(proposed);
  const cell = (
    <MoneyCell
      label={`New price for ${name}`}
      value={text}
      placeholder="0.00"
      disabled={isOut}
      look={state === 'invalid' ? 'wrong' : state === 'changed' ? 'changed' : 'plain'}
      onFocus={() => props.onFocusRow(row.key, text)}
      onBlur={() => props.onBlurRow(row.key)}
      onChange={(next) => props.onChangeRowText(row.key, next)}
    />
  );
  // The label serves as key because the texts differ from each other; this holds as long as no
  // warning code comes twice in one row.
  const notes = notesOf(item, props.isConflict).map(({ label, tone }) => (
    <StatusBadge key={label} label={label} tone={tone} />
  ));
  const kept = keptText(stayingUnder(item), priceText);
  const exclude = (
    <Button
      size="sm"
      variant="ghost"
      title={isOut ? 'Include' : 'Leave out'}
      accessibilityLabel={`${isOut ? 'Include' : 'Leave out'} ${name}`}
      onPress={() => props.onToggleExclude(row.key)}
    />
  );
  // Empty parts are dropped before joining, so a unit without a SKU has no dangling dot.
  const facts = [row.unit_label, row.sku].filter(Boolean).join(' · ');
  // In a book, a current_cents of null means that the book has no price of its own for the unit.
  // Both layouts then say “Public” in its place and show the public price separately.
  const isBook = editor === 'book';
  if (!isDesktop) {
    return (
      <View style={unitRow.card}>
        <View style={styles.line}>
          <View style={unitRow.grow}>
            <Label numberOfLines={2}>{row.name}</Label>
            <Hint numberOfLines={1}>{facts}</Hint>
          </View>
          {exclude}
        </View>
        <View style={styles.line}>
          <View style={unitRow.grow}>
            <Hint>{isBook ? 'Book price now' : 'Price now'}</Hint>
            <RowText>{isBook && row.current_cents === null ? 'Public' : priceText(row.current_cents)}</RowText>
            {isBook ? <Hint>{`Public ${priceText(row.public_cents)}`}</Hint> : null}
          </View>
          <View style={unitRow.cell}>{cell}</View>
        </View>
        {notes.length > 0 ? <View style={styles.notes}>{notes}</View> : null}
        {kept ? <Hint>{kept}</Hint> : null}
      </View>
    );
  }
  return (
    <View style={unitRow.row}>
      <View style={unitRow.name}>
        <Label numberOfLines={1}>{row.name}</Label>
        <Hint numberOfLines={1}>{facts}</Hint>
      </View>
      {isBook ? <RowText style={unitRow.figure}>{priceText(row.public_cents)}</RowText> : null}
      <RowText style={unitRow.figure}>
        {isBook && row.current_cents === null ? 'Public' : priceText(row.current_cents)}
      </RowText>
      <View style={unitRow.cell}>{cell}</View>
      <View style={[styles.notes, styles.noted]}>
        {notes}
        {kept ? <Hint>{kept}</Hint> : null}
      </View>
      <View style={styles.action}>{exclude}</View>
    </View>
  );
}, areRowPropsEqual);

/** Over the columns of a wide window. */
export function ReviewHeading({ editor }: { editor: 'catalog' | 'book' }) {
  // Order and widths have to match the wide layout of ReviewRow, including the public price that
  // is there for a book alone. The two empty views at the end hold the place of the notes and the
  // button.
  const figure = (label: string) => <ColumnName label={label} style={unitRow.figure} />;
  return (
    <View style={[unitRow.row, unitRow.heading]}>
      <ColumnName label="Product" style={unitRow.name} />
      {editor === 'book' ? figure('Public') : null}
      {figure(editor === 'book' ? 'Book now' : 'Now')}
      <TypedColumnName label="New price" />
      <View style={styles.noted} />
      <View style={styles.action} />
    </View>
  );
}

const styles = StyleSheet.create({
  notes: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  noted: { flex: 2, minWidth: 0 },
  action: { width: 112, alignItems: 'flex-end' },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12 },
});
