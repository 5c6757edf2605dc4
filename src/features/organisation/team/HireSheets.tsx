/*
 * Three sheets put a person into an organisation or into one of its outlets. The hire and invite
 * sheets share a person form and a busy wrapper, and whether the form has found an existing user
 * decides between sending a user id and sending new details. The assign sheet starts from a known
 * person and asks only for an outlet. In each, a press checks the input, then makes the server
 * call, confirms with an alert and hands control back through onDone. A failed call ends in an
 * alert instead.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button, Sheet } from '@/components/kit';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { showAlert } from '@/components/overlays/alerts';
import { usePlace } from '@/components/place';
import { offerRestore } from '@/components/staff/earlier-member';
import { PersonFields } from '@/components/staff/PersonFields';
import { type PersonForm, usePersonForm } from '@/components/staff/use-person-form';
import { TEAM_MEMBER_ROLE_KEY } from '@/lib/access/job-roles';
import { newHireProblem } from '@/lib/staff/new-person';
import { messageOr } from '@/lib/values/error-message';
import { hireMerchantTeamMember } from '@/services/catalog/business-api-service';
import { staffService } from '@/services/session/staff';

interface SheetProps {
  onClose(): void;
  /**
   * Follows a successful call; the team screen answers it by closing the sheet and reading the
   * team again.
   */
  onDone(): void;
}

function useHireForm() {
  const form = usePersonForm(usePlace().countryCode);
  const [isBusy, setIsBusy] = useState(false);
  // Turns a rejected work into an alert, with other as the text when the error brings none.
  // Callers can therefore drop the promise with void, and the busy state is cleared on both
  // outcomes.
  const run = async (work: () => Promise<void>, title: string, other: string) => {
    if (isBusy) return;
    setIsBusy(true);
    try {
      await work();
    } catch (error) {
      showAlert(title, messageOr(error, other));
    } finally {
      setIsBusy(false);
    }
  };
  return { form, isBusy, run };
}

/** Somebody new, as the calls take them; null when something is missing, which was said. */
function newPersonOf({ person, e164 }: PersonForm) {
  // Callers must stop on null without another alert, because the problem has already been shown
  // here.
  const problem = newHireProblem(person);
  if (problem) {
    showAlert(problem.title, problem.message);
    return null;
  }
  // Only the names are trimmed. The passcode goes as typed, and the phone is the form's e164
  // value, not a field of person.
  const { firstName, lastName, passcode } = person;
  return { firstName: firstName.trim(), lastName: lastName.trim(), phone: e164, passcode };
}

export function HireSheet({ merchantId, onClose, onDone }: SheetProps & { merchantId: string }) {
  const { form, isBusy, run } = useHireForm();
  const hire = () => {
    // A found user is sent by id alone, so new-person checks don't apply to them.
    const person = form.found ? { userId: form.found.id } : newPersonOf(form);
    if (!person) return;
    const add = async () => {
      await hireMerchantTeamMember(merchantId, person);
      showAlert(
        'Added to organisation',
        form.found
          ? 'They are Unassigned until a manager assigns them to a shop.'
          : 'They can sign in and wait until you assign them to a shop.',
      );
      // Reached only when the hire went through: a rejection skips both the alert and this call,
      // so the sheet stays open with what was typed.
      onDone();
    };
    void run(add, 'Could not add', 'Could not add this person to the organisation.');
  };
  // While a call runs, onClose is swapped for an empty function, so the sheet can't disappear
  // before the outcome is known.
  return (
    <Sheet visible scroll title="Hire to organisation" onClose={isBusy ? () => {} : onClose}>
      <PersonFields
        form={form}
        disabled={isBusy}
        whenNew="They can sign in, and wait until you assign them to a shop."
        whenKnown="They are Unassigned until a manager assigns them to a shop."
      >
        <Button title="Add to organisation" loading={isBusy} onPress={hire} />
      </PersonFields>
    </Sheet>
  );
}

interface InviteSheetProps extends SheetProps {
  outlets: readonly { id: string; name: string }[];
  /** The outlet whose page it was opened from. */
  outletId: string | null;
}

