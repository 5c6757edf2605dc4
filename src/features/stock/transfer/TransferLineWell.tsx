/*
 * Draws one line of a stock transfer: the product, a quantity in one pack at a time, and what both
 * places hold before and after. The line belongs to the caller; typing or choosing another pack
 * builds a changed copy and hands it back through onChange. The preview figures are worked out by
 * the caller too and only put into words here. Which pack is shown comes from the line, while the
 * open pack sheet is the only state kept here.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { KIT_RADIUS, Sheet } from '@/components/kit';
import { unitSizeText } from '@/lib/quantities/packaging';
import type { TransferPreview } from '@/lib/stock/transfer';
import {
  baseUom,
  type DraftLine,
  flattenProductQtyByUom,
  inOtherPack,
  primaryReceiveUom,
  type QtyByUom,
  qtyBreakdownText,
  type StockloomProduct,
  signedStockHeadline,
  stockHeadline,
  uomById,
  withTyped,
} from '@/lib/stock/workspace';
import { rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Field, QtyInput, useStockloomStyles } from '../workspace';
import { LineWell, type LineWellProps, NoProductYet, useIsJustChosen, useIsWide } from '../workspace/document/parts';
import { unitField } from '../workspace/entry/pack-fields';
import { PickerButton } from '../workspace/pickers/PickerButton';

/** What another pack takes along. */
type ToPack = (line: DraftLine, uomId: string) => DraftLine;

/**
 * Without fromName there is no glance at all; without toName it shows only the place the goods
 * leave.
 */
interface GlanceProps {
  preview: TransferPreview;
  fromName?: string;
  toName?: string;
}

/**
 * Until a product is chosen, the quantity gives way to a placeholder and the hint and glance stay
 * empty. toPack lets a caller decide what happens to the typed quantity on a change of pack;
 * inOtherPack serves when none is given.
 */
export function TransferLineWell({
  product,
  preview,
  fromName,
  toName,
  toPack = inOtherPack,
  ...well
}: LineWellProps & GlanceProps & { product?: StockloomProduct; toPack?: ToPack }) {
  const isWide = useIsWide();
  const { line, number, onChange } = well;
  const isJustChosen = useIsJustChosen(line.productId);
  const glance = product && fromName && (
    <TransferGlanceLine product={product} preview={preview} fromName={fromName} toName={toName} />
  );
  // The key mounts the quantity afresh when the product or isNext changes. That is needed because
  // autoFocus works only on mounting, and it also closes a pack sheet left open for the former
  // product.
  return (
    <LineWell {...well} hint={product?.sku ? `SKU: ${product.sku}` : ''} below={glance}>
      <Field label="Quantity" style={isWide && styles.quantity}>
        {product ? (
          <PackQuantity
            key={`${product.id}:${line.isNext}`}
            autoFocus={isJustChosen || Boolean(line.isNext)}
            product={product}
            line={line}
            number={number}
            toPack={toPack}
            onChange={onChange}
          />
        ) : (
          <NoProductYet />
        )}
      </Field>
    </LineWell>
  );
}

