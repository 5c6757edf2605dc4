/*
 * Lists the account entries of the settings: two links to other screens and a sign-out. Signing
 * out is left to `askToSignOut`, which gets the selected store's id, or undefined while no store
 * is selected.
 */
import { askToSignOut } from '@/components/account/ask-to-sign-out';
import { LinkItem, LinkSection, ScreenLink } from '@/components/kit/Links';
import { useAuthStore } from '@/stores/auth-store';

export function AccountSection() {
  // Selecting just the id spares a render when other fields of the store change.
  const storeId = useAuthStore((state) => state.selectedStore?.id);
  return (
    <LinkSection title="Account">
      <ScreenLink href="/(auth)/profile" icon="person-outline" title="Profile" subtitle="Your name, PIN and password" />
      <ScreenLink href="/settings/identity" icon="id-card-outline" title="Photo ID" subtitle="Verify who you are" />
      <LinkItem
        icon="log-out-outline"
        title="Sign Out"
        subtitle="Work that isn't uploaded stays on this device"
        destructive
        onPress={() => void askToSignOut(storeId)}
      />
    </LinkSection>
  );
}