export function InviteSheet({ outlets, outletId: start, onClose, onDone }: InviteSheetProps) {
  const { form, isBusy, run } = useHireForm();
  // The outlet it was opened from wins, then a sole outlet. With a null start and two outlets
  // nothing is chosen, and the press asks for one. The start value is read on mount only.
  const [outletId, setOutletId] = useState(start ?? (outlets.length === 1 ? outlets[0]?.id : null));
  const invite = () => {
    if (!outletId) return showAlert('Pick an outlet', 'Choose which outlet this person joins.');
    const { found } = form;
    const person = found ? null : newPersonOf(form);
    // Both empty means that newPersonOf refused the details.
    if (!found && !person) return;
    const join = async () => {
      if (found) {
        // An existing user has to accept first, whereas a new person is created on the outlet's
        // team straight away.
        await staffService.sendInvitation(outletId, { userId: found.id, role: TEAM_MEMBER_ROLE_KEY });
        showAlert('Invitation sent', 'They join this store’s team as Team member. Assign a job after they accept.');
      } else if (person) {
        await staffService.createMember(outletId, { ...person, role: TEAM_MEMBER_ROLE_KEY });
        showAlert('Staff added', 'They are on this store’s team as Team member. Assign a job from their profile.');
      }
      onDone();
    };
    const add = () =>
      join().catch(async (error: unknown) => {
        // A true answer from offerRestore counts as handled, so no failure alert follows; it was
        // given onDone for that case. Otherwise the same error goes on to run, which shows it.
        if (!(await offerRestore(error, outletId, onDone))) throw error;
      });
    void run(add, 'Invite failed', 'Could not complete invite.');
  };
  return (
    <Sheet visible scroll title="Invite to outlet" onClose={isBusy ? () => {} : onClose}>
      <View style={styles.column}>
        <OutletChoice outlets={outlets} outletId={outletId ?? null} onChoose={setOutletId} />
        <PersonFields
          form={form}
          disabled={isBusy}
          whenNew="They join as Team member. Assign a job from their profile."
          whenKnown="They join as Team member. Assign a job after they accept."
        >
          <Button title={form.found ? 'Send invitation' : 'Add to outlet'} loading={isBusy} onPress={invite} />
        </PersonFields>
      </View>
    </Sheet>
  );
}

interface OutletChoiceProps {
  outlets: readonly { id: string; name: string }[];
  outletId: string | null;
  onChoose(id: string): void;
}

/**
 * Holds no choice of its own: the sheet that draws it owns outletId, and null leaves each row
 * unchecked.
 */
const OutletChoice = ({ outlets, outletId, onChoose }: OutletChoiceProps) => (
  <View style={styles.choices}>
    <SectionHeading level={3}>Outlet</SectionHeading>
    <RadioRows label="Outlet">
      {outlets.map(({ id, name }) => (
        <RadioRow key={id} label={name} checked={id === outletId} onPress={() => onChoose(id)} />
      ))}
    </RadioRows>
  </View>
);

interface AssignSheetProps extends SheetProps {
  outlets: readonly { id: string; name: string }[];
  person: { userId: string; name: string };
}

/** Somebody who waits is invited to a shop, and joins it once they accept. */
export function AssignToOutletSheet({ outlets, person, onClose, onDone }: AssignSheetProps) {
  const [outletId, setOutletId] = useState<string | null>(outlets.length === 1 ? (outlets[0]?.id ?? null) : null);
  const [isBusy, setIsBusy] = useState(false);
  const invite = async (storeId: string) => {
    try {
      await staffService.sendInvitation(storeId, { userId: person.userId, role: TEAM_MEMBER_ROLE_KEY });
    } catch (error) {
      // Returning here skips the invitation alert and the onDone below, since no invitation was
      // sent and offerRestore already holds onDone.
      if (await offerRestore(error, storeId, onDone)) return;
      throw error;
    }
    showAlert('Invitation sent', 'They join this store’s team as Team member. Assign a job after they accept.');
    onDone();
  };
  const assign = async () => {
    if (!outletId) return showAlert('Pick an outlet', 'Choose which outlet this person joins.');
    setIsBusy(true);
    // The error is turned into an alert here, so the line that clears the busy state is still
    // reached after a refusal.
    await invite(outletId).catch((error: unknown) =>
      showAlert('Invite failed', messageOr(error, 'Could not complete invite.')),
    );
    setIsBusy(false);
  };
  return (
    <Sheet
      visible
      scroll
      title={`Assign ${person.name} to an outlet`}
      onClose={isBusy ? () => {} : onClose}
      footer={<Button title="Send invitation" loading={isBusy} onPress={() => void assign()} style={styles.foot} />}
    >
      <OutletChoice outlets={outlets} outletId={outletId} onChoose={setOutletId} />
    </Sheet>
  );
}

const styles = StyleSheet.create({ column: { gap: 16 }, choices: { gap: 8 }, foot: { marginTop: 16 } });
