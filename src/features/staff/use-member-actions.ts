/*
 * Carries out changes to a member's access and holds the question that may come before them. The
 * functions that ask put a question in state, the screen draws it, and confirming it hands the
 * work to `run`. Suspending, giving access back and cancelling an invitation go to `run` directly.
 * `run` closes the question, does the work, and then calls the callback for success or has the
 * list read again and reports the failure.
 */
import { useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { useVanUnsettledPrompt } from '@/components/field/use-van-unsettled-prompt';
import { showAlert } from '@/components/overlays/alerts';
import type { ConfirmModalProps } from '@/components/overlays/ConfirmModal';
import { restoreMember } from '@/components/staff/earlier-member';
import { useUncountedCash } from '@/components/staff/use-uncounted-cash';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { ApiError } from '@/lib/api/api-error';
import { type StaffMember, staffService } from '@/services/session/staff';

export interface RestoreQuestion {
  memberId: string;
  message: string;
}

interface ActionRules {
  storeId: string;
  /** The list is to be read anew. */
  onChanged(): void;
  /**
   * Called after a successful restore in place of `onChanged`. A failed one calls `onChanged`.
   */
  onRestored(): void;
}

/**
 * The two omitted properties are the same for every question and are added where the hook returns
 * it.
 */
type Question = Omit<ConfirmModalProps, 'visible' | 'onCancel'>;

/** What can be done to somebody on the team. Each asks first, and each is the server's to allow. */
export function useMemberActions({ storeId, onChanged, onRestored }: ActionRules) {
  const { isOnline } = useNetworkStatus();
  // There is room for one question, and a new one replaces the one before.
  const [question, setQuestion] = useState<Question | null>(null);
  const unsettled = useVanUnsettledPrompt(storeId);
  const readUncountedCash = useUncountedCash(storeId);
  const [isAsking, setIsAsking] = useState(false);
  const isOwner = usePermission(storeId).role === 'owner';
  /** An administrator runs the other outlets too, whatever becomes of their place here. */
  const asAdministrator = ({ orgRole }: StaffMember) => {
    if (orgRole !== 'admin') return null;
    // This chooses the wording only. The request to remove somebody is the same whoever makes it.
    return isOwner
      ? 'They also stop being an administrator. Giving access back doesn’t make them one again.'
      : 'They stay an administrator of the other outlets. Only the owner can end that.';
  };

  // The question closes before the work starts, so it cannot be confirmed a second time meanwhile.
  // Offline that is all that happens. `holder` is passed when removing somebody, whose unsettled
  // van may be what stands in the way.
  const run = async (work: () => Promise<unknown>, title: string, after: () => void, holder?: StaffMember) => {
    setQuestion(null);
    if (!isOnline) return;
    try {
      await work();
      after();
    } catch (error) {
      console.error('[UsersScreen]', title, error);
      // It may have been done all the same, or a colleague was first.
      onChanged();
      // When the prompt takes up the error it explains the matter itself, and a general alert on
      // top would be one too many.
      if (holder && unsettled.prompt(error, holder, title)) return;
      showAlert(title, error instanceof ApiError ? error.message : 'Something went wrong. Please try again.');
    }
  };

  return {
    isOnline,
    asAdministrator,
    /** For the screen to draw. */
    vanSheet: unsettled.sheet,
    settleVan: unsettled.settle,
    question: question && { ...question, visible: true, onCancel: () => setQuestion(null) },

    askRestore: ({ memberId, message }: RestoreQuestion) =>
      setQuestion({
        title: 'Restore existing member?',
        message,
        confirmText: 'Restore Member',
        icon: 'refresh-outline',
        // `run` reports failures of the work itself, so its promise can be dropped here.
        onConfirm: () => void run(() => restoreMember(storeId, memberId), 'Could not restore member', onRestored),
      }),

    /** While it is found out what has to be asked. */
    isAsking,

    // The cash is looked up first because its warning opens the message. `isAsking` covers the
    // wait, during which no new question is on screen yet.
    askRemove: async (member: StaffMember) => {
      setIsAsking(true);
      const uncounted = await readUncountedCash(member);
      setIsAsking(false);
      // Parts that don't apply become empty arrays, which `flat` drops, so no stray spaces are
      // left. With no uncounted cash and no administrator, `[[], 'Remove …', []]` joins to the one
      // sentence.
      setQuestion({
        title: 'Remove staff member',
        message: [
          uncounted ?? [],
          `Remove ${member.displayName} from your store? They will lose access for new work. Any unsynced sales they made before removal can still upload the next time their device connects (within 7 days).`,
          asAdministrator(member) ?? [],
        ]
          .flat()
          .join(' '),
        confirmText: 'Remove',
        confirmStyle: 'destructive',
        icon: 'trash-outline',
        onConfirm: () =>
          void run(
            () => staffService.removeMember(storeId, member.memberId),
            'Could not remove member',
            onChanged,
            member,
          ),
      });
    },

    // Sets no question here and expects the reason to be given already. One of spaces only is sent
    // as undefined.
    suspend: ({ memberId }: StaffMember, reason: string) =>
      run(
        () => staffService.suspendMember(storeId, memberId, reason.trim() || undefined),
        'Could not suspend access',
        onChanged,
      ),

    unsuspend: ({ memberId }: StaffMember) =>
      run(() => staffService.unsuspendMember(storeId, memberId), 'Could not give access back', onChanged),

    cancelInvitation: (invitationId: string) =>
      run(() => staffService.cancelInvitation(storeId, invitationId), 'Could not cancel the invitation', onChanged),
  };
}

/**
 * Derived from the hook, so the type follows whatever it returns.
 */
export type MemberActions = ReturnType<typeof useMemberActions>;
