/*
 * Draws one product of the register with its picture, name, price and stock, and turns presses on
 * it into selling actions. The tile reads its lines from the cart store: with none it shows a
 * plus, otherwise a stepper with their sum. Stock state and price are worked out again when the
 * tile draws, from the product, those lines and the grid's clock. In a row the stepper takes room,
 * so the stock line goes and the price is fitted; a card keeps both. The actions are reached
 * through a ref, read when a press happens.
 */
import { memo, type RefObject, useRef } from 'react';
import { type GestureResponderEvent, StyleSheet, View } from 'react-native';
import { useShallow } from 'zustand/react/shallow';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { DOUBLE_TAP_MS } from '@/components/base/press-rule';
import { Text } from '@/components/base/Text';
import { momentOf, PressedAsOne, useFrame } from '@/components/base/use-meant-press';
import { Stepper } from '@/components/cart/Stepper';
import { ProductImage } from '@/components/catalog/ProductImage';
import { Initials } from '@/components/kit/Initials';
import { FittedFigure } from '@/components/money/FittedFigure';
import { resolveRegisterSellOption } from '@/lib/cart/sell-options';
import { isTakingOrder } from '@/lib/cart/stock-caps';
import { compactUnitLabel, formatQuantity, isMeasureUnit } from '@/lib/cart/unit-quantity';
import { numberInName } from '@/lib/catalog/product-codes';
import { fieldRegisterStockLabel } from '@/lib/field/field-selling';
import { formatCurrency } from '@/lib/money';
import { addBaseQuantities } from '@/lib/quantities';
import { useCartStore } from '@/stores/cart';
import { getThemeAvatarPalette } from '@/theme/avatar-palettes';
import { OPACITY, rowHighlight } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import type { Palette } from '@/theme/palettes';
import type { RegisterProduct } from '../catalog/register-product';
import type { SellActions } from '../selling/sell-actions';
import { useUnitPrice } from '../selling/use-unit-price';
import { formatProductTillStockLabel, getAvailableBaseQuantity, productStockStressState } from './stock-rules';
import type { TileStyles } from './tile-styles';
import { ProductCardName, ProductCardStockLine } from './tile-texts';

/** Each keeps its identity until it really changes. */
interface ProductTileProps {
  product: RegisterProduct;
  currencyCode: string;
  /** Of the grid's clock. */
  now: number;
  /**
   * True takes away the marks for low stock and for units that no longer fit, but not the one for
   * a stock of zero.
   */
  ignoreStockCap: boolean;
  /**
   * Chooses the words before the stock figure; the grid passes whether this is a van.
   */
  bagScopedRegister: boolean;
  colors: Palette;
  styles: TileStyles;
  actionsRef: RefObject<SellActions>;
}

