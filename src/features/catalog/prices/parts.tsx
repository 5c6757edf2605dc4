/*
 * Supplies the currency, the price texts and the building blocks that the pages of a price change
 * share. The currency comes down through a context: the hooks, the column name and the money cell
 * read it there, while the plain text function takes it as an argument. Amounts to be shown are
 * cents, whereas a money cell works on text that its parent owns and gets back through a callback.
 * Layout follows the device, the text size and the keyboard, so these parts must be rendered as
 * components or called as hooks.
 */
import { createContext, use, useState } from 'react';
import { type StyleProp, StyleSheet, type TextStyle, View, type ViewProps } from 'react-native';
import { TextInput } from '@/components/base/TextInput';
import { Button, type ButtonProps } from '@/components/kit/Button';
import { RowText } from '@/components/kit/LongList';
import { useAmount } from '@/components/kit/use-amount';
import { Hint, Label } from '@/components/kit/Words';
import { moneyWithSign } from '@/lib/money';
import { editorCurrencySign } from '@/lib/money/typed-amount';
import { formatCents } from '@/lib/pricing/session/money-cells';
import { useIsKeyboardOpen } from '@/platform/screen/keyboard-cover';
import { FONT_WEIGHT } from '@/theme/font-presets';
import { fieldColors, focusHalo, OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { useFieldFontSize, useTextEnlargement } from '@/theme/use-type-scale';

// What the pages of a price change are made of.

/** The catalog's, around all pages of a price change. */
export const PriceCurrency = createContext<string | null>(null);

/**
 * Without a provider above it, the context gives null, and editorCurrencySign has to choose the
 * sign from that.
 */
export const usePriceSign = (): string => editorCurrencySign(use(PriceCurrency));

/**
 * The result of formatCents only decides between an amount and the dash; the text itself comes
 * from moneyWithSign. It takes whole units, hence the division: 1250 cents go in as 12.5.
 */
export const priceText = (cents: number | null | undefined, currency: string | null | undefined): string =>
  formatCents(cents) ? moneyWithSign(editorCurrencySign(currency), Number(cents) / 100) : '—';

/**
 * The context is read here, once per render. The function that is returned calls no hook, so it
 * may run inside loops and callbacks.
 */
export function usePriceText(): (cents: number | null | undefined) => string {
  const currency = use(PriceCurrency);
  return (cents) => priceText(cents, currency);
}

/**
 * Zero takes the plural form too.
 */
export const outletsKeepOwn = (count: number): string =>
  count === 1 ? '1 outlet keeps its own price' : `${count} outlets keep their own price`;

/**
 * The limit itself still counts as small enough: at 1.3 a desktop keeps its columns, above it the
 * cards take over.
 */
const MOST_ENLARGED = 1.3;

/** A card for each unit on a phone, and for text that is too large for columns. */
export function useHasColumns(): boolean {
  const { isDesktop } = useResponsive();
  // The hook stands left of && so that it runs on every render. With the operands swapped it would
  // be skipped on a phone, and the order of hooks would change when the window is resized.
  return useTextEnlargement() <= MOST_ENLARGED && isDesktop;
}

/**
 * Name and unit share the free width 3 to 2, and minWidth 0 lets them shrink below the length of
 * their text. Figures and cells have fixed widths, so that headings and rows line up without
 * measuring each other.
 */
export const unitRow = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 14, paddingVertical: 6 },
  heading: { minHeight: 40 },
  name: { flex: 3, minWidth: 0 },
  unit: { flex: 2, minWidth: 0 },
  figure: { width: 116, flexShrink: 0, textAlign: 'right' },
  cell: { width: 132 },
  card: { gap: 8, paddingHorizontal: 14, paddingVertical: 12 },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-start', gap: 12 },
  grow: { flexGrow: 1, flexShrink: 1, flexBasis: 140 },
});

/** Over a column, as wide as its cells. */
export const ColumnName = ({ label, style }: { label: string; style: StyleProp<TextStyle> }) => (
  <RowText weight="semiBold" tone="neutral" style={style}>
    {label}
  </RowText>
);

/**
 * Uses the same 132 wide style as the cells below it, and names the currency once for the column.
 */
