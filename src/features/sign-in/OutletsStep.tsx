/*
 * Shows what follows a sign-in: an outlet being opened, the wait for the list, or the list itself.
 * The first two come from different stores, the opener's and the flow's, and an opening takes
 * precedence over loading.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '@/components/kit';
import { OpeningPanel } from './outlets/OpeningPanel';
import { OutletTile } from './outlets/OutletTile';
import { StepHeading } from './StepHeading';
import type { SignInFlow } from './sign-in-flow';
import { WaitingView } from './WaitingView';

/** The person is signed in. Their only outlet opens by itself; the list shows when that didn't work out. */
export function OutletsStep({ flow }: { flow: SignInFlow }) {
  // Null and empty differ: null gives the message about loading and a button to try again, an
  // empty list gives the usual heading with no tiles.
  const outlets = useStore(flow.store, (state) => state.outlets);
  const isRouting = useStore(flow.store, (state) => state.isRouting);
  const opening = useStore(flow.opener.store, (state) => state.opening);
  if (opening) {
    // The logo is looked up in the list by id. It is null when there is no list, the outlet isn't
    // in it or it has no logo.
    const logoUrl = outlets?.find(({ id }) => id === opening.storeId)?.logoUrl ?? null;
    return <OpeningPanel opening={opening} logoUrl={logoUrl} onCancel={flow.opener.cancel} />;
  }
  if (isRouting) {
    return <WaitingView text="Loading your stores…" />;
  }
  // Signing out is offered here in both cases, so a list that failed to load doesn't trap anyone.
  return (
    <View style={styles.list}>
      <StepHeading
        title="Your stores"
        subtitle={outlets ? 'Tap one to open it.' : 'They could not be loaded. Is this device online?'}
      />
      {outlets?.map((outlet) => (
        <OutletTile key={outlet.id} outlet={outlet} onPress={() => void flow.enter(outlet)} />
      ))}
      {outlets ? null : <Button fullWidth size="lg" title="Try again" onPress={() => void flow.reloadOutlets()} />}
      <Button variant="ghost" title="Sign out" onPress={() => void flow.signOut()} />
    </View>
  );
}

const styles = StyleSheet.create({
  list: { gap: 12 },
});
