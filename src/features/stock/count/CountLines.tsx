import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { Button, KIT_CONTROL_HEIGHT, KIT_RADIUS, resolveBadgeColors } from '@/components/kit';
import { roundBaseQuantity } from '@/lib/quantities/base';
import { applyCountProduct, type CountLine, isUnused } from '@/lib/stock/count/lines';
import type { CostText } from '@/lib/stock/count/variance-page';
import { type QtyByUom, type StockloomProduct, stockHeadline, uomQtyToBase, withTyped } from '@/lib/stock/workspace';
import { useThemeColor } from '@/theme/theme-store';
import { PrimaryPackQty, SearchableSelect, type SelectOption, UomPackModal, useStockloomStyles } from '../workspace';
import { useIsJustChosen } from '../workspace/document/parts';
import { PackFields } from '../workspace/entry/PackFields';
import {
  countLineSkuHint,
  countVarianceBadgeLabel,
  countVarianceFeedback,
  COUNT_LINE_CARD_LABELS as LABELS,
  type LineVariance,
} from './count-look';

export interface CountLineProps {
  line: CountLine;
  product: StockloomProduct | undefined;
  /** From 1. */
  row: number;
  catalog: readonly SelectOption[];
  systemQty: number;
  costText: CostText;
  momentText: (at: string) => string;
  onChange: (line: CountLine) => void;
  onRemove: (key: string) => void;
  onPickProduct: (line: CountLine, productId: string) => void;
}

const typedInto =
  ({ line, onChange }: CountLineProps) =>
  (qtyByUom: QtyByUom, typedUomId: string) =>
    onChange(withTyped(line, qtyByUom, typedUomId));

function varianceOf({ line, product, systemQty, costText }: CountLineProps): LineVariance {
  const none = { varianceQty: 0, absHeadline: '', valueLabel: '' };
  if (!product || isUnused(line)) return { ready: false, ...none };
  const counted = uomQtyToBase(product, line.qtyByUom);
  if (!counted.ok) return { ready: true, ...none, problem: counted.message };
  const varianceQty = roundBaseQuantity(counted.base - systemQty);
  return {
    ready: true,
    varianceQty,
    absHeadline: stockHeadline(product, Math.abs(varianceQty)),
    valueLabel: costText?.(varianceQty * product.unitCostGhs) ?? '',
  };
}

/** A line that a person or another page has just given its product asks for the quantity next. */
function useAsksForQuantity({ line }: CountLineProps): boolean {
  const isJustChosen = useIsJustChosen(line.productId);
  return isJustChosen || (Boolean(line.isNext) && isUnused(line));
}

/** A line on a phone. */
export function CountLineWell(props: CountLineProps) {
  const { line, product, onChange } = props;
  const asksForQuantity = useAsksForQuantity(props);
  const setQuantities = typedInto(props);
  const shared = useStockloomStyles();
  const [arePacksOpen, setPacksOpen] = useState(false);
  const openPacks = () => setPacksOpen(true);
  return (
    <View style={shared.card}>
      <View style={styles.top}>
        <ProductPicker {...props} label={LABELS.product} />
        <RemoveButton {...props} />
      </View>
      <View style={[shared.productRow, shared.row, styles.flush]}>
        <Text style={shared.meta}>{LABELS.system}:</Text>
        <SystemQty {...props} style={shared.fill} />
      </View>
      <View style={styles.entry}>
        <View style={shared.row}>
          <Text style={[shared.label, shared.fill]}>{LABELS.quantity}</Text>
          {product ? <Button title="+ More packs" variant="ghost" size="sm" onPress={openPacks} /> : null}
        </View>
        {product ? (
          <PrimaryPackQty
            key={product.id}
            autoFocus={asksForQuantity}
            product={product}
            qtyByUom={line.qtyByUom}
            onChange={setQuantities}
            onMore={openPacks}
            accessibilityPrefix="Counted"
          />
        ) : (
          <NoProduct />
        )}
      </View>
      <CountVarianceBanner {...varianceOf(props)} />
      <UomPackModal
        visible={arePacksOpen}
        product={product}
        qtyByUom={line.qtyByUom}
        onChange={setQuantities}
        onClear={() => onChange(applyCountProduct(line, product))}
        onClose={() => setPacksOpen(false)}
      />
    </View>
  );
}

export function CountTableHead() {
  const shared = useStockloomStyles();
  return (
    <View style={styles.head}>
      <Text style={[shared.headerCell, styles.product]}>{LABELS.product}</Text>
      <Text style={[shared.headerCell, styles.system, styles.right]}>{LABELS.system}</Text>
      <Text style={[shared.headerCell, styles.counted]}>{LABELS.quantity}</Text>
      <Text style={[shared.headerCell, styles.variance]}>{LABELS.variance}</Text>
      <View style={styles.remove} />
    </View>
  );
}

