/*
 * Lays out the lines of a document and the foot under them. The typed values stay with the caller:
 * a line comes in as a prop, and a changed copy or its key goes back through the callbacks. One
 * width check, shared with FootRow, decides whether fields stand beside the product or under it,
 * so that lines and foot change their layout together.
 */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { FootRow, useHasFootRow } from '@/components/kit/FootRow';
import { type DraftLine, emptyDraftLine, NO_QTY_REASON } from '@/lib/stock/workspace';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import type { SelectOption } from '../pickers/options';
import { SearchableSelect } from '../pickers/SearchableSelect';
import { useStockloomStyles } from '../styles';

/** Fields stand side by side. */
export const useIsWide = useHasFootRow;

/** A line that a person has just given its product asks for the quantity next. */
export function useIsJustChosen(productId: string): boolean {
  // State keeps the product of the first render. A line mounted with '' that then gets 'p1' gives
  // true, while one mounted with 'p1', as when a kept document is opened again, gives false. Going
  // back to the first product gives false too.
  const [before] = useState(productId);
  return productId !== before;
}

export interface LineWellProps {
  line: DraftLine;
  /** Counted from 1. */
  number: number;
  options: readonly SelectOption[];
  onChange(line: DraftLine): void;
  /**
   * Takes the line's key, not its number, because numbers shift when a line above is removed.
   */
  onRemove(key: string): void;
}

/** A line's card: its product, the way to remove it, and the document's own fields beside or under them. */
export function LineWell({
  line,
  number,
  options,
  onChange,
  onRemove,
  hint,
  children,
  below,
}: LineWellProps & { hint: string; children: ReactNode; below?: ReactNode }) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  const isWide = useIsWide();
  const remove = (
    <Button
      variant="ghost"
      accessibilityLabel={`Remove row ${number}`}
      icon={<Icon name="trash-outline" size={20} color={colors.neutral} />}
      onPress={() => onRemove(line.key)}
      style={styles.remove}
    />
  );
  // Another product starts an empty line, so what was typed for the old one doesn't carry over.
  // The key stays, since useDraftLines finds the line to replace by it. Choosing the same product
  // again changes nothing and keeps what was typed. The list opens by itself on a line that is
  // asked for next and has no product yet.
  const product = (
    <View style={styles.product}>
      <SearchableSelect
        avatar
        wrapValue
        startsOpen={Boolean(line.isNext) && !line.productId}
        infieldLabel="Product"
        placeholder="Select product"
        searchPlaceholder="Name, SKU, or barcode"
        accessibilityLabel={`Product row ${number}`}
        value={line.productId}
        options={options}
        onChange={(productId) =>
          productId !== line.productId && onChange({ ...emptyDraftLine(productId), key: line.key })
        }
      />
      <Text style={shared.meta}>{hint}</Text>
    </View>
  );
  // The blank label above the remove button takes the height of a field's label, so that the
  // button lines up with the controls beside it. It is hidden from screen readers.
  return (
    <View style={shared.card}>
      <View style={styles.across}>
        {product}
        {isWide ? children : null}
        <View style={styles.stack}>
          <Text aria-hidden style={shared.label}>
            {' '}
          </Text>
          {remove}
        </View>
      </View>
      {isWide ? null : children}
      {below}
    </View>
  );
}

export function NoProductYet() {
  const shared = useStockloomStyles();
  return (
    <View style={[shared.control, styles.dashed]}>
      <Text style={shared.meta}>Select a product</Text>
    </View>
  );
}

export function AddLineButton({ onPress }: { onPress(): void }) {
  const colors = useThemeColor();
  const isWide = useIsWide();
  return (
    <Button
      title="Add line item"
      variant="outline"
      icon={<Icon name="add" size={18} color={colors.primary} />}
      onPress={onPress}
      style={isWide && styles.start}
    />
  );
}

/** Where the document is posted and what it comes to, and the button that does it. */
export function DocumentFooter({
  figures,
  isEmpty,
  lines,
  children,
}: {
  /** One without a value is left out. */
  figures: readonly (readonly [label: string, value: string | undefined])[];
  /**
   * Hides the figures and shows a reason instead. With lines of '' and 'p1' that is NO_QTY_REASON;
   * with '' alone it asks for a product.
   */
  isEmpty: boolean;
  lines: readonly { productId: string }[];
  children: ReactNode;
}) {
  const shared = useStockloomStyles();
  const isWide = useIsWide();
  return (
    <FootRow
      words={
        <View style={[styles.figures, !isWide && styles.apart]}>
          {isEmpty ? (
            <Text style={shared.label}>
              {lines.some(({ productId }) => productId) ? NO_QTY_REASON : 'Add at least one product.'}
            </Text>
          ) : null}
          {(isEmpty ? [] : figures.filter(([, value]) => value)).map(([label, value]) => (
            <View key={label} style={[styles.figure, !isWide && shared.chipLine]}>
              <Text style={shared.meta}>{label}</Text>
              <Text style={[shared.qty, isWide && shared.heading]}>{value}</Text>
            </View>
          ))}
        </View>
      }
    >
      {children}
    </FootRow>
  );
}

/**
 * `minWidth: 0` lets a long product name shrink or wrap instead of pushing the remove button out
 * of the row.
 */
const styles = StyleSheet.create({
  across: { flexDirection: 'row', alignItems: 'flex-start', gap: 12 },
  product: { flex: 4, minWidth: 0, gap: 4 },
  stack: { gap: 4 },
  remove: { width: TOUCH_TARGET, paddingHorizontal: 0 },
  dashed: { borderStyle: 'dashed' },
  start: { alignSelf: 'flex-start' },
  figures: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 24 },
  figure: { maxWidth: '100%' },
  apart: { justifyContent: 'space-between' },
});
