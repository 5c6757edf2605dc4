/*
 * Draws a centred notice with a lock icon where the workspace's screens would be, and offers up to
 * three ways on: the menu, signing out and switching store. It keeps no state of its own: the
 * words come from the notice or the device-access defaults, and a button is drawn only when its
 * callback is given. WorkspaceTabsLayout shows it beside its tabs, which it hides by style and
 * does not unmount.
 */
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Icon } from '@/components/base/Icon';
import { Button, KIT_RADIUS } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { SALES_REPS_OUTLET_UNAVAILABLE_COPY, SALES_REPS_OUTLET_UNAVAILABLE_TITLE } from '@/lib/access/device-access';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

interface FieldWorkspaceUnavailableScreenProps {
  notice?: { title: string; copy: string };
  onOpenMenu?: () => void;
  onSignOut?: () => void;
  onSwitchStore?: () => void;
}

export function FieldWorkspaceUnavailableScreen(props: FieldWorkspaceUnavailableScreenProps) {
  const { notice, onOpenMenu, onSignOut, onSwitchStore } = props;
  const colors = useThemeColor();
  const { top } = useSafeAreaInsets();
  // Title and copy fall back separately, and an empty string counts as missing: a notice with
  // title '' and its own copy shows the default title above that copy.
  const title = notice?.title || SALES_REPS_OUTLET_UNAVAILABLE_TITLE;
  const copy = notice?.copy || SALES_REPS_OUTLET_UNAVAILABLE_COPY;
  const menuIcon = <Icon name="menu-outline" size={24} color={colors.neutralStrong} />;
  // An inset of 0 still leaves 12 above the bar, while one of 47 is used as it is. Without a menu
  // button the empty View takes its place, since space-between would otherwise move "Sign out" to
  // the left edge. The badge, title and copy form one accessible element, read out as a single
  // alert; "Switch store" stays outside it so that it can be reached by itself.
  return (
    <View style={[styles.screen, { paddingTop: Math.max(top, 12) }]}>
      <View style={styles.bar}>
        {onOpenMenu ? (
          <Button variant="ghost" accessibilityLabel="Open menu" icon={menuIcon} onPress={onOpenMenu} />
        ) : (
          <View />
        )}
        {onSignOut ? <Button variant="ghost" title="Sign out" onPress={onSignOut} /> : null}
      </View>
      <View style={styles.body}>
        <View accessible role="alert" accessibilityLabel={`${title}. ${copy}`} style={styles.reason}>
          <View style={[styles.badge, { backgroundColor: colors.primarySoft }]}>
            <Icon name="lock-closed-outline" size={32} color={colors.primary} />
          </View>
          <Label variant="lg" weight="bold" style={styles.centred}>
            {title}
          </Label>
          <Hint variant="md" style={styles.centred}>
            {copy}
          </Hint>
        </View>
        {onSwitchStore ? <Button title="Switch store" onPress={onSwitchStore} style={styles.action} /> : null}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  bar: { flexDirection: 'row', justifyContent: 'space-between', minHeight: TOUCH_TARGET, paddingHorizontal: 8 },
  body: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 24, padding: 24 },
  reason: { alignItems: 'center', gap: 12, maxWidth: 420 },
  badge: { padding: 20, borderRadius: KIT_RADIUS.pill },
  centred: { textAlign: 'center' },
  action: { alignSelf: 'center' },
});
