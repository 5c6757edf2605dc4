/*
 * Draws the tabs as a row of pills that scrolls sideways and brings the open one into view. The
 * choice isn't kept here: a press goes out through onChange, and the new tab comes back as active.
 * Each pill reports its left edge when laid out, and the scrolling waits for the edge of the
 * active one.
 */
import { useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { KIT_RADIUS } from '@/components/kit';
import { FOCUS_ROOM, OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Strong } from '../parts';
import type { WorkspaceTab } from './workspace-tabs';

interface WorkspaceTabBarProps {
  tabs: readonly WorkspaceTab[];
  active: WorkspaceTab['key'];
  onChange(key: WorkspaceTab['key']): void;
}

export function WorkspaceTabBar({ tabs, active, onChange }: WorkspaceTabBarProps) {
  const colors = useThemeColor();
  const bar = useRef<ScrollView>(null);
  // Filled pill by pill as the layouts come in, so a key is missing until its pill is measured.
  // The setter merges into the latest value, because several pills can report before the next
  // render.
  const [lefts, setLefts] = useState<Partial<Record<WorkspaceTab['key'], number>>>({});
  const activeLeft = lefts[active];
  // On a phone the open tab may lie beyond the edge.
  useEffect(() => {
    // Stops two touch targets short of the pill, so part of what comes before it stays visible. If
    // a target were 40, a pill at 300 would scroll to 220, and one at 60 to 0 instead of -20.
    if (activeLeft !== undefined) bar.current?.scrollTo({ x: Math.max(0, activeLeft - 2 * TOUCH_TARGET) });
  }, [activeLeft]);
  return (
    <ScrollView
      ref={bar}
      keyboardShouldPersistTaps="handled"
      horizontal
      role="tablist"
      showsHorizontalScrollIndicator={false}
      style={styles.bar}
      contentContainerStyle={styles.pills}
    >
      {tabs.map(({ key, label }) => (
        <Pressable
          key={key}
          role="tab"
          accessibilityLabel={label}
          accessibilityState={{ selected: key === active }}
          onPress={() => onChange(key)}
          onLayout={({ nativeEvent }) => setLefts((known) => ({ ...known, [key]: nativeEvent.layout.x }))}
          style={({ pressed }) => [
            styles.pill,
            { backgroundColor: key === active ? colors.primary : colors.surfaceHighlight },
            pressed && { opacity: OPACITY.pressed },
          ]}
        >
          <Strong
            variant="sm"
            numberOfLines={1}
            style={{ color: key === active ? colors.primaryOnSurface : colors.neutral }}
          >
            {label}
          </Strong>
        </Pressable>
      ))}
    </ScrollView>
  );
}

/**
 * The padding gives a focus ring room inside the scroll view, which would otherwise clip it, and
 * the equal negative margin keeps the pills where they would stand without it.
 */
const styles = StyleSheet.create({
  bar: { flexGrow: 0, margin: -FOCUS_ROOM },
  pills: { gap: 8, padding: FOCUS_ROOM },
  pill: { justifyContent: 'center', minHeight: TOUCH_TARGET, paddingHorizontal: 16, borderRadius: KIT_RADIUS.pill },
});
