/*
 * Shows one setup task as a pressable card with its label, description and count, and pushes the
 * task's route when pressed. It keeps no state and makes no choice of its own: the caller picks
 * the task and leaves the banner out when there is none.
 */
import { router } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { CountBadge } from '@/components/badges/CountBadge';
import { Icon } from '@/components/base/Icon';
import { Card, KIT_RADIUS } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import type { SetupTask } from '@/lib/workspace/setup-tasks';
import { useThemeColor } from '@/theme/theme-store';

/**
 * The route is pushed without checking that a screen exists for it. Tasks from useSetupTasks have
 * already passed that check; one from elsewhere would need it first.
 */
export function NavAttentionBanner({ task }: { task: SetupTask }) {
  const colors = useThemeColor();
  return (
    <Card padded={false} accessibilityLabel={task.label} onPress={() => router.push(task.route)} style={styles.banner}>
      <View style={[styles.ring, { borderColor: colors.primary }]}>
        <Icon name="sparkles-outline" size={16} color={colors.primary} />
      </View>
      <View style={styles.words}>
        <Label variant="sm" weight="bold">
          {task.label}
        </Label>
        <Hint numberOfLines={2}>{task.description}</Hint>
      </View>
      <CountBadge count={task.count} />
      <Icon name="chevron-forward" size={18} color={colors.neutral} />
    </Card>
  );
}

const styles = StyleSheet.create({
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    marginHorizontal: 16,
    marginBottom: 12,
    paddingHorizontal: 12,
    paddingVertical: 8,
  },
  ring: { padding: 6, borderWidth: 2, borderRadius: KIT_RADIUS.pill },
  words: { flex: 1 },
});
