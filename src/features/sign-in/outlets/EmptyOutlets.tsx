import { useRouter } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { useAuthStore } from '@/stores/auth-store';
import { useOnboardingStore } from '@/stores/onboarding-store';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { handleCreateStore } from './create-store';
import { type EmptyAction, emptyOutletsView } from './empty-outlets';
import type { SelectionVariant } from './selection-flow';

interface EmptyOutletsProps {
  variant?: SelectionVariant;
  pendingInvitations: number;
  onSignOut: () => void;
}

export function EmptyOutlets({ variant, pendingInvitations, onSignOut }: EmptyOutletsProps) {
  const colors = useThemeColor();
  const router = useRouter();
  const { isOnline } = useNetworkStatus();
  const user = useAuthStore((state) => state.user);
  const { storeIntent, accountKind = user?.account_kind } = useOnboardingStore((state) => state.data);
  const view = emptyOutletsView({
    variant,
    isOnline,
    isJoining: storeIntent === 'join-existing' || accountKind === 'personal',
    isDeferring: storeIntent === 'defer' || storeIntent === 'later',
    pendingInvitations,
  });
  const act: Record<EmptyAction, () => void> = {
    invitations: () => router.push('/invitations'),
    create: () => void handleCreateStore(router, variant),
    'create-new': () => router.replace('/(auth)/store-setup'),
  };
  return (
    <View style={styles.column}>
      <View style={[styles.tile, { backgroundColor: colors.primarySoft }]}>
        <Icon name="storefront-outline" size={32} color={colors.primary} />
      </View>
      <Text style={[styles.text, { color: colors.neutral }]}>{view.subtitle}</Text>
      <Text style={[styles.text, { color: colors.neutral }]}>{view.text}</Text>
      <View style={styles.actions}>
        {view.actions.map(({ label, action }, index) => (
          <Button
            key={action}
            fullWidth
            size="lg"
            variant={index === 0 ? 'primary' : action === 'invitations' ? 'secondary' : 'outline'}
            title={label}
            disabled={!isOnline}
            onPress={act[action]}
          />
        ))}
        {view.hasAccountActions && user ? (
          <Button fullWidth variant="secondary" title="Edit Profile" onPress={() => router.push('/(auth)/profile')} />
        ) : null}
        {view.hasAccountActions ? <Button variant="ghost" title="Sign Out" onPress={onSignOut} /> : null}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  column: { alignItems: 'center', gap: 10, paddingVertical: 24 },
  tile: { width: 72, height: 72, borderRadius: 20, alignItems: 'center', justifyContent: 'center', marginBottom: 6 },
  text: { fontSize: FONT_SIZE.md, fontWeight: '400', lineHeight: 22, textAlign: 'center', maxWidth: 420 },
  actions: { width: '100%', maxWidth: 420, gap: 12, marginTop: 16 },
});
