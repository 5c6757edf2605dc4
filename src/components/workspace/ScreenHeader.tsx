/*
 * Draws the bar at the top of a screen and, below it, a banner for a setup task if one is left.
 * ScreenHeader gathers what belongs to the workspace, namely the drawer, the status badge and the
 * first task, and hands it to DrawerHeader. DrawerHeader takes the badge and the menu action as
 * props, so it can also serve where there is no workspace drawer.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useResolvedTopSafeInset } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useDrawer } from './drawer';
import { NavAttentionBanner } from './NavAttentionBanner';
import { useSetupTasks } from './use-setup-tasks';
import { WorkspaceStatusGlyph } from './WorkspaceStatusGlyph';

interface ScreenHeaderProps {
  title: string;
  /**
   * An empty string counts as no subtitle, so it leaves no blank row under the title.
   */
  subtitle?: string;
  /**
   * Rendered as it is after the texts, so it brings its own size and touch handling.
   */
  rightButton?: ReactNode;
}

/** The head of a screen in the outlet's workspace. */
export function ScreenHeader(props: ScreenHeaderProps) {
  const { openDrawer } = useDrawer();
  // The list comes sorted by importance, so its first entry is the one to show; an empty list
  // gives undefined and no banner.
  const [primaryTask] = useSetupTasks();
  return (
    <>
      <DrawerHeader {...props} status={<WorkspaceStatusGlyph variant="badge" />} onMenuPress={openDrawer} />
      {primaryTask ? <NavAttentionBanner task={primaryTask} /> : null}
    </>
  );
}

/**
 * The status node is placed inside the menu button, so an absolutely positioned badge sits on that
 * button's corner and not on the bar's.
 */
export function DrawerHeader({
  title,
  subtitle,
  rightButton,
  status,
  onMenuPress,
}: ScreenHeaderProps & { status?: ReactNode; onMenuPress: () => void }) {
  const colors = useThemeColor();
  const paddingTop = useResolvedTopSafeInset();
  return (
    <View style={[styles.bar, { paddingTop }]}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel="Open app drawer"
        onPress={onMenuPress}
        style={({ pressed }) => [
          styles.menu,
          { backgroundColor: colors.backgroundStrong, borderColor: colors.surfaceBorder },
          pressed && styles.pressed,
        ]}
      >
        <Icon name="menu" size={22} color={colors.neutralStrong} />
        {status}
      </Pressable>
      <View style={styles.texts}>
        <Text role="heading" numberOfLines={1} style={[styles.title, { color: colors.neutralStrong }]}>
          {title}
        </Text>
        {subtitle ? (
          <Text numberOfLines={1} style={[styles.subtitle, { color: colors.neutral }]}>
            {subtitle}
          </Text>
        ) : null}
      </View>
      {rightButton}
    </View>
  );
}

/**
 * The texts take all the width left over, which keeps the right button at the edge and lets a long
 * title be cut to one line.
 */
const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingBottom: 12 },
  menu: {
    width: TOUCH_TARGET,
    height: TOUCH_TARGET,
    borderRadius: 12,
    borderWidth: 1,
    alignItems: 'center',
    justifyContent: 'center',
  },
  pressed: { opacity: OPACITY.pressedIcon },
  texts: { flex: 1 },
  title: { fontSize: FONT_SIZE.xl, fontWeight: '700', letterSpacing: -0.5 },
  subtitle: { fontSize: FONT_SIZE.md, fontWeight: '400' },
});
