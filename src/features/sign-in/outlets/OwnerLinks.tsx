import { useRouter } from 'expo-router';
import { LinkItem, LinkSection } from '@/components/kit/Links';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { storeNeedsBranding } from '@/services/settings/store-branding';
import { useAuthStore } from '@/stores/auth-store';

const LINKS = [
  {
    href: '/merchant/devices',
    icon: 'phone-portrait-outline',
    title: 'Devices',
    subtitle: 'The phones and tills of your stores',
  },
  { href: '/invitations', icon: 'mail-outline', title: 'Invitations', subtitle: 'Stores that ask you to join them' },
  {
    href: '/(auth)/profile',
    icon: 'person-outline',
    title: 'Your profile',
    subtitle: 'Your name, PIN and password',
  },
] as const;

/** What belongs to the person and the organisation, beside the outlets. */
export function OwnerLinks({ hasBusiness }: { hasBusiness: boolean }) {
  const router = useRouter();
  const exists = useScreenExists();
  const store = useAuthStore((state) => state.selectedStore);
  return (
    <LinkSection>
      {LINKS.filter(({ href }) => exists(href)).map(({ href, ...row }) => (
        <LinkItem key={href} {...row} onPress={() => router.push(href)} />
      ))}
      {hasBusiness ? (
        <LinkItem
          icon="business-outline"
          title="Business profile"
          subtitle="Legal name and documents"
          onPress={() => router.push('/merchant/profile')}
        />
      ) : null}
      {store ? (
        <LinkItem
          icon="image-outline"
          title={storeNeedsBranding(store) ? 'Add store branding' : 'Store branding'}
          subtitle={`Icon and banner of ${store.name ?? 'the open store'}`}
          onPress={() => router.push('/store/branding')}
        />
      ) : null}
    </LinkSection>
  );
}
