/*
 * Shows one history row in full: a heading with its main figure, then the labelled facts, then the
 * lines of the document. The facts and the Products heading are handed to the list as its header,
 * so facts and lines share one list. The colour rule for quantities also serves the movements
 * list, which keeps both views alike.
 */
import { Fragment } from 'react';
import { StyleSheet, View } from 'react-native';
import { LongList, RowText, Rule, type TextTone } from '@/components/kit/LongList';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import type { StockHistoryRow } from '@/lib/stock/history/rows';
import { ListRow } from '../ListRow';

/** A sale's quantity carries no sign, nor does a cancelled transfer's: in green it would read as goods coming in. */
export function movementTone({ type, status }: StockHistoryRow, quantity: number): TextTone {
  // This test must come first, as it overrides the sign. A movement of -3 is danger and one of 3
  // success, but a sale of either is neutralStrong.
  if (type === 'sale' || status === 'cancelled') return 'neutralStrong';
  return quantity < 0 ? 'danger' : quantity > 0 ? 'success' : 'neutral';
}

export function HistoryDetailPane({ row, timezone }: { row: StockHistoryRow; timezone: string }) {
  // Facts with an empty value are removed after the list is put together, so they leave no blank
  // line or rule. The label is also the React key below, so entries in detailWho need labels that
  // differ from one another and from the fixed ones.
  const fields = [
    { label: 'When', value: formatStoreDateTime(row.occurredAt, timezone) },
    { label: 'Reason', value: row.reasonLabel },
    ...row.detailWho,
    { label: 'Status', value: row.statusLabel },
    { label: 'Quantity', value: row.qtyLabel },
    { label: 'On hand after', value: row.balanceLabel },
  ].filter(({ value }) => value !== '');
  const header = (
    <View>
      {fields.map(({ label, value }) => (
        <Fragment key={label}>
          <View style={[styles.line, styles.field]}>
            <RowText tone="neutral" style={styles.label}>
              {label}
            </RowText>
            <RowText weight="medium" numberOfLines={3}>
              {value}
            </RowText>
          </View>
          <Rule />
        </Fragment>
      ))}
      <View style={styles.heading}>
        <SectionHeading inCard level={3}>
          Products
        </SectionHeading>
      </View>
    </View>
  );
  // The figure at the top shows the status when there is one, else the quantity, while its colour
  // follows the quantity either way. Lines are keyed by position, so two lines for the same
  // product don't clash.
  return (
    <View style={styles.pane}>
      <View style={styles.line}>
        <View style={styles.titles}>
          <RowText uppercase tone="neutral" weight="semiBold">
            {row.productLabel}
          </RowText>
          <RowText role="heading" aria-level={2} variant="xl" weight="bold" numberOfLines={2}>
            {row.title}
          </RowText>
          <RowText tone="neutral" numberOfLines={2}>
            {row.placeLabel}
          </RowText>
        </View>
        <RowText variant="lg" weight="bold" tone={movementTone(row, row.quantity)}>
          {row.statusLabel || row.qtyLabel}
        </RowText>
      </View>
      <LongList
        header={header}
        rows={[...row.lines.entries()]}
        keyOf={([at]) => String(at)}
        renderRow={([, line]) => (
          <ListRow
            title={line.name}
            details={[line.placeLabel]}
            figure={line.qtyLabel}
            figureTone={movementTone(row, line.quantity)}
            note={line.onHandLabel}
          />
        )}
      />
    </View>
  );
}

/**
 * The minWidth of 0 lets a long title shrink and wrap instead of pushing the figure out of the
 * row.
 */
const styles = StyleSheet.create({
  pane: { flex: 1, gap: 12, width: '100%', maxWidth: 760, alignSelf: 'center', padding: 16, paddingBottom: 0 },
  line: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12 },
  titles: { flex: 1, minWidth: 0, gap: 2 },
  field: { minHeight: 44, paddingHorizontal: 12, paddingVertical: 8 },
  label: { flexShrink: 0 },
  heading: { paddingHorizontal: 12, paddingTop: 24 },
});
