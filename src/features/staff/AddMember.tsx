/*
 * Shows the form that brings a person into a store's team. When the person form has found
 * somebody, the button sends an invitation; otherwise it creates a member from what was typed.
 * Both paths hand their request to `run`, which keeps the busy state, tells the caller of success
 * and sorts failures: an earlier membership leads to the restore question, anything else to an
 * alert.
 */
import { useState } from 'react';
import { Button, FormScreenLayout } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { showAlert } from '@/components/overlays/alerts';
import { earlierMembership } from '@/components/staff/earlier-member';
import { PersonFields } from '@/components/staff/PersonFields';
import { type PersonForm, usePersonForm } from '@/components/staff/use-person-form';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { TEAM_MEMBER_ROLE_KEY } from '@/lib/access/job-roles';
import { ApiError } from '@/lib/api/api-error';
import { newMemberProblem } from '@/lib/staff/new-person';
import { staffService } from '@/services/session/staff';
import type { RestoreQuestion } from './use-member-actions';

interface AddMemberProps {
  storeId: string;
  countryCode: string | null | undefined;
  /** Somebody who was on this team before comes back by being restored. */
  onRestore(question: RestoreQuestion): void;
  /**
   * Called once the request has succeeded, whether it created a member or only sent an invitation.
   */
  onAdded(): void;
}

/** Everybody joins without a job; that is given to them once they are on the team. */
export function AddMember({ storeId, countryCode, onRestore, onAdded }: AddMemberProps) {
  const { isOnline } = useNetworkStatus();
  const form = usePersonForm(countryCode);
  const [isBusy, setIsBusy] = useState(false);

  const run = async (work: () => Promise<void>, failure: { title: string; other: string; question: string }) => {
    if (!isOnline || isBusy) return;
    setIsBusy(true);
    try {
      await work();
      // Reached only when `work` resolves; if it throws, control goes straight to the sorting
      // below.
      onAdded();
    } catch (error) {
      console.error('[UsersScreen] Could not add to the team', error);
      // An earlier membership comes before the alert, because it has a way forward. Otherwise an
      // `ApiError` shows its own message, while something like a `TypeError` shows the general
      // text in `failure.other`.
      const memberId = earlierMembership(error);
      if (memberId) onRestore({ memberId, message: failure.question });
      else showAlert(failure.title, error instanceof ApiError ? error.message : failure.other);
    } finally {
      // Runs after a failure too, so that the form and its button can be used again.
      setIsBusy(false);
    }
  };

  return (
    <FormScreenLayout
      title="Add team member"
      subtitle="Search by phone to add a store worker to this store’s team. They join as Team member. After they are on the team, assign a job from their profile."
      onBack={useSafeBackHandler()}
    >
      <PersonFields
        form={form}
        disabled={!isOnline || isBusy}
        repeatsPasscode
        whenNew="They join as Team member. Assign Manager, Cashier, Storekeeper, or Sales Rep after they are on the team. Van Inventory is only required when promoting to Sales Rep."
        whenKnown="They join as Team member. Assign a job after they accept."
      >
        {form.found ? (
          <Button title="Send Invitation" loading={isBusy} onPress={() => void invite(form, storeId, run)} />
        ) : (
          <Button title="Create & Add Member" loading={isBusy} onPress={() => void create(form, storeId, run)} />
        )}
      </PersonFields>
    </FormScreenLayout>
  );
}

/**
 * `create` and `invite` live outside the component, so they are handed its `run`. They differ in
 * the request they make and in the words for its failure.
 */
type Run = (work: () => Promise<void>, failure: { title: string; other: string; question: string }) => Promise<void>;

/**
 * Checks the form before `run`: a problem found here shows its alert without a request and without
 * the busy state.
 */
async function create({ person, e164 }: PersonForm, storeId: string, run: Run): Promise<void> {
  const problem = newMemberProblem(person);
  if (problem) return showAlert(problem.title, problem.message);
  const { firstName, lastName, passcode } = person;
  const add = async () => {
    const body = { firstName, lastName, phone: e164, passcode, role: TEAM_MEMBER_ROLE_KEY };
    const { reusedExistingUser } = await staffService.createMember(storeId, body);
    showAlert(
      'Success',
      reusedExistingUser
        ? 'Existing user added to this store successfully.'
        : 'Staff member created and added successfully.',
    );
  };
  // The name in the question is trimmed as a whole, so with an empty last name "Ama " becomes
  // "Ama".
  await run(add, {
    title: 'Failed',
    other: 'Something went wrong.',
    question: `${`${firstName} ${lastName}`.trim()} has previous membership in this store. Restore access now?`,
  });
}

async function invite({ found }: PersonForm, storeId: string, run: Run): Promise<void> {
  // The invitation button is drawn only when `found` is set; this check narrows the type for what
  // follows.
  if (!found) return;
  // `||` rather than `??`, so that an empty first name also falls back to the username.
  const name = found.firstName || found.username;
  const send = async () => {
    await staffService.sendInvitation(storeId, { userId: found.id, role: TEAM_MEMBER_ROLE_KEY });
    showAlert('Invitation sent', `${name} has been invited to this store’s team.`);
  };
  await run(send, {
    title: 'Could not send invitation',
    other: 'Something went wrong. Please try again.',
    question: `${name} has a previous membership in this store. Restore access now?`,
  });
}