/** Follows its own lines of the cart and no others, so that a tap draws one tile. */
export const ProductTile = memo(function ProductTile(props: ProductTileProps) {
  const { product, currencyCode, now, ignoreStockCap, bagScopedRegister, colors, styles, actionsRef } = props;
  // The filter makes a new array at each run. The shallow comparison keeps the old one while it
  // holds the same lines, so a change to another product doesn't draw this tile.
  const lines = useCartStore(useShallow((cart) => cart.items.filter((line) => line.product_id === product.id)));
  // Counts units as they were sold: 2 pieces and 1 pack show as 3. The free stock below goes by
  // the base quantities of the lines instead.
  const quantity = addBaseQuantities(lines.map((line) => line.quantity));
  const stock = product.stock_quantity;
  const stress = productStockStressState(
    stock,
    product,
    getAvailableBaseQuantity(stock, lines, product.id),
    ignoreStockCap,
  );
  const takesOrder = useCartStore(isTakingOrder);
  // A rep who takes an order may book what the van lacks, so the tile isn't faded, keeps its
  // normal stock colour and says "Not on the van".
  const isOut = stress.isOutOfStock && !takesOrder;
  const stockLabel = isOut ? 'Out of stock' : stress.isOutOfStock ? 'Not on the van' : stockInWords(product);
  // True just for a row with something in the cart. Cards have the stepper in the corner of the
  // picture, so their texts lose no room.
  const isBesideStepper = styles.isRow && lines.length > 0;
  const { name, number } = nameOnTile(product, styles.isRow);
  const shown = useFrame(product.id);
  // Time of the last add from this tile. A press on the figure within DOUBLE_TAP_MS of it counts
  // as one more tap and renews it; later it opens the editor. Minus infinity makes a figure that
  // was there from the start open the editor on its first press. A ref, as noting the time needn't
  // draw anything.
  const addedAt = useRef(Number.NEGATIVE_INFINITY);
  const tap = (event: GestureResponderEvent) => {
    addedAt.current = momentOf(event).at;
    actionsRef.current.tap(product);
  };
  const increase = (event: GestureResponderEvent) => {
    addedAt.current = momentOf(event).at;
    actionsRef.current.stepProduct(product, 1);
  };
  // Also the long press on the tile, so a quantity can be set before anything is in the cart.
  const edit = () => actionsRef.current.editQuantity(product);
  // The figure comes under a thumb that taps on.
  const pressFigure = (event: GestureResponderEvent) =>
    momentOf(event).at - addedAt.current < DOUBLE_TAP_MS ? tap(event) : edit();

  // The button fills the tile and lies lowest. The picture lets presses through, and the boxes of
  // words and controls don't catch any themselves, so a press beside the stepper still reaches the
  // button. The name has a press handler of its own and is given the same tap.
  return (
    <PressedAsOne value={shown}>
      <View style={styles.slot}>
        <View style={[styles.tile, lines.length > 0 && styles.inCart]}>
          {/* Under the rest and not around it: a button can't hold the stepper's buttons. */}
          <Pressable
            role="button"
            accessibilityLabel={`Add ${product.name}`}
            onPress={tap}
            onLongPress={edit}
            style={({ pressed, hovered }) => [styles.target, (pressed || hovered) && rowHighlight(colors)]}
          />
          <TilePicture product={product} isDark={colors.mode === 'dark'} isFaded={isOut} styles={styles} />
          <View style={styles.words}>
            <ProductCardName name={name} styles={styles} onPress={tap} />
            <View style={styles.figures}>
              <TilePrice {...{ product, currencyCode, now, styles, isBesideStepper }} />
              {(stockLabel === null && !number) || isBesideStepper ? null : (
                <ProductCardStockLine
                  number={number}
                  prefix={stress.isOutOfStock ? null : fieldRegisterStockLabel({ bagScoped: bagScopedRegister })}
                  label={stockLabel}
                  showLowStockStyle={takesOrder ? isOut : stress.showLowStockStyle}
                  textStyle={styles.stock}
                  lowStockStyle={styles.lowStock}
                  onOpenDetail={(detail) => actionsRef.current.showStockBreakdown(product.name, detail)}
                />
              )}
            </View>
          </View>
          <View style={styles.controls}>
            {lines.length > 0 ? (
              <Stepper
                name={product.name}
                quantity={quantity}
                quantityLabel={`${formatQuantity(quantity)} ${product.name} in cart`}
                onDecrease={() => actionsRef.current.stepProduct(product, -1)}
                onIncrease={increase}
                onEdit={pressFigure}
              />
            ) : (
              <View style={[own.plus, { backgroundColor: colors.primarySoft }]}>
                <Icon name="add" size={20} color={colors.primary} />
              </View>
            )}
          </View>
        </View>
      </View>
    </PressedAsOne>
  );
});

/** As many signs fit on the narrowest tile. */
const WHOLE_NAME = 30;

/** What tells an article from others of its name stands behind it, or where a long name doesn't cut it off: before it, or by the stock. */
function nameOnTile(product: RegisterProduct, isRow: boolean): { name: string; number: string | null } {
  const { name } = product;
  const number = numberInName(product);
  // "WHEEL BEARING 48530-09821" has 25 signs and stays as it is. A name without such a number
  // stays whole at any length.
  if (name.length <= WHOLE_NAME || !number) return { name, number: null };
  // Takes off the number and the one sign before it, which relies on the number standing last. Of
  // 46 signs with an 11-sign number, the first 34 are left.
  const others = name.slice(0, -number.length - 1);
  return isRow ? { name: `${number} ${others}`, number: null } : { name: others, number };
}

/** A bare number beside a price could be anything. */
function stockInWords(product: RegisterProduct): string | null {
  // Null when the stock isn't known, and then the tile shows no stock words. Without packaging a
  // stock of 4 reads "4 in stock"; an empty packaging list counts as none.
  const label = formatProductTillStockLabel(product.stock_quantity, product, product.packaging);
  return label && !product.packaging?.length ? `${label} in stock` : label;
}