export const TypedColumnName = ({ label }: { label: string }) => (
  <ColumnName label={`${label} (${usePriceSign()})`} style={[unitRow.cell, styles.right]} />
);

/** Words around a list of prices. Beside a keyboard they would leave no room for the price that is typed. */
export const WordsAround = (view: ViewProps) => (useIsKeyboardOpen() ? null : <View {...view} />);

interface FootProps {
  title: string;
  hint?: string;
  /**
   * Spread after the default variant, so a variant given here replaces "secondary". A style given
   * here is lost, as Foot sets its own last; the same holds for the next button.
   */
  back: ButtonProps;
  next: ButtonProps;
}

/** In view below the list: where things stand, the way back, and the next step. */
export function Foot({ title, hint, back, next }: FootProps) {
  const { isMobile } = useResponsive();
  // On a phone both buttons grow to equal halves of the row; elsewhere this is false, which React
  // Native ignores as a style.
  const share = isMobile && styles.share;
  return (
    <View style={isMobile ? styles.stacked : styles.foot}>
      <WordsAround style={isMobile ? null : styles.words}>
        <Label>{title}</Label>
        {hint ? <Hint>{hint}</Hint> : null}
      </WordsAround>
      <View style={styles.buttons}>
        <Button variant="secondary" {...back} style={share} />
        <Button {...next} style={share} />
      </View>
    </View>
  );
}

/**
 * A cell has one look at a time, so the caller decides which wins, for example when a changed
 * price is also wrong.
 */
type CellLook = 'plain' | 'changed' | 'cleared' | 'wrong';

interface MoneyCellProps {
  label: string;
  /**
   * The text as typed, such as "17500.00", not cents; useAmount turns it into what the input
   * shows.
   */
  value: string;
  placeholder: string;
  look: CellLook;
  disabled?: boolean;
  onChange(text: string): void;
  onFocus?(): void;
  onBlur?(): void;
}

/** A price in a table of them. */
export function MoneyCell({ label, value, placeholder, look, disabled, onChange, onFocus, onBlur }: MoneyCellProps) {
  const colors = useThemeColor();
  const currency = use(PriceCurrency);
  const [isFocused, setFocused] = useState(false);
  const fontSize = useFieldFontSize();
  // Null for a plain cell leaves the border free for the focus colour. A marked cell keeps its own
  // colour while focused and only gains the halo, so a wrong price still looks wrong while it is
  // being corrected.
  const marked = { plain: null, changed: colors.primary, cleared: colors.warning, wrong: colors.danger }[look];
  return (
    <TextInput
      accessibilityLabel={label}
      aria-invalid={look === 'wrong'}
      inputMode="decimal"
      editable={!disabled}
      selectTextOnFocus
      placeholderTextColor={colors.neutralSubtle}
      {...useAmount(currency, { value, placeholder, onChangeText: onChange })}
      onFocus={() => {
        // Own state first, then the caller's handler, which is optional.
        setFocused(true);
        onFocus?.();
      }}
      onBlur={() => {
        setFocused(false);
        onBlur?.();
      }}
      style={[
        styles.cell,
        fieldColors(colors),
        { color: colors.neutralStrong, fontSize },
        marked && { borderColor: marked },
        look === 'changed' && { backgroundColor: colors.primarySoft },
        isFocused && [!marked && { borderColor: colors.primary }, focusHalo(colors)],
        disabled && styles.off,
      ]}
    />
  );
}

/**
 * The browser's outline is switched off for cells because focusHalo shows the focus instead.
 * Digits of equal width keep the right-aligned prices in line.
 */
const styles = StyleSheet.create({
  foot: { flexDirection: 'row', alignItems: 'center', justifyContent: 'flex-end', gap: 12, paddingBottom: 12 },
  stacked: { gap: 8, paddingBottom: 12 },
  words: { flex: 1, minWidth: 0 },
  buttons: { flexDirection: 'row', gap: 12 },
  share: { flex: 1 },
  cell: {
    width: '100%',
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 12,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
    fontFamily: FONT_WEIGHT.regular,
    fontVariant: ['tabular-nums'],
    textAlign: 'right',
    outlineWidth: 0,
  },
  right: { textAlign: 'right' },
  off: { opacity: OPACITY.readOnly },
});
