/*
 * Floats a bar with the cart's total and count over the bottom of a store screen, with buttons to
 * pause, clear and open the cart. Everything hangs on whether the store holds lines: the first
 * line hides the navigator's tab bar and shows this one, and the last one leaving reverses that.
 * While someone types, the bar also steps aside if the keyboard leaves too little height. All
 * hooks run before the early return, so the tab bar is handled even when nothing is drawn.
 */
import { router, useNavigation } from 'expo-router';
import { useLayoutEffect } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { PauseTillButton } from '@/components/cart/PauseTillButton';
import { FittedFigure } from '@/components/money/FittedFigure';
import { cartGroupTotalCents, cartItemCountLabel } from '@/lib/cart/groups';
import { formatCurrency } from '@/lib/money';
import { useIsKeyboardOpen, useKeyboardCover } from '@/platform/screen/keyboard-cover';
import { useCartStore } from '@/stores/cart';
import { ELEVATION } from '@/theme/elevation';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { bottomSafePadding } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useHasLargeLetters } from '@/theme/use-type-scale';
import { ClearCartButton } from './ClearCartButton';

/** Above the keyboard: two products that were found, and the bar. */
const LEAST_HEIGHT = 440;

/**
 * Shared by the figures and the cart button, so both parts of the bar lead to the same place.
 */
const openCart = () => router.navigate('/cart');

/** Takes the tab bar's place while the cart has lines. Dark in both themes. */
export function StoreFloatingCartBar({ currencyCode }: { currencyCode: string }) {
  const colors = useThemeColor();
  const insets = useSafeAreaInsets();
  const navigation = useNavigation();
  const lines = useCartStore((cart) => cart.items);
  const isShown = lines.length > 0;
  // A layout effect, so the tab bar is switched before the frame is painted and the two bars are
  // not seen together.
  useLayoutEffect(() => {
    if (!isShown) return;
    navigation.setOptions({ tabBarStyle: { display: 'none' } });
    // Runs when the cart empties and when the bar unmounts. Without it the tab bar would stay
    // hidden with nothing in its place; undefined drops the override instead of setting another
    // style.
    return () => navigation.setOptions({ tabBarStyle: undefined });
  }, [isShown, navigation]);
  // In large letters the amount needs the room.
  const isLarge = useHasLargeLetters();
  const { height } = useWindowDimensions();
  const keyboard = useKeyboardCover();
  // Either sign is enough: a keyboard can be reported open while it covers nothing, and then the
  // full window height is what gets measured below.
  const isTyping = useIsKeyboardOpen() || keyboard > 0;
  // With a height of 800, a keyboard of 380 leaves 420, under 440, and the bar hides; one of 300
  // leaves 500 and it stays. A low window without typing keeps the bar.
  const hidesGoods = isTyping && height - keyboard < LEAST_HEIGHT;
  // Hiding for the keyboard does not bring the tab bar back, since the effect above depends on the
  // lines alone.
  if (!isShown || hidesGoods) return null;

  // The whole cart is passed as if it were one group, so the sum covers every line and not one
  // product.
  const total = formatCurrency(cartGroupTotalCents({ lines }, currencyCode), currencyCode);
  const white = colors.primaryOnSurface;
  // The figures are a second, larger target for opening the cart. They are taken out of the tab
  // order because the labelled button does the same, which leaves keyboard users a single stop.
  return (
    <View style={[styles.place, { paddingBottom: bottomSafePadding(insets.bottom, 12) }]}>
      <View style={styles.bar}>
        <Pressable tabIndex={-1} onPress={openCart} style={styles.figures}>
          <FittedFigure
            text={isLarge ? total : `Total: ${total}`}
            smallest={0.6}
            style={[styles.total, { color: white }]}
          />
          <AppText variant="sm" numberOfLines={1} style={styles.count}>
            {cartItemCountLabel(lines)}
          </AppText>
        </Pressable>
        <PauseTillButton variant="onPrimary" />
        <ClearCartButton color={white} fill="rgba(255,255,255,0.12)" />
        <Pressable
          role="button"
          accessibilityLabel="Open cart"
          onPress={openCart}
          style={({ pressed }) => [
            styles.open,
            { backgroundColor: colors.brandRed },
            pressed && { opacity: OPACITY.pressed },
          ]}
        >
          <Icon name="cart" size={22} color={white} />
          <Icon name="chevron-forward" size={16} color={white} />
        </Pressable>
      </View>
    </View>
  );
}

/**
 * The place spans the full width, but the bar stops at 440. `box-none` lets touches beside the bar
 * reach the products underneath, while the bar's own buttons still receive theirs.
 */
const styles = StyleSheet.create({
  place: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    alignItems: 'center',
    paddingHorizontal: 12,
    pointerEvents: 'box-none',
  },
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    width: '100%',
    maxWidth: 440,
    minHeight: 64,
    paddingLeft: 16,
    paddingRight: 10,
    borderRadius: 20,
    borderWidth: 1,
    borderColor: 'rgba(255,255,255,0.16)',
    backgroundColor: 'rgb(15,23,42)',
    boxShadow: ELEVATION.menu,
  },
  figures: { flex: 1, alignSelf: 'stretch', justifyContent: 'center' },
  total: { fontSize: FONT_SIZE.md, fontWeight: '700' },
  count: { color: 'rgba(255,255,255,0.75)' },
  open: {
    width: 78,
    height: TOUCH_TARGET,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: KIT_RADIUS.control,
  },
});
