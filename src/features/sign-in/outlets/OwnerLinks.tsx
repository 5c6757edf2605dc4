import { useRouter } from 'expo-router';
import { Card } from '@/components/kit';
import { LinkRow } from '@/components/kit/LinkRow';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { storeNeedsBranding } from '@/services/settings/store-branding';
import { useAuthStore } from '@/stores/auth-store';

const LINKS = [
  {
    href: '/merchant/devices',
    icon: 'phone-portrait-outline',
    label: 'Devices',
    hint: 'The phones and tills of your stores',
  },
  { href: '/invitations', icon: 'mail-outline', label: 'Invitations', hint: 'Stores that ask you to join them' },
  {
    href: '/(auth)/profile',
    icon: 'person-outline',
    label: 'Your profile',
    hint: 'Your name, PIN and password',
  },
] as const;

/** What belongs to the person and the organisation, beside the outlets. */
export function OwnerLinks({ hasBusiness }: { hasBusiness: boolean }) {
  const router = useRouter();
  const exists = useScreenExists();
  const store = useAuthStore((state) => state.selectedStore);
  return (
    <Card>
      {LINKS.filter(({ href }) => exists(href)).map(({ href, ...row }) => (
        <LinkRow key={href} {...row} onPress={() => router.push(href)} />
      ))}
      {hasBusiness ? (
        <LinkRow
          icon="business-outline"
          label="Business profile"
          hint="Legal name and documents"
          onPress={() => router.push('/merchant/profile')}
        />
      ) : null}
      {store ? (
        <LinkRow
          icon="image-outline"
          label={storeNeedsBranding(store) ? 'Add store branding' : 'Store branding'}
          hint={`Icon and banner of ${store.name ?? 'the open store'}`}
          onPress={() => router.push('/store/branding')}
        />
      ) : null}
    </Card>
  );
}
