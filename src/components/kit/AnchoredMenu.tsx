/*
 * Renders a trigger through a render prop and, when it is pressed, a popover menu placed by the
 * trigger's position in the window. The press measures the trigger first and opens the menu in the
 * measuring callback, so that the anchor is known when the menu first shows. The menu's own layout
 * then reports its size, which goes back into state and corrects its place. Choosing an entry,
 * pressing beside the menu or dismissing the overlay closes it.
 */
import { type ReactNode, type Ref, type RefObject, useRef, useState } from 'react';
import { ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { Overlay } from '@/components/overlays/Overlay';
import { ELEVATION } from '@/theme/elevation';
import { OPACITY, rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import {
  ANCHORED_MENU_ESTIMATED_WIDTH,
  ANCHORED_MENU_MIN_WIDTH,
  type AnchorRect,
  anchoredMenuBottom,
  anchoredMenuMaxHeight,
  anchoredMenuMaxWidth,
  anchoredMenuPopoverLeft,
  anchoredMenuTop,
} from './anchored-menu-geometry';

/**
 * The key is also the React key, so it must be unique within one menu. A separator is drawn as a
 * line and its label isn't shown.
 */
export interface AnchoredMenuItem {
  key: string;
  label: string;
  icon?: IconName;
  onPress?: () => void;
  disabled?: boolean;
  type?: 'separator';
}

/**
 * What the render prop gets: it has to attach triggerRef to a view and call onPress, or the menu
 * has no place to measure or no way to open.
 */
interface AnchoredMenuTrigger {
  /** Goes to the trigger's view, so that the menu can find its place. */
  triggerRef: RefObject<View | null>;
  open: boolean;
  onPress: () => void;
}

export interface AnchoredMenuProps {
  items: readonly AnchoredMenuItem[];
  disabled?: boolean;
  /** With exactly one entry, the trigger runs it instead of opening the menu. */
  runSingleItemDirectly?: boolean;
  /**
   * Runs before the trigger is measured, so before the menu shows; not when the press closes the
   * menu or runs a single entry.
   */
  onOpen?: () => void;
  /**
   * Limits the height by the room under the menu's top, and always places the menu by its top.
   */
  scrollable?: boolean;
  /** Shown under the entries, a date field for example. */
  extra?: ReactNode;
  /**
   * 'above' has an effect only while scrollable is off.
   */
  placement?: 'below' | 'above';
  children: (trigger: AnchoredMenuTrigger) => ReactNode;
}

/**
 * The anchor until a trigger has been measured; its width and height also replace a measured size
 * of zero.
 */
const FIRST_ANCHOR: AnchorRect = { x: 0, y: 0, width: 44, height: 38 };

const GLYPH = 18;

/** Selects mark what is chosen now with a tick. */
const isCurrent = (item: AnchoredMenuItem) => item.icon === 'checkmark';

export function AnchoredMenu({
  items,
  disabled = false,
  runSingleItemDirectly = true,
  onOpen,
  scrollable = false,
  extra,
  placement = 'below',
  children,
}: AnchoredMenuProps) {
  const colors = useThemeColor();
  const window = useWindowDimensions();
  const triggerRef = useRef<View | null>(null);
  // Given to the overlay as the place of first focus, and attached below to a single entry at
  // most.
  const firstEntry = useRef<View | null>(null);
  const [open, setOpen] = useState(false);
  const [anchor, setAnchor] = useState(FIRST_ANCHOR);
  // An estimate until the first layout, because the left edge is computed from the width before
  // the real one is known.
  const [menuWidth, setMenuWidth] = useState(ANCHORED_MENU_ESTIMATED_WIDTH);
  const [menuHeight, setMenuHeight] = useState(0);

  const onPress = () => {
    if (disabled) return;
    // The entry runs at once: nothing is measured, onOpen isn't called and the menu stays closed.
    if (runSingleItemDirectly && items.length === 1) {
      items[0]?.onPress?.();
      return;
    }
    if (open) {
      setOpen(false);
      return;
    }
    onOpen?.();
    const trigger = triggerRef.current;
    // Without a view that can be measured the menu still opens, at the anchor it had before.
    if (!trigger?.measureInWindow) {
      setOpen(true);
      return;
    }
    // The measures arrive later, so opening waits for them. A width of 0 with a height of 30
    // becomes an anchor of 44 by 30.
    trigger.measureInWindow((x, y, width, height) => {
      setAnchor({ x, y, width: width || FIRST_ANCHOR.width, height: height || FIRST_ANCHOR.height });
      setOpen(true);
    });
  };

  const choose = (item: AnchoredMenuItem) => {
    // Closing comes first, so the menu closes even if the entry's action throws.
    setOpen(false);
    item.onPress?.();
  };

  // Also bounds the entries of a scrollable menu: in a window 800 high with a top of 300 they get
  // at most 800 - 300 - 32 = 468.
  const top = anchoredMenuTop(anchor, window.height, scrollable, menuHeight);
  const enabled = items.filter((item) => item.type !== 'separator' && !item.disabled);
  // Focus starts on the ticked entry if it is enabled, else on the first enabled one. If none is
  // enabled this is undefined, and no entry gets the ref.
  const first = enabled.find(isCurrent) ?? enabled[0];
  const hasGlyphs = items.some((item) => item.icon);
  const entries = items.map((item) => (
    <MenuEntry
      key={item.key}
      item={item}
      hasGlyphs={hasGlyphs}
      onChoose={choose}
      ref={item === first ? firstEntry : undefined}
    />
  ));
  return (
    <>
      {children({ triggerRef, open, onPress })}
      <Overlay visible={open} onDismiss={() => setOpen(false)} label="Menu" firstFocus={firstEntry} arrowKeys>
        <Pressable
          role="button"
          accessibilityLabel="Dismiss menu"
          tabIndex={-1}
          style={StyleSheet.absoluteFill}
          onPress={() => setOpen(false)}
        />
        <View
          role="menu"
          onLayout={({ nativeEvent: { layout } }) => {
            // Differences of half a pixel or less are dropped, as the width feeds the menu's place
            // and a tiny change would only cause another render. After 200, a width of 200.3 is
            // ignored and 201 is stored.
            if (layout.width > 0 && Math.abs(layout.width - menuWidth) > 0.5) setMenuWidth(layout.width);
            // Rounded up so that fractions don't count as changes: 180.2 and 180.7 both give 181,
            // and setting an equal state changes nothing.
            setMenuHeight(Math.ceil(layout.height));
          }}
          style={[
            styles.menu,
            {
              backgroundColor: colors.surface,
              borderColor: colors.surfaceBorder,
              maxWidth: anchoredMenuMaxWidth(window.width),
              maxHeight: anchoredMenuMaxHeight(window.height, scrollable ? top : undefined),
              left: anchoredMenuPopoverLeft({
                screenWidth: window.width,
                anchorX: anchor.x,
                anchorWidth: anchor.width,
                menuWidth,
              }),
            },
            placement === 'above' && !scrollable
              ? { bottom: anchoredMenuBottom(anchor, window.height, menuHeight) }
              : { top },
          ]}
        >
          {/* Large text on a low window makes any menu one that scrolls. */}
          <ScrollView
            keyboardShouldPersistTaps="handled"
            bounces={false}
            style={[styles.entries, scrollable && { maxHeight: window.height - top - 32 }]}
          >
            {entries}
          </ScrollView>
          {extra ? (
            <View
              style={[
                styles.extra,
                items.length > 0 && { marginTop: 4, borderTopWidth: 1, borderTopColor: colors.surfaceBorder },
              ]}
            >
              {extra}
            </View>
          ) : null}
        </View>
      </Overlay>
    </>
  );
}

interface MenuEntryProps {
  item: AnchoredMenuItem;
  /** Some entry of the menu has a glyph: the labels of the others stand in line with its label. */
  hasGlyphs: boolean;
  onChoose: (item: AnchoredMenuItem) => void;
  ref?: Ref<View>;
}

/**
 * A separator leaves the ref unused, which loses nothing: the entry for first focus is never
 * chosen from separators.
 */
function MenuEntry({ item, hasGlyphs, onChoose, ref }: MenuEntryProps) {
  const colors = useThemeColor();
  if (item.type === 'separator') return <View style={[styles.separator, { backgroundColor: colors.surfaceBorder }]} />;
  return (
    <Pressable
      ref={ref}
      role="menuitem"
      accessibilityLabel={item.label}
      accessibilityState={{ disabled: item.disabled ?? false }}
      aria-current={isCurrent(item) || undefined}
      disabled={item.disabled}
      onPress={() => onChoose(item)}
      style={({ pressed, hovered }) => [
        styles.entry,
        (pressed || hovered) && rowHighlight(colors),
        item.disabled && styles.disabled,
      ]}
    >
      {hasGlyphs ? (
        <View style={styles.glyph}>
          {item.icon ? <Icon name={item.icon} size={GLYPH} color={colors.neutralStrong} /> : null}
        </View>
      ) : null}
      <Text style={[styles.label, { color: colors.neutralStrong }]}>{item.label}</Text>
    </Pressable>
  );
}

/**
 * A ScrollView grows to fill its parent by default; flexGrow 0 on the entries keeps the menu as
 * tall as its content. The negative outlineOffset draws an entry's focus outline inside its edge,
 * where the scrolling area can't cut it.
 */
const styles = StyleSheet.create({
  menu: {
    position: 'absolute',
    minWidth: ANCHORED_MENU_MIN_WIDTH,
    borderWidth: 1,
    borderRadius: 14,
    paddingVertical: 6,
    boxShadow: ELEVATION.menu,
  },
  entries: { flexGrow: 0 },
  // 14 from the menu's edge to the text, of which 6 keep the highlight clear of the round corners.
  entry: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    minHeight: TOUCH_TARGET,
    marginHorizontal: 6,
    paddingHorizontal: 8,
    paddingVertical: 12,
    borderRadius: 8,
    outlineOffset: -2,
  },
  glyph: { width: GLYPH },
  label: { flexShrink: 1, fontSize: FONT_SIZE.sm, fontWeight: '600' },
  disabled: { opacity: OPACITY.disabled },
  separator: { height: 1, marginVertical: 6, marginHorizontal: 10 },
  extra: { paddingHorizontal: 10, paddingVertical: 8 },
});
