/*
 * Shows who is signed in and what kind of session it is, in words that depend on both the sign-in
 * mode and the network.
 */
import { useNetworkStatus } from '@/components/status/use-network-status';
import { displayNameOf } from '@/lib/text/person-name';
import type { AuthMode } from '@/stores/auth-store';
import { useAuthStore } from '@/stores/auth-store';
import { FactList } from './FactList';
import { SectionCard } from './SectionCard';

/**
 * Typed by `AuthMode`, so a newly added mode fails the type check until it has words here.
 */
const MODE_LABELS: Record<AuthMode, string> = {
  online: 'Online',
  offline: 'Offline, with the passcode kept on this device',
  reauth_required: 'Offline until you enter your passcode',
};

export function SessionCard() {
  const user = useAuthStore((state) => state.user);
  const mode = useAuthStore((state) => state.authMode);
  const { isOnline } = useNetworkStatus();
  const name = displayNameOf(user);
  return (
    <SectionCard title="Signed in">
      <FactList
        facts={[
          ['Name', name],
          ['Session', sessionWords(mode, isOnline)],
        ]}
      />
    </SectionCard>
  );
}

/**
 * The network matters only to the online mode: "online" without a connection gets its own
 * sentence, while the two other modes keep their label either way. A null mode gives "None".
 */
function sessionWords(mode: AuthMode | null, isOnline: boolean): string {
  if (mode === 'online' && !isOnline) return 'Without a connection right now';
  return mode ? MODE_LABELS[mode] : 'None';
}
