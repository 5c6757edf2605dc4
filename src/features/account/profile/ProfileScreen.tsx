/*
 * Shows the signed-in person's profile and holds which sheet is open over it. The sections report
 * a tapped change through onOpen, which sets the sheet state, and that state decides between the
 * sign-in sheet and the password reset. A finished change comes back through one function that
 * closes the sheet, tells of the success and asks for the password status again.
 */
import { Redirect } from 'expo-router';
import { useState } from 'react';
import { ForgotPasswordPanel } from '@/components/account/ForgotPasswordPanel';
import { useServerData } from '@/components/data';
import { FormScreenLayout, Sheet } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { showSuccessToast } from '@/components/overlays/toast';
import { useNetworkStatus } from '@/components/status/use-network-status';
import type { AuthUser } from '@/lib/access/auth-user';
import { displayNameOf } from '@/lib/text/person-name';
import { loadPasswordStatus } from '@/services/access/auth/identity';
import { useAuthStore } from '@/stores/auth-store';
import { type SignInChange, SignInSheet } from './SignInSheet';
import {
  DeviceDetailsSection,
  PersonalDetailsSection,
  ProfileHeader,
  SignInMethodsSection,
  ThemeSection,
} from './sections';

/** Its group of routes is open to people who aren't signed in. */
export function ProfileScreen() {
  const user = useAuthStore((state) => (state.isAuthenticated ? state.user : null));
  const isLoading = useAuthStore((state) => state.isLoading);
  // The key gives another user a fresh Profile, so no open sheet or half-typed name carries over.
  if (user) return <Profile key={user.id} user={user} />;
  // While the session is still loading nothing is drawn, as a redirect now could send away
  // somebody who turns out to be signed in.
  return isLoading ? null : <Redirect href="/" />;
}

function Profile({ user }: { user: AuthUser }) {
  const { isOnline } = useNetworkStatus();
  // Connectivity is part of the key, so going on or offline makes it another reading.
  const password = useServerData(`password:${user.id}:${isOnline}`, () => loadPasswordStatus(user.id));
  // An error wins over data. Without either the status is undefined, which the section shows as
  // loading.
  const status = password.error ? 'unknown' : password.data;
  const [sheet, setSheet] = useState<SignInChange | 'forgot' | null>(null);
  const close = () => setSheet(null);
  const finish = (message: string) => {
    close();
    showSuccessToast(message);
    password.retry();
  };
  return (
    <FormScreenLayout title="Profile" onBack={useSafeBackHandler()} contentStyle={{ gap: 12 }}>
      <ProfileHeader name={displayNameOf(user)} phone={user.phone} />
      <PersonalDetailsSection user={user} />
      <SignInMethodsSection user={user} status={status} onOpen={setSheet} />
      <ThemeSection />
      <DeviceDetailsSection user={user} />
      {sheet && sheet !== 'forgot' ? (
        <SignInSheet change={sheet} user={user} hasPassword={status === 'set'} onDone={finish} onClose={close} />
      ) : null}
      <Sheet scroll visible={sheet === 'forgot'} onClose={close} title="Reset password">
        <ForgotPasswordPanel
          phone={user.phone || undefined}
          email={user.email ?? undefined}
          onCancel={close}
          onComplete={() => finish('Password updated.')}
        />
      </Sheet>
    </FormScreenLayout>
  );
}
