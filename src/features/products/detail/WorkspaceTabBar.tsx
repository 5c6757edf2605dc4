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
  return (
    <ScrollView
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

const styles = StyleSheet.create({
  bar: { flexGrow: 0, margin: -FOCUS_ROOM },
  pills: { gap: 8, padding: FOCUS_ROOM },
  pill: { justifyContent: 'center', minHeight: TOUCH_TARGET, paddingHorizontal: 16, borderRadius: KIT_RADIUS.pill },
});
