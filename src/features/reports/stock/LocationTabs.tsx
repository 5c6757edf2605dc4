/*
 * Draws a strip of tabs, one per place, that scrolls sideways, each with a name and a summary
 * badge. The parent holds the selection: a press reports the id through onSelect, and the
 * highlight moves when selectedId comes back changed.
 */
import { ScrollView, StyleSheet } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { StatusBadge } from '@/components/kit';
import { RowText } from '@/components/kit/LongList';
import type { StockSnapshotTab } from '@/lib/reports/stock-snapshot';
import { useThemeColor } from '@/theme/theme-store';

interface LocationTabsProps {
  tabs: readonly StockSnapshotTab[];
  selectedId: string;
  onSelect(placeId: string): void;
}

export function LocationTabs({ tabs, selectedId, onSelect }: LocationTabsProps) {
  const colors = useThemeColor();
  // With "handled", a tap on a tab works at once while the keyboard is open, instead of just
  // closing it.
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      horizontal
      role="tablist"
      showsHorizontalScrollIndicator={false}
      style={styles.strip}
    >
      {tabs.map(({ id, name, summary, spoken }) => {
        // If selectedId matches no tab, none is highlighted.
        const selected = id === selectedId;
        return (
          <Pressable
            key={id}
            role="tab"
            testID={`stock-tab-${id}`}
            accessibilityLabel={spoken}
            accessibilityState={{ selected }}
            onPress={() => onSelect(id)}
            style={[styles.tab, selected && { backgroundColor: colors.surface, borderColor: colors.primary }]}
          >
            <RowText weight={selected ? 'bold' : 'medium'} tone={selected ? 'primary' : 'neutral'} style={styles.name}>
              {name}
            </RowText>
            <StatusBadge label={summary} tone={selected ? 'primary' : 'neutral'} style={styles.badge} />
          </Pressable>
        );
      })}
    </ScrollView>
  );
}

/**
 * Without flexGrow 0 the strip would take up spare height in its column. The transparent border
 * reserves 2 points, so selecting a tab changes its colour and not its size. The negative offset
 * draws the focus outline inside the tab, where the scroll view can't clip it.
 */
const styles = StyleSheet.create({
  strip: { flexGrow: 0 },
  tab: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: 44,
    paddingHorizontal: 12,
    borderBottomWidth: 2,
    borderColor: 'transparent',
    borderTopLeftRadius: 8,
    borderTopRightRadius: 8,
    outlineOffset: -3,
  },
  name: { maxWidth: 180 },
  badge: { alignSelf: 'center' },
});