/** A line on a wide window, which has room for a field for every pack. */
export function CountLineRow(props: CountLineProps) {
  const { line, product } = props;
  const asksForQuantity = useAsksForQuantity(props);
  const shared = useStockloomStyles();
  const variance = varianceOf(props);
  const badge = resolveBadgeColors(countVarianceFeedback(variance).tone, useThemeColor());
  return (
    <View style={[shared.card, styles.row]}>
      <View style={styles.product}>
        <ProductPicker {...props} />
      </View>
      <View style={[styles.system, styles.level]}>
        <SystemQty {...props} />
      </View>
      <View style={styles.counted}>
        {product ? (
          <PackFields
            key={product.id}
            autoFocus={asksForQuantity}
            product={product}
            qtyByUom={line.qtyByUom}
            onChange={typedInto(props)}
            accessibilityPrefix="Counted"
          />
        ) : (
          <NoProduct />
        )}
      </View>
      <View style={[styles.variance, styles.level]}>
        <Text style={[shared.label, styles.badge, { color: badge.foreground, backgroundColor: badge.background }]}>
          {countVarianceBadgeLabel(variance)}
        </Text>
      </View>
      <RemoveButton {...props} />
    </View>
  );
}

function ProductPicker({
  line,
  product,
  row,
  catalog,
  momentText,
  onPickProduct,
  label,
}: CountLineProps & { label?: string }) {
  const shared = useStockloomStyles();
  const counted = line.books ? momentText(line.books.at) : '';
  const hints = [
    product && !product.sku ? '' : countLineSkuHint(product?.sku),
    // Only of another day than today.
    counted.includes(',') ? `Counted ${counted}` : '',
  ].filter(Boolean);
  return (
    <View style={[styles.entry, styles.picker]}>
      <SearchableSelect
        avatar
        wrapValue
        startsOpen={Boolean(line.isNext) && !line.productId}
        infieldLabel={label}
        value={line.productId}
        options={catalog}
        onChange={(productId) => onPickProduct(line, productId)}
        placeholder="Tap to select product…"
        searchPlaceholder="Name, SKU, or barcode"
        accessibilityLabel={`Product row ${row}`}
      />
      {hints.length > 0 ? <Text style={shared.meta}>{hints.join(' · ')}</Text> : null}
    </View>
  );
}

function SystemQty({ product, systemQty, row, style }: CountLineProps & { style?: object }) {
  const shared = useStockloomStyles();
  return (
    <View role="group" accessibilityLabel={`System qty row ${row}`} style={style}>
      <Text numberOfLines={2} style={[shared.qty, styles.right, !product && shared.statusEmpty]}>
        {product ? stockHeadline(product, systemQty) : '—'}
      </Text>
    </View>
  );
}

function RemoveButton({ line, row, onRemove }: CountLineProps) {
  const colors = useThemeColor();
  return (
    <Button
      variant="ghost"
      accessibilityLabel={`Remove row ${row}`}
      icon={<Icon name="trash-outline" size={20} color={colors.neutral} />}
      onPress={() => onRemove(line.key)}
      style={styles.remove}
    />
  );
}

function NoProduct() {
  const shared = useStockloomStyles();
  return (
    <View style={[shared.control, styles.noProduct]}>
      <Text style={shared.meta}>Select a product</Text>
    </View>
  );
}

function CountVarianceBanner(variance: LineVariance) {
  const shared = useStockloomStyles();
  const { qtyLabel, valueLabel, tone } = countVarianceFeedback(variance);
  const { background, foreground: text } = resolveBadgeColors(tone, useThemeColor());
  if (!variance.ready) return null;
  return (
    <View
      role="group"
      accessibilityLabel={`${qtyLabel} ${valueLabel}`}
      style={[styles.banner, { backgroundColor: background, borderColor: text }]}
    >
      <Text style={[shared.label, styles.heavy, { color: text }]}>{qtyLabel}</Text>
      <Text style={[shared.label, styles.heavy, { color: text }]}>{valueLabel}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  top: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  flush: { paddingBottom: 0 },
  entry: { gap: 4 },
  picker: { flexGrow: 1, flexShrink: 1 },
  head: { flexDirection: 'row', alignItems: 'flex-end', gap: 16, paddingHorizontal: 13 },
  row: { flexDirection: 'row', alignItems: 'flex-start', gap: 16, padding: 12 },
  level: { minHeight: 44, justifyContent: 'center' },
  product: { flex: 4, minWidth: 0 },
  system: { flex: 2, minWidth: 0 },
  counted: { flex: 4, minWidth: 0 },
  variance: { flex: 3, minWidth: 0 },
  right: { textAlign: 'right' },
  remove: { width: 44, minHeight: 44, paddingHorizontal: 0 },
  noProduct: { minHeight: KIT_CONTROL_HEIGHT.lg, borderStyle: 'dashed', justifyContent: 'center' },
  badge: { alignSelf: 'flex-start', paddingHorizontal: 8, paddingVertical: 4, borderRadius: KIT_RADIUS.control },
  banner: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'space-between',
    columnGap: 12,
    padding: 12,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  heavy: { fontWeight: '800', flexShrink: 1 },
});
