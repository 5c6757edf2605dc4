/*
 * Lists the signed-in user's pending invitations and lets each be accepted or declined while
 * online. Every card runs its own answer: declining starts at once, accepting first opens a sheet
 * for the passcode. When an answer is through, the card has the screen load the list again, so the
 * screen itself keeps no record of what was answered.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useServerData } from '@/components/data';
import { Banner, Button, Card, EmptyState, FormScreenLayout, StatusBadge } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { jobLabel } from '@/lib/access/job-roles';
import { type MyInvitation, staffService } from '@/services/session/staff';
import { useAuthStore } from '@/stores/auth-store';
import { AcceptSheet } from './AcceptSheet';
import { type Acceptance, accept, decline } from './answer-invitation';
import { expiryText, inviterNameOf, outletNameOf } from './invitation-texts';

export function InvitationsScreen() {
  const userId = useAuthStore((state) => state.user?.id);
  const { isOnline } = useNetworkStatus();
  // The key carries the user id, so another user's list isn't shown after a change of account;
  // without a user it is null.
  const invitations = useServerData(userId ? `invitations:${userId}` : null, () =>
    staffService.fetchMyInvitationsFromApi('pending'),
  );
  return (
    <FormScreenLayout
      title="Invitations"
      subtitle="Stores that would like you on their team"
      onBack={useSafeBackHandler()}
      contentStyle={styles.list}
    >
      {isOnline ? null : (
        <Banner tone="warning" title="You're offline">
          Reconnect to the internet to accept or decline.
        </Banner>
      )}
      <Loaded from={invitations} what="your invitations">
        {(list) =>
          list.length === 0 ? (
            <EmptyState
              icon="mail-open-outline"
              title="No invitations"
              description="When a store invites you, it shows here."
              actionLabel="Check again"
              onAction={invitations.retry}
            />
          ) : (
            list.map((one) => (
              <InvitationCard key={one.id} invitation={one} isOnline={isOnline} onAnswered={invitations.retry} />
            ))
          )
        }
      </Loaded>
    </FormScreenLayout>
  );
}

interface InvitationCardProps {
  invitation: MyInvitation;
  isOnline: boolean;
  /**
   * Called after either answer, and wired to the reload of the list.
   */
  onAnswered(): void;
}

/**
 * Draws one invitation and holds the state of answering it, so a running answer blocks the buttons
 * of this card and leaves the others usable.
 */
function InvitationCard({ invitation, isOnline, onAnswered }: InvitationCardProps) {
  const [isAsking, setIsAsking] = useState(false);
  // Holds which answer is running rather than a plain flag: both buttons are disabled by it, but
  // only the pressed one shows the spinner.
  const [running, setRunning] = useState<'accept' | 'decline' | null>(null);
  // Takes a promise that has already been started by the caller, so the work begins before the
  // state is set. The buttons are released and the list is reloaded only once it resolves.
  const run = async (action: 'accept' | 'decline', work: Promise<void>) => {
    setRunning(action);
    await work;
    setRunning(null);
    onAnswered();
  };
  const close = () => setIsAsking(false);
  // `close` is handed on to `accept`, because the sheet stays open and busy while the answer runs;
  // closing it isn't tied to `run` coming to its end.
  const confirm = (answer: Acceptance) => run('accept', accept(invitation, answer, close));
  // Being offline disables the two buttons on the card. A sheet that is already open goes by
  // `running` alone.
  const isDisabled = running !== null || !isOnline;
  return (
    <Card style={styles.card}>
      <Label role="heading" aria-level={2} variant="lg">
        {outletNameOf(invitation)}
      </Label>
      <Hint>Invited by {inviterNameOf(invitation)}</Hint>
      <View style={styles.line}>
        <Hint>Role:</Hint>
        <StatusBadge tone="primary" label={jobLabel(invitation.role)} />
        {invitation.expiresAt ? (
          <Hint style={styles.expiry}>{expiryText(invitation.expiresAt, Date.now())}</Hint>
        ) : null}
      </View>
      <View style={styles.line}>
        <Button
          title="Decline"
          accessibilityLabel="Decline invitation"
          variant="outline"
          disabled={isDisabled}
          loading={running === 'decline'}
          onPress={() => run('decline', decline(invitation))}
          style={styles.half}
        />
        <Button
          title="Accept"
          accessibilityLabel="Accept invitation"
          disabled={isDisabled}
          loading={running === 'accept'}
          onPress={() => setIsAsking(true)}
          style={styles.half}
        />
      </View>
      {isAsking ? (
        <AcceptSheet
          outletName={outletNameOf(invitation)}
          isBusy={running !== null}
          onAccept={confirm}
          onClose={close}
        />
      ) : null}
    </Card>
  );
}

const styles = StyleSheet.create({
  list: { gap: 12 },
  card: { gap: 8 },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  expiry: { marginLeft: 'auto' },
  half: { flexGrow: 1, flexBasis: 120, marginTop: 4 },
});
