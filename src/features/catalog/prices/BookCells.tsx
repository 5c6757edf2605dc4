/*
 * Lists a price book's units with a field for each price, and saves all changed cells at once from
 * the foot. The session's store holds the rows and the typed texts; each row works out its state
 * from its text and the saved price, and sends edits back through the session. The counts in the
 * foot are taken from the same rows and texts, and they decide whether saving is possible. Wide
 * screens get columns under a heading, others a card for each unit.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button, StatusBadge } from '@/components/kit';
import { LongList, RowText } from '@/components/kit/LongList';
import { Hint, Label } from '@/components/kit/Words';
import {
  type BookCellState,
  parseBookCellState,
  previewPriceBookWarnings,
  summarizeSingleBookDrafts,
  warningDisplaysFor,
} from '@/lib/pricing/session/book-grid';
import { formatCents } from '@/lib/pricing/session/money-cells';
import type { BulkUnitRow } from '@/lib/pricing/session/rows';
import { formatCount } from '@/lib/text/count';
import { ColumnName, Foot, MoneyCell, TypedColumnName, unitRow, useHasColumns, usePriceSign } from './parts';
import type { PriceSession } from './price-session';

/** A book's price for each unit. An emptied cell gives the unit back to its public price. */
export function BookCells({ session }: { session: PriceSession }) {
  // A text is looked up by the row's key, and the saved price is shown where there is none. An
  // emptied cell holds an empty string, which ?? lets through, so it stays empty and doesn't jump
  // back to the saved price.
  const { rows, priceTexts, busy } = useStore(session.state);
  const isDesktop = useHasColumns();
  const { dirty, clearCount, invalidCount, warningRowCount } = summarizeSingleBookDrafts(rows, priceTexts);
  // A count of zero leaves false in the list, which is filtered out before the hints are joined.
  const hints = [
    clearCount > 0 && `${formatCount(clearCount)} back to public`,
    warningRowCount > 0 && `${formatCount(warningRowCount)} above public or below cost`,
  ];
  // Cells to mend come first in the title, before the number changed, because a single invalid one
  // holds up the whole save.
  return (
    <>
      <LongList
        rows={rows}
        keyOf={({ key }) => key}
        heading={isDesktop ? <Heading /> : undefined}
        renderRow={(row) => (
          <SingleBookRowItem
            row={row}
            draft={priceTexts.get(row.key) ?? formatCents(row.current_cents)}
            isDesktop={isDesktop}
            onChangeDraft={session.typePrice}
            onClearCell={(key) => session.typePrice(key, '')}
            onRestoreCell={session.restorePrice}
          />
        )}
      />
      <Foot
        title={
          invalidCount > 0
            ? `${formatCount(invalidCount)} to mend`
            : dirty > 0
              ? `${formatCount(dirty)} changed`
              : 'Type the book’s prices'
        }
        hint={hints.filter(Boolean).join(' · ')}
        back={{ title: 'Back', onPress: session.back }}
        next={{
          title: `Save ${formatCount(dirty)}`,
          disabled: dirty === 0 || invalidCount > 0 || busy !== null,
          // The promise isn't awaited here; the store's busy value is what keeps the button
          // disabled meanwhile.
          onPress: () => void session.save(),
        }}
      />
    </>
  );
}

interface SingleBookRowItemProps {
  row: BulkUnitRow;
  draft: string;
  isDesktop: boolean;
  onChangeDraft(key: string, text: string): void;
  onClearCell(key: string): void;
  onRestoreCell(key: string): void;
}

/**
 * Typed as a Record, so a new cell state doesn't compile until it is given a look.
 */
const LOOKS: Record<BookCellState, 'plain' | 'changed' | 'cleared' | 'wrong'> = {
  unchanged: 'plain',
  set: 'changed',
  clear: 'cleared',
  invalid: 'wrong',
};
const TONES = { amber: 'warning', red: 'danger' } as const;

