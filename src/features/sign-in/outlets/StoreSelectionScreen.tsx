/*
 * Lets somebody choose the outlet to work in and shows what follows from the choice. One selection
 * flow, kept for as long as the screen is mounted, holds the state and does the work; the
 * components read its stores and hand taps back to it. The body is the notice of a finished
 * download, the progress of an opening, or the list of outlets. The passcode dialog is mounted
 * beside whichever of them is shown. The flow starts in an effect and is disposed of when the
 * screen goes.
 */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { ChangePasscodeModal } from '@/components/account/ChangePasscodeModal';
import { leaveSession } from '@/components/account/sign-out';
import { AppSafeAreaView } from '@/components/base/AppSafeAreaView';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { Banner, Button, EmptyState } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { confirm } from '@/components/overlays/alerts';
import { SIGN_IN_ROUTE } from '@/services/api/session-expiry';
import { useAuthStore } from '@/stores/auth-store';
import { FORM_SCREEN_DEFAULT_MAX_WIDTH } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { WaitingView } from '../WaitingView';
import { EmptyOutlets } from './EmptyOutlets';
import { OpeningPanel } from './OpeningPanel';
import { OutletsHeader } from './OutletsHeader';
import { OutletTile } from './OutletTile';
import { createSelectionFlow, type SelectionFlow, type SelectionVariant, type SnapshotNotice } from './selection-flow';

const VARIANTS: readonly string[] = ['login', 'switch', 'onboarding'];
/**
 * Route parameters are free text. A missing or unknown variant fails this test and counts as none,
 * so the flow doesn't get a word it can't handle.
 */
const isVariant = (text: string | undefined): text is SelectionVariant => VARIANTS.includes(text ?? '');

type Params = { variant?: string; focus?: string; targetStoreId?: string };

export function StoreSelectionScreen({ variant: fixedVariant }: { variant?: SelectionVariant }) {
  const router = useRouter();
  const params = useLocalSearchParams<Params>();
  // The prop wins over the route, so a caller that fixes the variant can't be overruled by a
  // parameter.
  const variant = fixedVariant ?? (isVariant(params.variant) ? params.variant : undefined);
  // The state initialiser keeps one flow across renders. A variant or focus that changes later
  // doesn't reach it, although the list below does see the new variant.
  const [flow] = useState(() => createSelectionFlow(router, { variant, focus: params.focus }));
  // `passcodeToChange` is the passcode itself, not a flag. Any value but null opens the dialog and
  // also fills in the current passcode, which the dialog therefore needn't ask for.
  const { notice, passcodeToChange } = useStore(flow.store);
  const opening = useStore(flow.opener.store, (state) => state.opening);
  const colors = useThemeColor();

  // The start isn't awaited, since its progress shows through the flow's store. `dispose` is
  // passed on without its object, as is the opener's `cancel` below, so neither may rely on
  // `this`.
  useEffect(() => {
    void flow.start();
    return flow.dispose;
  }, [flow]);

  // The notice is tested before the opening. If both are set, the finished download is what shows.
  return (
    <AppSafeAreaView style={[styles.screen, { backgroundColor: colors.backgroundSoft }]}>
      {notice ? (
        <ReadyPanel notice={notice} />
      ) : opening ? (
        <View style={styles.column}>
          <OpeningPanel opening={opening} logoUrl={null} onCancel={flow.opener.cancel} />
        </View>
      ) : (
        <OutletList flow={flow} variant={variant} targetStoreId={params.targetStoreId} />
      )}
      <ChangePasscodeModal
        hideCurrentPasscode
        visible={passcodeToChange !== null}
        currentPasscode={passcodeToChange}
        onClose={() => void flow.keepPasscode()}
        onSuccess={() => void flow.finishPasscodeRotation()}
      />
    </AppSafeAreaView>
  );
}

interface OutletListProps {
  flow: SelectionFlow;
  variant?: SelectionVariant;
  /** The outlet that a message came from. */
  targetStoreId?: string;
}