/** One pack at a time. Where a line may have several, what was typed for the others is said under the field. */
function PackQuantity({
  product,
  line,
  number,
  toPack,
  onChange,
  autoFocus,
}: {
  product: StockloomProduct;
  line: DraftLine;
  number: number;
  toPack: ToPack;
  onChange(line: DraftLine): void;
  autoFocus?: boolean;
}) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  const [isChoosing, setIsChoosing] = useState(false);
  const { uomId = '', qtyByUom } = line;
  // A line with no pack yet, or with one this product does not have, falls back to the primary
  // receive unit, so there is a pack to show and type in.
  const pack = uomById(product, uomId) ?? primaryReceiveUom(product);
  const entry = {
    ...{ product, qtyByUom, accessibilityPrefix: 'Transfer' },
    // The unit typed in goes along with the quantities, so the line also records the pack when it
    // was only a fallback until then.
    onChange: (typed: QtyByUom, typedUomId: string) => onChange(withTyped(line, typed, typedUomId)),
  };
  // With cartons shown, 2 cartons alone need no further text. If 3 pieces were typed as well, this
  // turns true and the breakdown appears, as those pieces would otherwise move unseen.
  const hasOthers = flattenProductQtyByUom(product, qtyByUom).some((typed) => typed.uomId !== pack.id);
  // The input is keyed by the pack, so another pack starts with a fresh field and no half-typed
  // text from the one before.
  return (
    <>
      <View style={styles.entry}>
        <PickerButton
          text={pack.label}
          isOpen={isChoosing}
          accessibilityLabel={`Pack row ${number}: ${pack.label}`}
          onPress={() => setIsChoosing(true)}
          style={styles.pack}
        />
        <QtyInput
          key={pack.id}
          {...unitField(entry, pack)}
          fill
          blankWhenZero
          placeholder="Qty"
          autoFocus={autoFocus}
        />
      </View>
      {hasOthers ? <Text style={shared.label}>{qtyBreakdownText(product, qtyByUom)}</Text> : null}
      <Sheet visible={isChoosing} scroll title="Pack size" onClose={() => setIsChoosing(false)}>
        {product.uoms.map(({ id, label, factor }) => (
          <Pressable
            key={id}
            role="button"
            accessibilityLabel={`${label} ${unitSizeText(factor, baseUom(product).label)}`}
            accessibilityState={{ selected: id === pack.id }}
            onPress={() => {
              // The line is passed with the pack actually shown, since its own uomId may be blank
              // or unknown. toPack can then tell which pack the quantity is leaving.
              onChange(toPack({ ...line, uomId: pack.id }, id));
              setIsChoosing(false);
            }}
            style={({ pressed, hovered }) => [
              shared.menuItem,
              styles.rounded,
              (pressed || hovered) && rowHighlight(colors),
              id === pack.id && { backgroundColor: colors.surfaceAccent },
            ]}
          >
            <Text style={[shared.name, shared.fill]}>{label}</Text>
            <Text style={shared.meta}>{unitSizeText(factor, baseUom(product).label)}</Text>
          </Pressable>
        ))}
      </Sheet>
    </>
  );
}

/** What both places hold now, and after the transfer. */
function TransferGlanceLine({ product, preview, fromName, toName }: GlanceProps & { product: StockloomProduct }) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  const isWide = useIsWide();
  const { fromCurrent, fromAfter, toCurrent, toAfter, moving, short } = preview;
  // The spoken text gives both figures even when nothing moves, and uses the signed headline,
  // unlike the visible one.
  const spoken = (now: number, after: number) =>
    `${signedStockHeadline(product, now)} → ${signedStockHeadline(product, after)}`;
  // The arrow appears only once something moves. With 12 held and nothing typed it shows the 12
  // alone; with 5 moving out, 12 and then 7.
  const shown = (now: number, after: number) =>
    stockHeadline(product, now) + (moving > 0 ? ` → ${stockHeadline(product, after)}` : '');
  // A place that holds too little is marked only when a quantity is moving, so a line not yet
  // filled in does not open with a warning.
  const isShort = short && moving > 0;
  // Grouped under one label, so that a screen reader hears the change at both places as one
  // sentence. The part about the destination drops out of the label and the view together while
  // none is named.
  return (
    <View
      role="group"
      accessibilityLabel={`Now to after ${spoken(fromCurrent, fromAfter)}${toName ? `, then ${spoken(toCurrent, toAfter)}` : ''}.`}
      style={[styles.glance, isWide && shared.row, { backgroundColor: colors.surfaceMuted }]}
    >
      <View style={isWide && shared.fill}>
        <Text style={shared.meta}>{isShort ? `${fromName} · not enough` : fromName}</Text>
        <Text style={[shared.label, isShort && shared.statusLow]}>{shown(fromCurrent, fromAfter)}</Text>
      </View>
      {toName && isWide ? <Icon name="arrow-forward" size={16} color={colors.neutral} /> : null}
      {toName ? (
        <View style={isWide && shared.fill}>
          <Text style={shared.meta}>{toName}</Text>
          <Text style={[shared.label, { color: colors.primary }]}>{shown(toCurrent, toAfter)}</Text>
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  quantity: { flex: 4 },
  entry: { flexDirection: 'row', alignItems: 'flex-start', gap: 8 },
  pack: { width: '40%' },
  rounded: { borderRadius: KIT_RADIUS.control },
  glance: { gap: 8, padding: 12, borderRadius: KIT_RADIUS.control },
});