function SingleBookRowItem({ row, draft, isDesktop, ...on }: SingleBookRowItemProps) {
  // The state comes from comparing the text with the saved price, so it needs no storing and can't
  // fall out of step with what was typed.
  const { state, cents } = parseBookCellState(draft, row.current_cents);
  // Only a newly set price is held against the public price and the cost. In the other states
  // there is no new price to warn about.
  const warnings =
    state === 'set'
      ? previewPriceBookWarnings({ bookCents: cents, publicCents: row.public_cents, costCents: row.cost_cents })
      : [];
  const publicText = formatCents(row.public_cents) || '—';
  const costText = formatCents(row.cost_cents) || '—';
  // "Public" stands where no book price is saved, since the unit then sells at its public price.
  const savedText = formatCents(row.current_cents) || 'Public';
  const name = `${row.name} ${row.unit_label}`;
  // Without a public price the placeholder can't show a figure, so it says what a blank means. On
  // a narrow screen the figure gets the word "Public" before it, as no column heading explains it.
  const isBlank = publicText === '—';
  const input = (
    <MoneyCell
      label={`Book price for ${name}. Public ${publicText}.`}
      value={draft}
      placeholder={isBlank ? 'Blank = public' : isDesktop ? publicText : `Public ${publicText}`}
      look={LOOKS[state]}
      onChange={(text) => on.onChangeDraft(row.key, text)}
    />
  );
  // A cell with text can be cleared, which types an empty string. A cell in the clear state can be
  // undone, which restores the price through the session. A blank cell in any other state has
  // nothing to take back and gets no button.
  const action = draft.trim() ? (
    <Button
      size="sm"
      variant="ghost"
      title="Clear"
      accessibilityLabel={`Clear book price for ${name}`}
      onPress={() => on.onClearCell(row.key)}
    />
  ) : state === 'clear' ? (
    <Button
      size="sm"
      variant="ghost"
      title="Undo"
      accessibilityLabel={`Undo clear for ${name}`}
      onPress={() => on.onRestoreCell(row.key)}
    />
  ) : null;
  // The two state chips never stand beside warnings from the check above, as that runs for the set
  // state alone.
  const chips = [
    ...(state === 'clear' ? [<StatusBadge key="clear" label="Will clear (uses public)" tone="warning" />] : []),
    ...(state === 'invalid' ? [<StatusBadge key="invalid" label="Invalid price" tone="danger" />] : []),
    ...warningDisplaysFor(warnings).map(({ code, label, tone }) => (
      <StatusBadge key={code} label={label} tone={TONES[tone]} />
    )),
  ];
  const sign = usePriceSign();
  const unit = `${row.unit_label}${row.is_default_sell ? ' · default' : ''}`;
  if (!isDesktop) {
    return (
      <View style={unitRow.card}>
        <View style={unitRow.line}>
          <View style={unitRow.grow}>
            <Label numberOfLines={2}>{row.name}</Label>
            <Hint>{[unit, row.sku].filter(Boolean).join(' · ')}</Hint>
          </View>
          {action}
        </View>
        <View style={unitRow.line}>
          <Figure label="Cost" value={costText} />
          <Figure label="Public" value={publicText} />
          <Figure label="Saved book" value={savedText} />
        </View>
        <Hint>{`Book price (${sign})`}</Hint>
        {input}
        {chips.length > 0 ? <View style={styles.chips}>{chips}</View> : null}
      </View>
    );
  }
  // The cells have to keep the order and widths of Heading, because nothing else lines the columns
  // up.
  return (
    <View style={unitRow.row}>
      <View style={unitRow.name}>
        <Label numberOfLines={2}>{row.name}</Label>
        {row.sku ? <Hint numberOfLines={1}>{row.sku}</Hint> : null}
      </View>
      <RowText style={unitRow.unit}>{unit}</RowText>
      <RowText style={styles.figure}>{costText}</RowText>
      <RowText style={styles.figure}>{publicText}</RowText>
      <View style={unitRow.cell}>{input}</View>
      <View style={styles.action}>{action}</View>
      <View style={[styles.chips, unitRow.unit]}>{chips}</View>
    </View>
  );
}

const Figure = ({ label, value }: { label: string; value: string }) => (
  <View style={styles.third}>
    <Hint>{label}</Hint>
    <RowText weight="semiBold">{value}</RowText>
  </View>
);

/**
 * The two empty views hold the places of the row's button and chips, which have no title. Without
 * them the named columns would no longer stand over their figures.
 */
function Heading() {
  return (
    <View style={[unitRow.row, unitRow.heading]}>
      <ColumnName label="Product" style={unitRow.name} />
      <ColumnName label="Unit" style={unitRow.unit} />
      <ColumnName label="Cost" style={styles.figure} />
      <ColumnName label="Public" style={styles.figure} />
      <TypedColumnName label="Book price" />
      <View style={styles.action} />
      <View style={unitRow.unit} />
    </View>
  );
}

/**
 * The figure and action widths are shared by the rows and the heading, so a change here moves
 * both.
 */
const styles = StyleSheet.create({
  third: { flexGrow: 1, flexShrink: 1, flexBasis: 80 },
  figure: { width: 80, flexShrink: 0, textAlign: 'right' },
  action: { width: 72 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
});
