import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { ProfileModal } from '@/components/account/ProfileModal';
import { UserMark } from '@/components/account/UserMark';
import { Pressable } from '@/components/base/Pressable';
import { FrameMenuButton } from '@/components/navigation/frame-menu';
import { useAuthStore } from '@/stores/auth-store';
import { StepHeading } from '../StepHeading';

interface OutletsHeaderProps {
  title: string;
  subtitle?: string;
  onBack?: () => void;
}

/** Above a list of outlets: what to do, and whose list it is once somebody is signed in. */
export function OutletsHeader(heading: OutletsHeaderProps) {
  const user = useAuthStore((state) => (state.isAuthenticated ? state.user : null));
  const [isProfileShown, setIsProfileShown] = useState(false);
  return (
    <View style={styles.bar}>
      <View style={styles.heading}>
        <StepHeading {...heading} />
      </View>
      {user ? (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel="Profile"
          onPress={() => setIsProfileShown(true)}
          style={styles.profile}
        >
          <UserMark username={user.username} size={36} />
        </Pressable>
      ) : null}
      <FrameMenuButton />
      <ProfileModal visible={isProfileShown} onClose={() => setIsProfileShown(false)} />
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'flex-start', gap: 12, marginBottom: 4 },
  heading: { flex: 1 },
  profile: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
});
