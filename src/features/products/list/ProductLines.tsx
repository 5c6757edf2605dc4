/*
 * Draws one product of the store's list, either as a card for narrow windows or as a table line
 * with a matching head. Both forms take the same row and share the thumbnail, expiry and
 * visibility pieces, while texts and tones come from the row helpers. Prices are formatted in the
 * outlet's currency. Nothing here handles presses; that is left to whatever holds the line.
 */
import { StyleSheet, View } from 'react-native';
import { ProductListThumb } from '@/components/catalog/ProductListThumb';
import { resolveBadgeColors, StatusBadge } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { formatProductExpiry } from '@/lib/catalog/expiry';
import type { StoreProductRow } from '@/lib/catalog/store-product-row';
import { formatStockStatusLabel } from '@/lib/stock/grid/row';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout, Strong } from '../parts';
import {
  formatRowPrice,
  formatRowPriceParts,
  productRowSubtitle,
  productStockBadgeTone,
  productStockTrailingTone,
  productVisibilityBadge,
} from './row-texts';

interface LineProps {
  row: StoreProductRow;
}

/**
 * Dates that are fine and dates that are absent look the same; only expired and soon stand out.
 */
const EXPIRY_TONES = { expired: 'danger', soon: 'warning', ok: 'neutral', none: 'neutral' } as const;

function Thumb({ row }: LineProps) {
  return (
    <ProductListThumb
      name={row.name}
      seed={row.id}
      size={40}
      imageUrl={row.imageUrl}
      thumbnailUrl={row.imageThumbnailUrl}
      localPath={row.imagePath}
    />
  );
}

function Expiry({ row }: LineProps) {
  // Just the text colour of the badge palette is used, as the expiry is plain text without a badge
  // behind it.
  const { foreground } = resolveBadgeColors(EXPIRY_TONES[row.expiryTone], useThemeColor());
  return <Hint style={{ color: foreground }}>{formatProductExpiry(row.expiresOn, row.expiryKind)}</Hint>;
}

function Visibility({ row }: LineProps) {
  // Without a label there is no badge at all, so an ordinary product takes no extra line for it.
  const label = productVisibilityBadge(row.isActive);
  return label ? <StatusBadge label={label} /> : null;
}

/**
 * The base quantity steps in only when the label is null or undefined. A label "2 boxes" gives "2
 * boxes on floor"; with none and a quantity of 24 it is "24 on floor".
 */
const stockText = (row: StoreProductRow) => `${row.floorLabel ?? row.displayedQtyBase} on floor`;

export function ProductCardLine({ row }: LineProps) {
  const colors = useThemeColor();
  // The price comes in parts so that the amount can be bold beside a lighter unit. A muted price
  // stays in the hint's own style.
  const price = formatRowPriceParts(row, useOutletMoney().currencyCode);
  const stock = resolveBadgeColors(productStockTrailingTone(row.stockStatus), colors);
  // The expiry is left out when there is no date, as a card has no column to keep filled.
  return (
    <View style={[styles.line, styles.card]}>
      <Thumb row={row} />
      <View style={layout.fill}>
        <Strong numberOfLines={2}>{row.name}</Strong>
        <Hint numberOfLines={1}>{productRowSubtitle(row)}</Hint>
        <View style={styles.figures}>
          <Hint style={layout.figure}>
            {price.muted ? price.amount : <Strong variant="sm">{price.amount}</Strong>} {price.unit}
          </Hint>
          <Hint style={{ color: stock.foreground }}>{formatStockStatusLabel(row.stockStatus)}</Hint>
        </View>
        {row.expiresOn ? <Expiry row={row} /> : null}
        <Visibility row={row} />
      </View>
    </View>
  );
}

export function ProductTableHead() {
  const colors = useThemeColor();
  // Order and styles have to match the cells of ProductTableLine, or the headings no longer stand
  // over their columns.
  const columns = [
    ['Product', styles.name],
    ['SKU', styles.sku],
    ['Status', styles.status],
    ['Expiry', styles.expiry],
    ['Price', styles.price],
  ] as const;
  return (
    <View
      style={[styles.line, styles.head, { backgroundColor: colors.surfaceMuted, borderColor: colors.surfaceBorder }]}
    >
      {columns.map(([label, style]) => (
        <Hint key={label} weight="semiBold" style={style}>
          {label}
        </Hint>
      ))}
    </View>
  );
}

export function ProductTableLine({ row }: LineProps) {
  const colors = useThemeColor();
  const price = formatRowPrice(row, useOutletMoney().currencyCode);
  // The expiry cell is drawn even without a date, since dropping it would move the price into its
  // column.
  return (
    <View style={styles.line}>
      <View style={[styles.name, layout.row]}>
        <Thumb row={row} />
        <View style={layout.fill}>
          <Strong numberOfLines={2}>{row.name}</Strong>
          <Visibility row={row} />
        </View>
      </View>
      <View style={styles.sku}>
        <Hint numberOfLines={1}>{row.sku}</Hint>
        <Hint numberOfLines={1}>{row.barcode}</Hint>
      </View>
      <View style={styles.status}>
        <StatusBadge label={formatStockStatusLabel(row.stockStatus)} tone={productStockBadgeTone(row.stockStatus)} />
        <Hint style={layout.figure}>{stockText(row)}</Hint>
      </View>
      <View style={styles.expiry}>
        <Expiry row={row} />
      </View>
      <Strong
        weight={price.muted ? 'regular' : 'semiBold'}
        style={[styles.price, layout.figure, price.muted && { color: colors.neutral }]}
      >
        {price.text}
      </Strong>
    </View>
  );
}

/**
 * The columns share the window in the proportions of their widths: at 768 they wouldn't fit side by side. With a basis
 * below the minimum, Android would give a column its share and the minimum on top.
 */
const column = (width: number, minWidth = 0) => ({ flexGrow: width, flexShrink: 1, flexBasis: width, minWidth });

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingVertical: 8, paddingLeft: 12 },
  card: { paddingVertical: 12, paddingRight: 4 },
  figures: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', columnGap: 8 },
  // As much as the rows leave for their two controls.
  head: { paddingRight: 104, borderBottomWidth: 1 },
  name: column(268),
  sku: column(128),
  status: column(110, 110),
  expiry: column(168),
  price: { ...column(176), textAlign: 'right' },
});
