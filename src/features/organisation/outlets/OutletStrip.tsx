/*
 * Draws the two sideways-scrolling rows at the head of an outlet's page: one card for each outlet
 * and one button for each tab. Neither keeps a selection: the parent says which item is active and
 * hears of presses through onSelect. Both use the same hook, which scrolls the active item into
 * view once it has been laid out.
 */
import { useRef } from 'react';
import { type LayoutChangeEvent, ScrollView, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { demoHub } from '@/components/organisation/form';
import { OUTLET_TABS, type OutletTabKey } from '@/lib/organisation/outlet-tabs';
import type { OutletSummary } from '@/services/organisation/outlets';
import { FOCUS_ROOM, OPACITY, TOUCH_TARGET } from '@/theme/interaction';

/** Brings the chosen one of a row into sight, where the row is longer than the window. */
function useChosenInSight() {
  // Belongs on the ScrollView, while onLayout goes on the active item alone. On every item, the
  // last one laid out would decide where the row ends up.
  const row = useRef<ScrollView>(null);
  // The item's x is measured within the scrolled content, so it can serve as the offset.
  // FOCUS_ROOM is left free before it, and the floor of 0 keeps the first item from asking for a
  // negative offset. It jumps without animation, so the row doesn't slide when it first appears.
  const onLayout = ({ nativeEvent: { layout } }: LayoutChangeEvent) =>
    row.current?.scrollTo({ x: Math.max(0, layout.x - FOCUS_ROOM), animated: false });
  return { row, onLayout };
}

interface OutletStripProps {
  outlets: readonly OutletSummary[];
  /**
   * With null, no card is marked and the row isn't scrolled.
   */
  activeId: string | null;
  /** Of the active outlet. */
  facts: string | null;
  /**
   * Also of the active outlet; the other cards never show it.
   */
  note: string | null;
  onSelect: (id: string) => void;
}

/** The organisation's outlets; the page below is about one of them. */
export const OutletStrip = ({ outlets, activeId, facts, note, onSelect }: OutletStripProps) => {
  const { row, onLayout } = useChosenInSight();
  return (
    <ScrollView
      ref={row}
      keyboardShouldPersistTaps="handled"
      horizontal
      showsHorizontalScrollIndicator={false}
      style={styles.scroll}
      contentContainerStyle={styles.strip}
    >
      {outlets.map(({ id, shortName, name, code }) => {
        // Only the active card carries facts and a note. With code A1 and facts "EUR · Closing" it
        // reads "A1 · EUR · Closing", while the others show their code alone. The visible name is
        // the short one; a screen reader gets the full name.
        const isActive = id === activeId;
        return (
          <Pressable
            key={id}
            role="button"
            accessibilityLabel={name}
            accessibilityState={{ selected: isActive }}
            onPress={() => onSelect(id)}
            onLayout={isActive ? onLayout : undefined}
            style={({ pressed }) => [styles.card, isActive && styles.active, pressed && styles.pressed]}
          >
            <View style={styles.head}>
              <Icon name="storefront-outline" size={16} color={isActive ? demoHub.brand600 : demoHub.slate500} />
              <Text numberOfLines={2} style={styles.name}>
                {shortName}
              </Text>
            </View>
            <Text style={styles.meta}>{isActive && facts ? `${code} · ${facts}` : code}</Text>
            {isActive && note ? (
              <Text numberOfLines={2} style={styles.note}>
                {note}
              </Text>
            ) : null}
          </Pressable>
        );
      })}
    </ScrollView>
  );
};

/**
 * The keys in shown act as a filter, so their order has no effect.
 */
interface OutletTabBarProps {
  shown: readonly OutletTabKey[];
  active: OutletTabKey;
  onSelect: (tab: OutletTabKey) => void;
}

/**
 * Labels, icons and order come from OUTLET_TABS. A key in shown that has no entry there is simply
 * not drawn.
 */
export const OutletTabBar = ({ shown, active, onSelect }: OutletTabBarProps) => {
  const { row, onLayout } = useChosenInSight();
  return (
    <ScrollView
      ref={row}
      keyboardShouldPersistTaps="handled"
      horizontal
      role="tablist"
      showsHorizontalScrollIndicator={false}
      style={styles.scroll}
      contentContainerStyle={styles.tabs}
    >
      {OUTLET_TABS.filter(({ key }) => shown.includes(key)).map(({ key, label, icon }) => {
        const isActive = key === active;
        // One colour for icon and label, so that both stay readable on the filled background of
        // the active tab.
        const ink = isActive ? demoHub.white : demoHub.slate700;
        return (
          <Pressable
            key={key}
            role="tab"
            accessibilityLabel={label}
            accessibilityState={{ selected: isActive }}
            onPress={() => onSelect(key)}
            onLayout={isActive ? onLayout : undefined}
            style={({ pressed }) => [styles.tab, isActive && styles.activeTab, pressed && styles.pressed]}
          >
            <Icon name={icon} size={16} color={ink} />
            <Text style={[styles.tabLabel, { color: ink }]}>{label}</Text>
          </Pressable>
        );
      })}
    </ScrollView>
  );
};

/**
 * A ScrollView cuts off what reaches past its edge. The negative margin on scroll and the equal
 * padding inside strip and tabs cancel out: the items stay in line with the page, with room around
 * them for a focus outline. Change one and the other has to follow.
 */
const styles = StyleSheet.create({
  scroll: { flexGrow: 0, margin: -FOCUS_ROOM },
  strip: { gap: 12, padding: FOCUS_ROOM },
  card: {
    minWidth: 220,
    maxWidth: 320,
    minHeight: TOUCH_TARGET,
    gap: 4,
    padding: 12,
    borderWidth: 1,
    borderColor: demoHub.slate200,
    borderRadius: demoHub.radiusXl,
    backgroundColor: demoHub.white,
  },
  active: { borderColor: demoHub.brand600, backgroundColor: demoHub.brand50 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  name: { flex: 1, minWidth: 0, fontSize: 14, fontWeight: '700', color: demoHub.slate900 },
  meta: { fontSize: 12, fontWeight: '400', color: demoHub.slate600 },
  note: { fontSize: 12, fontWeight: '600', color: demoHub.amber800 },
  tabs: { gap: 8, padding: FOCUS_ROOM },
  tab: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 14,
    borderWidth: 1,
    borderColor: demoHub.slate200,
    borderRadius: demoHub.radiusXl,
    backgroundColor: demoHub.white,
  },
  activeTab: { borderColor: demoHub.brand600, backgroundColor: demoHub.brand600 },
  tabLabel: { fontSize: 13, fontWeight: '600' },
  pressed: { opacity: OPACITY.pressed },
});
