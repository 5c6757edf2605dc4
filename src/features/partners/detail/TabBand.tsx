import { useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

interface TabBandProps<Key extends string> {
  label: string;
  tabs: readonly { key: Key; label: string }[];
  active: Key;
  onChange(key: Key): void;
}

/** Scrolls sideways where it has no room; the open tab is underlined. */
export function TabBand<Key extends string>({ label, tabs, active, onChange }: TabBandProps<Key>) {
  const colors = useThemeColor();
  const band = useRef<ScrollView>(null);
  const [lefts, setLefts] = useState<Partial<Record<Key, number>>>({});
  const activeLeft = lefts[active];
  // On a phone the open tab may lie beyond the edge.
  useEffect(() => {
    if (activeLeft !== undefined) band.current?.scrollTo({ x: Math.max(0, activeLeft - 2 * TOUCH_TARGET) });
  }, [activeLeft]);
  return (
    <ScrollView
      ref={band}
      keyboardShouldPersistTaps="handled"
      horizontal
      role="tablist"
      accessibilityLabel={label}
      showsHorizontalScrollIndicator={false}
      style={[styles.band, { borderColor: colors.surfaceBorder }]}
    >
      {tabs.map((tab) => {
        const isOpen = tab.key === active;
        return (
          <Pressable
            key={tab.key}
            role="tab"
            accessibilityState={{ selected: isOpen }}
            onPress={() => onChange(tab.key)}
            onLayout={({ nativeEvent }) => setLefts((known) => ({ ...known, [tab.key]: nativeEvent.layout.x }))}
            style={({ pressed }) => [
              styles.tab,
              { borderColor: isOpen ? colors.primary : 'transparent' },
              pressed && { opacity: OPACITY.pressedSelect },
            ]}
          >
            <AppText weight="semiBold" style={{ color: isOpen ? colors.primary : colors.neutral }}>
              {tab.label}
            </AppText>
          </Pressable>
        );
      })}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  band: { flexGrow: 0, borderBottomWidth: 1 },
  tab: {
    justifyContent: 'center',
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 16,
    borderBottomWidth: 2,
    outlineOffset: -3,
  },
});