/** "Cocoa drink 400 g" is CD, not CG. */
const withoutSize = (name: string) => name.replace(/\s\d.*$/, '');

interface TilePictureProps {
  product: RegisterProduct;
  isDark: boolean;
  isFaded: boolean;
  styles: TileStyles;
}

/** Without a photo, initials on the colour of the product's shelf. Beside a whole photo that would be stripes. */
function TilePicture({ product, isDark, isFaded, styles }: TilePictureProps) {
  // An empty shelf name falls back to the product's name too, so the colour has something to go
  // by.
  const { background, foreground } = getThemeAvatarPalette(product.shelf_label_name || product.name, isDark);
  // Used twice: as the picture itself, and as the fallback when a photo can't be shown.
  const initials = (
    <Initials
      name={withoutSize(product.name)}
      color={foreground}
      within={styles.pictureSize}
      fontSize={styles.isRow ? 20 : 28}
    />
  );
  // One of the three sources is enough, including a picture that is just on the device.
  const hasPhoto = Boolean(product.image_thumbnail_url || product.image_url || product.image_path);
  const behind = hasPhoto && !styles.isRow ? undefined : { backgroundColor: background };
  // The key gives another product a fresh image, so that nothing of the one before stays in it.
  // The whole picture is hidden from screen readers, as the button already names the product.
  return (
    <View aria-hidden style={[styles.picture, behind, isFaded && own.faded]}>
      {hasPhoto ? (
        <ProductImage
          key={product.id}
          imageUrl={product.image_url}
          thumbnailUrl={product.image_thumbnail_url}
          localPath={product.image_path}
          size="thumbnail"
          showLoading={false}
          isWhole={!styles.isRow}
          style={StyleSheet.absoluteFill}
          fallback={initials}
        />
      ) : (
        initials
      )}
    </View>
  );
}

type TilePriceProps = Pick<ProductTileProps, 'product' | 'currencyCode' | 'now' | 'styles'> & {
  isBesideStepper: boolean;
};

/** Of the unit that a scan sells, for this customer. */
function TilePrice({ product, currencyCode, now, styles, isBesideStepper }: TilePriceProps) {
  const resolution = resolveRegisterSellOption(product);
  // Without a settled unit the price is that of the product's base unit.
  const unit = resolution.kind === 'option' ? resolution.option : null;
  const { unitPriceCents, originalPriceCents } = useUnitPrice(product, unit, now);
  // Strictly lower: a price above the original is shown plainly, with nothing struck out.
  const isReduced = unitPriceCents < originalPriceCents;
  // A pack of 6 shows " / " and its label, and so does a kilo with factor 1, as it is a measure. A
  // single piece shows the bare price.
  const namesUnit = unit !== null && (unit.conversion_factor !== 1 || isMeasureUnit(unit));
  const price = formatCurrency(unitPriceCents, currencyCode);
  const look = [styles.price, isReduced && styles.reduced];
  const perUnit = namesUnit ? <Text style={styles.aside}>{` / ${compactUnitLabel(unit)}`}</Text> : null;
  const before = isReduced ? (
    <Text style={[styles.aside, styles.struck]}>{formatCurrency(originalPriceCents, currencyCode)}</Text>
  ) : null;
  // With the width to itself the price is one text, cut at its end, so the old price is lost
  // before the one that counts. Beside the stepper the figure may shrink to 0.6 of its size
  // instead, and the unit and the old price wrap out of sight.
  if (!isBesideStepper)
    return (
      <Text numberOfLines={1} style={look}>
        {price}
        {perUnit}
        {before && ' '}
        {before}
      </Text>
    );
  // "F CFA 14 5…" would be another price. What has no room beside it goes to the next line, which isn't seen.
  return (
    <View style={styles.firstLine}>
      <View style={own.whole}>
        <FittedFigure text={price} smallest={0.6} style={look} />
      </View>
      {perUnit}
      {before}
    </View>
  );
}

/**
 * The plus is a drawing and not a button: it takes no presses, so they fall to the target beneath.
 */
const own = StyleSheet.create({
  // Where the stepper's plus will be, so that a second tap adds a second one.
  plus: {
    width: 32,
    height: 32,
    margin: 3,
    borderRadius: KIT_RADIUS.pill,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  faded: { opacity: OPACITY.disabled },
  whole: { maxWidth: '100%' },
});
