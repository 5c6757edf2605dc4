/*
 * Shows a cashier whether the day has started, with a button to start it or to go and cash up.
 * TillDayBar gathers the facts: the role and the outlet decide whether the end of a shift is
 * shown, that answer goes into reading the start of the day, and resolveCashierDayBarState makes
 * the final state from both. CashierDayBar only draws it and keeps nothing itself.
 */
import { useRouter } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { AppText } from '@/components/base/Text';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Button, KIT_RADIUS } from '@/components/kit';
import { Initials } from '@/components/kit/Initials';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import type { AuthUser } from '@/lib/access/auth-user';
import { formatDutyStartTime, resolveCashierDayBarState } from '@/lib/cash-up/cashier-day';
import { CASH_UP_HREF } from '@/lib/navigation/route-tables';
import { displayNameOf } from '@/lib/text/person-name';
import { useAuthStore } from '@/stores/auth-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { getThemeAvatarPalette } from '@/theme/avatar-palettes';
import { useThemeColor } from '@/theme/theme-store';
import { useCashierDayStarted } from './use-cashier-day-started';
import { useEndShiftVisible } from './use-end-shift';

/** The signed-in cashier's day; nothing for anybody else. */
export function TillDayBar({ storeId }: { storeId: string }) {
  const router = useRouter();
  const user = useAuthStore((state) => state.user);
  const isField = useWorkspaceModeStore((state) => state.mode === 'field');
  const { role } = usePermission(storeId);
  const timezone = useStoreTimezone(storeId);
  const screenExists = useScreenExists();
  // Shared by the two hooks below, so that both judge the same person at the same outlet. Without
  // a signed-in user the id is undefined.
  const viewer = { storeId, userId: user?.id, role };
  const showEndShift = useEndShiftVisible(viewer);
  const { startedAt, busy, startDay } = useCashierDayStarted({ ...viewer, showEndShift });
  const day = resolveCashierDayBarState({ role, showEndShift, startedAtIso: startedAt });
  // Stands below the hooks because they must run in the same order on each render. In field mode
  // the bar stays away even if the day would be visible.
  if (!day.visible || isField) return null;
  // Only opens the cash-up screen for this outlet; the stored start of the day isn't touched here.
  // Where that screen doesn't exist, the bar gets no action for ending the day.
  const openCashUp = () => router.push({ pathname: CASH_UP_HREF, params: { storeId } });
  return (
    <CashierDayBar
      startedAt={day.started ? day.startedAtIso : null}
      busy={busy}
      identity={user}
      timezone={timezone}
      onStartDay={() => void startDay()}
      onEndDay={screenExists(CASH_UP_HREF) ? openCashUp : undefined}
    />
  );
}

interface CashierDayBarProps {
  startedAt: string | null;
  busy?: boolean;
  identity: AuthUser | null;
  timezone: string;
  onStartDay: () => void;
  /** Without it a started day has no button. */
  onEndDay?: () => void;
}

/**
 * Side of the avatar; half of it, 18, is the radius that makes it round.
 */
const AVATAR = 36;

function CashierDayBar({ startedAt, busy = false, identity, timezone, onStartDay, onEndDay }: CashierDayBarProps) {
  const colors = useThemeColor();
  // May be empty. The palette is then picked for 'cashier' and the initials are made from 'U', so
  // the avatar is still drawn.
  const name = displayNameOf(identity);
  const avatar = getThemeAvatarPalette(name || 'cashier', colors.mode === 'dark');
  const time = formatDutyStartTime(startedAt, timezone);
  // Stays empty when there is no time to show, and the bar then falls back to the name. The
  // visible line is hidden from screen readers because the bar's own label already says the name,
  // the state and this sentence.
  const startLine = time && `Day started at ${time}`;
  // No start gives onStartDay; a start gives onEndDay, which may be undefined and then leaves the
  // button out. The button's title follows startedAt too, so title and action change together.
  const onPress = startedAt ? onEndDay : onStartDay;
  return (
    <View
      accessibilityRole="summary"
      accessibilityLabel={[name, startedAt ? 'On the day' : 'Start day', startLine].filter(Boolean).join(', ')}
      style={[styles.bar, { backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]}
    >
      <View style={[styles.avatar, { backgroundColor: avatar.background }]}>
        <Initials name={name || 'U'} color={avatar.foreground} within={AVATAR} />
        <View
          style={[
            styles.pip,
            { borderColor: colors.surface, backgroundColor: startedAt ? colors.success : colors.neutral },
          ]}
        />
      </View>
      <AppText aria-hidden variant="sm" numberOfLines={1} style={[styles.line, { color: colors.neutral }]}>
        {startLine || name}
      </AppText>
      {onPress ? (
        <Button
          size="sm"
          title={startedAt ? 'End day' : 'Start day'}
          loading={busy}
          onPress={onPress}
          style={styles.pill}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 56,
    marginHorizontal: 16,
    marginVertical: 8,
    paddingHorizontal: 12,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.inset,
  },
  avatar: { width: AVATAR, height: AVATAR, borderRadius: AVATAR / 2, alignItems: 'center', justifyContent: 'center' },
  pip: { position: 'absolute', right: 0, bottom: 0, width: 10, height: 10, borderRadius: 5, borderWidth: 1.5 },
  line: { flex: 1, fontVariant: ['tabular-nums'] },
  pill: { borderRadius: KIT_RADIUS.pill },
});