function OutletList({ flow, variant, targetStoreId }: OutletListProps) {
  const { push, replace } = useRouter();
  const goBack = useSafeBackHandler();
  // `chosenId` is the outlet whose opening is under way. While it is set, the tiles, the
  // invitations button in the header and the footer's button are disabled, and the chosen tile
  // alone shows as busy.
  const { outlets, isLoading, chosenId, loadError, pendingInvitations } = useStore(flow.store);
  // This is the outlet that is open now. A tile can be the open one, the one a message meant and
  // the chosen one at once, as the three ids are compared separately.
  const openId = useAuthStore((state) => state.currentStoreId);
  // Somebody can stand here before they have a session, when their passcode opens several outlets
  // and they still have to choose. The footer then leads back to sign-in instead of signing out.
  const isSignedIn = useAuthStore((state) => state.isAuthenticated);

  const handleLogout = async () => {
    const isSure = await confirm('Sign Out', 'Are you sure you want to sign out?', {
      confirmText: 'Sign Out',
      destructive: true,
    });
    if (isSure) await leaveSession();
  };

  // The hooks stay above this return, because React needs the same ones in each render.
  if (isLoading) return <WaitingView text="Loading your stores…" />;
  const isEmpty = outlets.length === 0;
  // After a failed load an empty list is headed 'Your stores'. 'No Stores Found' would claim
  // something that isn't known.
  const heading = isEmpty
    ? { title: loadError ? 'Your stores' : variant === 'switch' ? 'No Stores Available' : 'No Stores Found' }
    : { title: variant === 'switch' ? 'Switch store' : 'Choose a store', subtitle: 'Tap the one you work in now.' };
  // A load error appears as a banner above the outlets that could be listed, or as an empty state
  // with 'Try again' when there are none. Back is offered when switching or when the list is
  // empty, and the footer in exactly the other cases, so there is one or the other. The header
  // drops its invitations button for an empty list, because `EmptyOutlets` gets the count itself.
  return (
    <FlatList
      data={outlets}
      keyboardShouldPersistTaps="handled"
      keyExtractor={({ id }) => id}
      contentContainerStyle={[styles.column, styles.list]}
      ListHeaderComponent={
        <View style={styles.header}>
          <OutletsHeader {...heading} onBack={variant === 'switch' || isEmpty ? goBack : undefined} />
          {loadError && !isEmpty ? <Banner tone="warning">{loadError}</Banner> : null}
          {pendingInvitations > 0 && !isEmpty ? (
            <Button
              variant="outline"
              title={`View Invitations (${pendingInvitations})`}
              disabled={chosenId !== null}
              onPress={() => push('/invitations')}
            />
          ) : null}
        </View>
      }
      renderItem={({ item }) => (
        <OutletTile
          outlet={item}
          isOpen={item.id === openId}
          isMeant={item.id === targetStoreId}
          disabled={chosenId !== null}
          isBusy={item.id === chosenId}
          onPress={() => void flow.handleSelectStore(item)}
        />
      )}
      ListEmptyComponent={
        loadError ? (
          <EmptyState
            icon="cloud-offline-outline"
            title="Your stores could not be loaded"
            actionLabel="Try again"
            onAction={() => void flow.load()}
          />
        ) : (
          <EmptyOutlets
            variant={variant}
            pendingInvitations={pendingInvitations}
            onSignOut={() => void handleLogout()}
          />
        )
      }
      ListFooterComponent={
        isEmpty || variant === 'switch' ? null : isSignedIn ? (
          <Button variant="ghost" title="Sign Out" disabled={chosenId !== null} onPress={() => void handleLogout()} />
        ) : (
          <Button
            variant="ghost"
            title="Back to sign-in"
            disabled={chosenId !== null}
            onPress={() => replace(SIGN_IN_ROUTE)}
          />
        )
      }
    />
  );
}

/** A download is done. The outlet opens by itself; the button is for those who have read enough. */
function ReadyPanel({ notice }: { notice: SnapshotNotice }) {
  const colors = useThemeColor();
  return (
    <View style={[styles.column, styles.ready]}>
      <Icon name="checkmark-circle" size={64} color={colors.success} />
      <Text role="heading" style={[styles.readyTitle, { color: colors.neutralStrong }]}>
        {notice.title}
      </Text>
      <Text style={[styles.text, styles.counts, { color: colors.neutral }]}>{notice.message}</Text>
      <Button size="lg" title={notice.ctaLabel} onPress={notice.onContinue} style={styles.continue} />
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  column: { flexGrow: 1, width: '100%', maxWidth: FORM_SCREEN_DEFAULT_MAX_WIDTH, alignSelf: 'center', padding: 16 },
  list: { gap: 12, paddingBottom: 32 },
  header: { gap: 8, marginBottom: 4 },
  text: { fontSize: FONT_SIZE.md, fontWeight: '400', lineHeight: 22, textAlign: 'center' },
  counts: { fontSize: FONT_SIZE.sm },
  ready: { alignItems: 'center', justifyContent: 'center', gap: 12 },
  readyTitle: { fontSize: FONT_SIZE.lg, fontWeight: '700', textAlign: 'center' },
  continue: { minWidth: 220, marginTop: 12 },
});
