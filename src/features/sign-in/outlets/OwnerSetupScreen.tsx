/*
 * Shows an owner which setup details the selected outlet still lacks and offers the way on into
 * it. The selected store comes from the auth store; without one, nothing is drawn while the
 * session loads, and afterwards the screen redirects to the Control Centre. With one, the outlet's
 * status is read asynchronously and used to filter a fixed table of gaps. Both the list on the
 * panel and the advice under it are derived from the gaps that remain.
 */
import { Redirect, useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { showErrorToast } from '@/components/overlays/toast';
import { CONTROL_CENTRE_HOME_HREF } from '@/lib/landing/routes';
import {
  getStoreMigrationStatus,
  resolveWorkspaceLanding,
  type StoreMigrationStatus,
} from '@/services/session/landing';
import { outletOpenFailure } from '@/services/session/outlet-entry';
import { useAuthStore } from '@/stores/auth-store';
import { succeedOutletLaunch } from '@/stores/outlet-launch-store';
import type { SelectedStore } from '@/stores/session-state';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { CentredPanel } from './CentredPanel';

/**
 * Each flag is a field of the migration status, and the order here is the order on the screen. The
 * `satisfies` clause makes the compiler refuse a flag that the status doesn't have, while `as
 * const` keeps the exact types. `holdsTeam` affects the advice alone, not whether a gap is listed.
 */
const GAPS = [
  { flag: 'missingPlatformCategory', label: 'The kind of business', holdsTeam: true },
  { flag: 'missingStorePhone', label: 'The store’s phone number', holdsTeam: true },
  { flag: 'missingOwnerLastName', label: 'Your last name', holdsTeam: false },
] as const satisfies readonly { flag: keyof StoreMigrationStatus; label: string; holdsTeam: boolean }[];

type Gap = (typeof GAPS)[number];

/** Tells an owner what their outlet still lacks. Nothing of it can be entered here, so it doesn't keep them from selling. */
export function OwnerSetupScreen() {
  const store = useAuthStore((state) => state.selectedStore);
  const isLoading = useAuthStore((state) => state.isLoading);
  // The launch that led here has arrived.
  useEffect(() => succeedOutletLaunch(), []);
  // SetupGaps gets the store as a prop, so its hooks can count on one being there.
  if (store) return <SetupGaps store={store} />;
  return isLoading ? null : <Redirect href={CONTROL_CENTRE_HOME_HREF} />;
}

function SetupGaps({ store }: { store: SelectedStore }) {
  const colors = useThemeColor();
  const router = useRouter();
  const gaps = useGaps(store);
  // The landing is worked out on the tap, not on arrival. If that fails, a toast says why and the
  // owner stays here.
  const goOn = () =>
    resolveWorkspaceLanding(store.id).then(router.replace, (error) => showErrorToast(outletOpenFailure(error).message));

  // An empty list isn't null: the panel then shows its title and both buttons, without the list
  // and the advice.
  if (!gaps) return null;
  return (
    <CentredPanel icon="construct-outline" title={`Setup of ${store.name ?? 'your store'}`}>
      {gaps.length > 0 ? (
        <>
          <Text style={[styles.text, { color: colors.neutral }]}>Still missing:</Text>
          <View role="list">
            {gaps.map(({ label }) => (
              <Text key={label} role="listitem" style={[styles.text, styles.gap, { color: colors.neutralStrong }]}>
                {label}
              </Text>
            ))}
          </View>
          <Text style={[styles.text, { color: colors.neutral }]}>{adviceFor(gaps)}</Text>
        </>
      ) : null}
      <Button size="lg" title="Continue to the store" onPress={() => void goOn()} style={styles.continue} />
      <Button variant="ghost" title="Choose another store" onPress={() => router.replace(CONTROL_CENTRE_HOME_HREF)} />
    </CentredPanel>
  );
}

/** Null until they are known. */
function useGaps(store: SelectedStore): Gap[] | null {
  const user = useAuthStore((state) => state.user);
  const [gaps, setGaps] = useState<Gap[] | null>(null);
  useEffect(() => {
    // Without a user nothing is asked and the gaps stay null; the effect runs again when the user
    // or the store changes.
    if (!user) return;
    // The way here has just taken the outlet's record from the server.
    getStoreMigrationStatus(store.id, user.id, user, store, { storeFetched: true }).then(
      (status) => setGaps(GAPS.filter(({ flag }) => status[flag])),
      (error) => {
        console.warn('[OwnerSetup] What is missing could not be read', error);
        // A failed read counts as no gaps, because null would leave the screen blank, with no
        // button to go on.
        setGaps([]);
      },
    );
  }, [store, user]);
  return gaps;
}

function adviceFor(gaps: readonly Gap[]): string {
  // One gap that holds the team is enough. A missing phone number gives the first text; a missing
  // last name alone gives the second.
  const meanwhile = gaps.some(({ holdsTeam }) => holdsTeam)
    ? 'You can work in the store meanwhile, but your team is asked to wait when they sign in.'
    : 'You and your team can work in the store meanwhile.';
  return `This version of Vesk POS can’t add that: ask Vesk support to do it. ${meanwhile}`;
}

const styles = StyleSheet.create({
  text: { fontSize: FONT_SIZE.md, fontWeight: '400', lineHeight: 24, textAlign: 'center' },
  gap: { fontWeight: '600' },
  continue: { minWidth: 220, marginTop: 12 },
});
