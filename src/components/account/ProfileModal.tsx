/*
 * Shows the signed-in person in a dialog over the page, with one row that leads to their profile
 * and one that signs them out. The person comes from the auth store, while the parent decides
 * whether the dialog is visible. Both rows call onClose before they do their work, and so the
 * parent has to answer onClose by setting visible to false. The backdrop and the close button call
 * onClose and nothing else.
 */
import { useRouter } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { Overlay } from '@/components/overlays/Overlay';
import { useAuthStore } from '@/stores/auth-store';
import { OPACITY } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { leaveSession } from './sign-out';
import { UserMark } from './UserMark';

interface ProfileModalProps {
  visible: boolean;
  onClose: () => void;
}

/** Who is signed in, with the ways to their profile and out. */
export function ProfileModal({ visible, onClose }: ProfileModalProps) {
  const colors = useThemeColor();
  const router = useRouter();
  // May be missing. The texts below then fall back to "User" and "No email", which also stand in
  // for an empty name or address.
  const user = useAuthStore((state) => state.user);
  const openProfile = () => {
    // Closes first, so that the dialog doesn't stay over the screen it leads to.
    onClose();
    router.push('/(auth)/profile');
  };
  const signOut = () => {
    onClose();
    // Not awaited, as the dialog is already on its way out. This way out asks only about typed
    // work and pauses an open sale instead of discarding it. If the person decides to stay, they
    // remain signed in with this dialog closed.
    void leaveSession();
  };
  return (
    <Overlay visible={visible} onDismiss={onClose} label="Profile" style={styles.layer}>
      <Pressable accessibilityLabel="Dismiss" onPress={onClose} style={styles.backdrop} />
      <View role="dialog" aria-label="Profile" style={[styles.card, { backgroundColor: colors.backgroundStrong }]}>
        <View style={styles.header}>
          <Text role="heading" style={[styles.title, { color: colors.neutralStrong }]}>
            Profile
          </Text>
          <Pressable accessibilityRole="button" accessibilityLabel="Close" hitSlop={10} onPress={onClose}>
            <Icon name="close" size={24} color={colors.neutral} />
          </Pressable>
        </View>
        <View style={styles.person}>
          <UserMark username={user?.username} size={48} />
          <View style={styles.names}>
            <Text numberOfLines={1} style={[styles.name, { color: colors.neutralStrong }]}>
              {user?.username || 'User'}
            </Text>
            <Text numberOfLines={1} style={[styles.email, { color: colors.neutral }]}>
              {user?.email || 'No email'}
            </Text>
          </View>
        </View>
        <View style={[styles.divider, { backgroundColor: colors.surfaceBorder }]} />
        <Row icon="person-outline" label="My Profile" color={colors.neutralStrong} onPress={openProfile} leadsOn />
        <Row icon="log-out-outline" label="Sign Out" color={colors.danger} onPress={signOut} />
      </View>
    </Overlay>
  );
}

interface RowProps {
  icon: IconName;
  label: string;
  color: string;
  onPress: () => void;
  /**
   * Adds the chevron of a row that opens another screen. It changes only the look, not what a
   * press does.
   */
  leadsOn?: boolean;
}

/**
 * The given color paints both icon and label, which is how the sign-out row gets its danger color.
 * The chevron keeps its own subtle one.
 */
function Row({ icon, label, color, onPress, leadsOn }: RowProps) {
  const colors = useThemeColor();
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && { opacity: OPACITY.pressed }]}
    >
      <Icon name={icon} size={22} color={color} />
      <Text style={[styles.rowLabel, { color }]}>{label}</Text>
      {leadsOn ? <Icon name="chevron-forward" size={20} color={colors.neutralSubtle} /> : null}
    </Pressable>
  );
}

/**
 * The card fills the width up to 340. With a padding of 24 on both sides, a layer 360 wide leaves
 * it 312, and one 800 wide leaves it at 340. The backdrop covers the whole layer and is drawn
 * before the card, so a press beside the card dismisses and one on the card does not.
 */
const styles = StyleSheet.create({
  layer: { alignItems: 'center', justifyContent: 'center', padding: 24 },
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0, 0, 0, 0.4)' },
  card: { width: '100%', maxWidth: 340, borderRadius: 20, padding: 20 },
  header: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', marginBottom: 16 },
  title: { fontSize: FONT_SIZE.lg, fontWeight: '700' },
  person: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  names: { flex: 1, gap: 2 },
  name: { fontSize: FONT_SIZE.md, fontWeight: '600' },
  email: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
  divider: { height: 1, marginTop: 16, marginBottom: 8 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 48 },
  rowLabel: { flex: 1, fontSize: FONT_SIZE.md, fontWeight: '500' },
});
