/*
 * Shows one team member with the actions the signed-in user may take on them. `useRightsOver`
 * turns permissions, job and status into one flag for each button, and a button without its right
 * isn't drawn at all, while being offline only disables it. Most presses go straight to the shared
 * `actions` or to the caller. Suspending takes a longer path: notes are gathered first, then a
 * sheet shows them and asks for a reason, and only its own button suspends.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Button, Sheet, StatusBadge, TextField } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { SheetActions } from '@/components/kit/SheetActions';
import { Hint } from '@/components/kit/Words';
import { DetailCard } from '@/components/split';
import { InfoRow } from '@/components/staff/InfoRow';
import { useUncountedCash } from '@/components/staff/use-uncounted-cash';
import { isSalesRepJob, jobWithPacksLabel } from '@/lib/access/job-roles';
import {
  mayManageMember,
  staffMemberCanSuspendAccess,
  staffMemberCanUnsuspendAccess,
} from '@/lib/access/suspend-rules';
import { staffStatusBadgeLabel, staffStatusBadgeTone } from '@/lib/staff/team-list';
import type { StaffMember } from '@/services/session/staff';
import { useAuthStore } from '@/stores/auth-store';
import type { MemberActions } from './use-member-actions';

interface MemberDetailProps {
  member: StaffMember;
  /**
   * Also says whether the device is online and whether a removal is being prepared, which the
   * buttons here follow.
   */
  actions: MemberActions;
  onChangeJob(): void;
}

export function MemberDetail({ member, actions, onChangeJob }: MemberDetailProps) {
  const { status, role, displayName } = member;
  const may = useRightsOver(member);
  const readUncountedCash = useUncountedCash(member.storeId);
  // Only for the suspend button; the remove button takes its loading state from
  // `actions.isAsking`.
  const [isAsking, setIsAsking] = useState(false);
  /** What to know before their access is suspended, once that is asked for. */
  const [suspendNotes, setSuspendNotes] = useState<readonly (string | null)[] | null>(null);
  // Gathers both notes before the sheet opens, so that it doesn't appear without them. What opens
  // the sheet is the array, not its content: `[null, null]` is still truthy, so the sheet comes
  // up, and `filter(Boolean).join(' ')` makes an empty note of it. With `['A', null]` the note is
  // "A".
  const askSuspend = async () => {
    setIsAsking(true);
    setSuspendNotes([await readUncountedCash(member), actions.asAdministrator(member)]);
    setIsAsking(false);
  };
  return (
    <DetailCard>
      <View style={styles.column}>
        <AvatarListRow
          variant="inset"
          compactHorizontal
          title={displayName}
          subtitle={`@${member.username}`}
          titleBadge={member.orgRole === 'admin' ? 'Admin' : undefined}
          avatarSeed={member.userId}
        />
        <StatusBadge label={staffStatusBadgeLabel(status)} tone={staffStatusBadgeTone(status)} />
        {may.unsuspend && member.suspensionReason ? (
          <InfoRow icon="information-circle-outline" label="Reason" value={member.suspensionReason} />
        ) : null}
        <InfoRow icon="briefcase-outline" label="Job" value={jobWithPacksLabel(role, member.packs)} />
        <InfoRow icon="call-outline" label="Phone" value={member.phone || 'None'} />
        {member.email ? <InfoRow icon="mail-outline" label="Email" value={member.email} /> : null}
        <View style={styles.actions}>
          {may.changeJob ? <Button title="Change job" disabled={!actions.isOnline} onPress={onChangeJob} /> : null}
          {may.unsuspend ? (
            <Button
              title="Give access back"
              disabled={!actions.isOnline}
              onPress={() => void actions.unsuspend(member)}
            />
          ) : null}
          {may.settleVan ? (
            <Button
              title="Settle van"
              variant="outline"
              disabled={!actions.isOnline}
              onPress={() => actions.settleVan(member)}
            />
          ) : null}
          {may.restore ? (
            <Button
              title="Restore"
              disabled={!actions.isOnline}
              onPress={() =>
                actions.askRestore({
                  memberId: member.memberId,
                  message: `${displayName} comes back in their old job.`,
                })
              }
            />
          ) : null}
          {may.suspend ? (
            <Button
              title="Suspend access"
              variant="outline"
              disabled={!actions.isOnline}
              loading={isAsking}
              onPress={() => void askSuspend()}
            />
          ) : null}
          {may.remove ? (
            <Button
              title="Remove"
              variant="caution"
              disabled={!actions.isOnline}
              loading={actions.isAsking}
              onPress={() => void actions.askRemove(member)}
            />
          ) : null}
        </View>
      </View>
      {suspendNotes ? (
        <SuspendSheet
          name={displayName}
          note={suspendNotes.filter(Boolean).join(' ')}
          onClose={() => setSuspendNotes(null)}
          onSuspend={(reason) => actions.suspend(member, reason)}
        />
      ) : null}
    </DetailCard>
  );
}

