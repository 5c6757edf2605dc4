import { askToSignOut } from '@/components/account/ask-to-sign-out';
import { useAuthStore } from '@/stores/auth-store';
import { ScreenRow, SettingsRow, SettingsSection } from './SettingsRow';

export function AccountSection() {
  const storeId = useAuthStore((state) => state.selectedStore?.id);
  return (
    <SettingsSection title="Account">
      <ScreenRow href="/(auth)/profile" icon="person-outline" title="Profile" subtitle="Your name, PIN and password" />
      <ScreenRow href="/settings/identity" icon="id-card-outline" title="Photo ID" subtitle="Verify who you are" />
      <SettingsRow
        icon="log-out-outline"
        title="Sign Out"
        subtitle="Work that isn't uploaded stays on this device"
        destructive
        onPress={() => void askToSignOut(storeId)}
      />
    </SettingsSection>
  );
}