/** As the server decides it, so that nothing is offered that it refuses. */
function useRightsOver(member: StaffMember) {
  // Asked for the member's own store, which need not be the one that is open.
  const { can, gateRole } = usePermission(member.storeId);
  // Null when nobody is signed in.
  const actorUserId = useAuthStore(({ user }) => user?.id ?? null);
  const canRemoveStaff = can('staff', 'delete');
  // The three imported rules get the same actor, so they judge by the same permissions.
  const actor = { canRemoveStaff, gateRole, actorUserId };
  const isSelf = member.userId === actorUserId;
  // Needed for changing a job, removing and restoring, each together with a permission and a
  // status. Settling a van doesn't ask for it.
  const mayManage = mayManageMember(actor, member);
  const isOn = member.status === 'active';
  // The status decides which flags can be true together. An active member can have `changeJob` and
  // `remove`, a revoked one `restore` but neither of those. A suspended sales rep can have
  // `remove` and `settleVan`, but no `changeJob` until they are active again. Suspending and
  // giving access back are left wholly to the imported rules.
  return {
    changeJob: isOn && mayManage && can('staff', 'update'),
    remove: member.status !== 'revoked' && mayManage && canRemoveStaff,
    restore: member.status === 'revoked' && mayManage && can('staff', 'update'),
    // Anybody else's is settled on the way to another job, or out. The suspended one still has the shop's goods and cash.
    settleVan: member.status === 'suspended' && isSalesRepJob(member.role) && can('agents', 'settle'),
    suspend: staffMemberCanSuspendAccess(actor, member, isSelf),
    unsuspend: staffMemberCanUnsuspendAccess(actor, member),
  };
}

interface SuspendSheetProps {
  name: string;
  /**
   * Empty when there is nothing to know beforehand; the hint is then left out.
   */
  note: string;
  onClose(): void;
  /**
   * Gets the reason just as typed, so an empty string when none was given. The sheet waits for the
   * promise before it closes.
   */
  onSuspend(reason: string): Promise<void>;
}

/**
 * Mounted only while the notes are set, which is why `visible` is fixed. Closing unmounts it, so a
 * reason typed and then cancelled is gone the next time it opens.
 */
function SuspendSheet({ name, note, onClose, onSuspend }: SuspendSheetProps) {
  const [reason, setReason] = useState('');
  const [isBusy, setIsBusy] = useState(false);
  // Closes only after `onSuspend` has resolved, and the button shows loading until then. `isBusy`
  // isn't set back here, because `onClose` clears the notes in the parent and this state goes with
  // the sheet.
  const suspend = async () => {
    setIsBusy(true);
    await onSuspend(reason);
    onClose();
  };
  return (
    <Sheet
      visible
      scroll
      title={`Suspend ${name}?`}
      onClose={onClose}
      footer={
        <SheetActions
          title="Suspend"
          variant="danger"
          loading={isBusy}
          onPress={() => void suspend()}
          onCancel={onClose}
        />
      }
    >
      {note ? <Hint style={styles.note}>{note}</Hint> : null}
      <TextField label="Reason (optional)" value={reason} onChangeText={setReason} />
      <Hint style={styles.below}>They read it on their phone.</Hint>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  column: { gap: 16 },
  note: { marginBottom: 12 },
  below: { marginTop: 4 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
});
