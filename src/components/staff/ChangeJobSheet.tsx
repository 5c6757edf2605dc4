/*
 * Reads a member's job from the server and lets it be changed and saved. The outer component does
 * the reading, and mounts the form once that is ready; the form then works on its own copy. A save
 * passes through `save`, which checks and asks, then `send`, which adds an id to a new van, then
 * `change`, which calls the server and reports the result to the parent. When the server wants a
 * van in use confirmed, the question leads back into `send` with the same van and a flag.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Loaded, useServerData } from '@/components/data';
import { useAttempt } from '@/components/data/use-attempt';
import { FieldStockAssignStep } from '@/components/field/FieldStockAssignStep';
import { useVanUnsettledPrompt } from '@/components/field/use-van-unsettled-prompt';
import { Button, Sheet } from '@/components/kit';
import { SheetActions } from '@/components/kit/SheetActions';
import { confirm, showAlert } from '@/components/overlays/alerts';
import { defaultJobAssignment, jobWithPacksLabel } from '@/lib/access/job-roles';
import { isOnline } from '@/lib/network';
import { choosesPlace, isJobChanged, settleSellsFrom } from '@/lib/staff/job-form';
import { changesSince } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import {
  type FieldStockAssignment,
  jobOf,
  type RolePackRecord,
  type RoleRecord,
  rolePackService,
  type StaffMember,
  staffService,
} from '@/services/session/staff';
import { isFieldStockConfirmError } from '@/services/stock/vans';
import { SellsFromFields } from './SellsFromFields';
import { StaffJobPicker } from './StaffJobPicker';
import { FLOOR_ELSEWHERE, useSellsFromPlaces } from './use-sells-from-places';
import { useUncountedCash } from './use-uncounted-cash';

interface ChangeJobSheetProps {
  storeId: string;
  /**
   * Null means that no roles or packs are read, and the form gets empty lists.
   */
  merchantId: string | null;
  member: Pick<StaffMember, 'memberId' | 'displayName'>;
  /** "role" or "job", as the screen calls it. */
  word: 'role' | 'job';
  onClose(): void;
  /**
   * Gets the member as they stand after the save, before the success message is shown.
   */
  onSaved(member: StaffMember): void;
}

/**
 * The packs here are those of the merchant. The ones this person holds are in `member.packs`.
 */
interface JobData {
  member: StaffMember;
  roles: RoleRecord[];
  packs: RolePackRecord[];
}

/** What a save sends replaces what the member has, so the form starts from what the server says they have. */
async function readJob(storeId: string, merchantId: string | null, memberId: string): Promise<JobData> {
  // The three reads run side by side, and one that fails fails the whole reading, so the form
  // doesn't start from half of the data.
  const [team, roles, packs] = await Promise.all([
    staffService.fetchMembersFromServer(storeId, { refreshLocal: false }),
    merchantId ? rolePackService.listRoles(merchantId) : [],
    merchantId ? rolePackService.listPacks(merchantId) : [],
  ]);
  const member = team.find((known) => known.memberId === memberId);
  if (!member) throw new Error('This person is no longer on the team.');
  return { member, roles, packs };
}

/** A member's job, with its packs, its van and the place they sell from. */
export function ChangeJobSheet(props: ChangeJobSheetProps) {
  const { storeId, merchantId, member, onClose } = props;
  const reading = useServerData(`job:${storeId}:${member.memberId}`, () =>
    readJob(storeId, merchantId, member.memberId),
  );
  // Held above the form, so that `close` here can heed a save that the form has started.
  const [isSaving, setIsSaving] = useState(false);
  const close = () => {
    if (!isSaving) onClose();
  };
  const title = `Change ${props.word} · ${member.displayName}`;
  if (reading.status !== 'ready') {
    return (
      <Sheet visible title={title} onClose={close}>
        <Loaded from={reading} what="this person's job">
          {() => null}
        </Loaded>
        <Button title="Cancel" variant="outline" onPress={close} />
      </Sheet>
    );
  }
  // A later reading, after a look at another screen say, doesn't undo what was chosen.
  return <JobForm {...props} title={title} start={reading.data} isSaving={isSaving} setIsSaving={setIsSaving} />;
}

interface JobFormProps extends ChangeJobSheetProps {
  title: string;
  start: JobData;
  isSaving: boolean;
  setIsSaving(isSaving: boolean): void;
}

/**
 * The form keeps raw choices in state and derives from them, on each render, what may be shown and
 * sent.
 */
function JobForm(props: JobFormProps) {
  const { storeId, merchantId, word, title, isSaving, setIsSaving, onClose, onSaved } = props;
  // No setter is taken: the first reading stays the base against which the changes are worked out
  // on saving.
  const [{ member, roles, packs }] = useState(props.start);
  // The role's defaults come first and the packs the member really holds replace theirs. In the
  // other order the defaults would win.
  const [job, setJob] = useState({
    ...defaultJobAssignment(member.role),
    packIds: member.packs.map(({ id }) => id),
  });
  // What was picked, not yet matched to the role. `place` below is the one to show and send.
  const [chosenPlace, setChosenPlace] = useState({ locationId: member.sellsFromLocationId, canSell: member.canSell });
  // Null as long as no van was picked. It is then sent as null, too.
  const [van, setVan] = useState<FieldStockAssignment | null>(null);
  const { roleKey } = job;
  const { can } = usePermission(storeId);
  const places = useSellsFromPlaces({ storeId, merchantId, roleKey, userId: member.userId });
  // Settled anew on each render and not written back, so a change of role or the arrival of the
  // places is taken into account without an effect. Until the places are there, null is passed for
  // them.
  const place = settleSellsFrom(
    { roleKey, wasRole: member.role },
    chosenPlace,
    places.status === 'ready' ? places.data : null,
  );
  // The marker is a choice in the field and no id of a place, so it becomes null before anything
  // is compared or sent.
  const locationId = place.locationId === FLOOR_ELSEWHERE ? null : place.locationId;
  const isRep = roleKey === 'agent';
  const unsettled = useVanUnsettledPrompt(storeId);
  const readUncountedCash = useUncountedCash(storeId);
  // The prompt for an unsettled van gets the error first. The plain alert is shown only when the
  // prompt doesn't take it.
  const failed = (error: unknown) => {
    const failure = `Could not change ${word}`;
    if (!unsettled.prompt(error, member, failure)) showAlert(failure, messageOr(error, 'Something went wrong.'));
  };

  const attempt = useAttempt();
  // Only a van that is to be created takes the id of the attempt. One that exists is named by its
  // own `location_id`, and null passes through as it is.
  const send = (fieldStock: FieldStockAssignment | null) =>
    attempt((id) => change(fieldStock?.action === 'create' ? { ...fieldStock, id } : fieldStock));
  const change = async (fieldStock: FieldStockAssignment | null) => {
    const chosen = {
      role: roleKey,
      packIds: job.packIds,
      sells_from_location_id: locationId,
      can_sell: place.canSell,
    };
    // Only the difference between the job as it was read and the form is handed over, with the van
    // beside it as an argument of its own.
    const saved = await staffService.updateJob(
      storeId,
      member.memberId,
      changesSince(jobOf(member), chosen),
      fieldStock,
    );
    // The role, packs and place shown afterwards come from the server's answer, not from the form.
    // An answer holds only pack ids, so the names are looked up among the packs that were read,
    // and an id that isn't there is left out.
    const { role, packIds } = saved;
    const heldPacks = packs.filter(({ id }) => packIds.includes(id)).map(({ id, name }) => ({ id, name }));
    onSaved({
      ...member,
      role,
      packs: heldPacks,
      sellsFromLocationId: saved.sellsFromLocationId,
      canSell: place.canSell,
    });
    showAlert(
      word === 'role' ? 'Role updated' : 'Job updated',
      `${member.displayName} is now ${jobWithPacksLabel(role, heldPacks)}.`,
    );
  };

  // The checks run from cheap to costly: an unchanged form closes even when offline, and the
  // question about cash comes last, just before sending.
  const save = async () => {
    if (isSaving) return;
    // Whoever has no place of their own sells from the floor already.
    const isStillFloor = !member.sellsFromLocationId && place.locationId === places.data?.floorId;
    // For somebody with no place stored, whose field shows the floor, both sides of the comparison
    // carry the floor's id. Otherwise null would stand against that id, though nobody chose
    // anything.
    const held = { ...member, locationId: isStillFloor ? locationId : member.sellsFromLocationId };
    // A picked van is reason enough to save, even if the job itself is the same.
    if (!van && !isJobChanged(held, job, { ...place, locationId })) return onClose();
    if (!(await isOnline())) return showAlert('Offline', `Connect to change a ${word}.`);
    // Only somebody who becomes a sales rep must pick a van here. One who is a rep already may
    // save without.
    if (isRep && member.role !== 'agent' && !van) {
      return showAlert(
        'Van Inventory required',
        'Create new Van Inventory or assign existing before saving a Sales Rep.',
      );
    }
    setIsSaving(true);
    try {
      // Cash is looked up only when the role changes; other packs or another place don't raise the
      // question.
      const uncounted = roleKey === member.role ? null : await readUncountedCash(member);
      // With nothing uncounted the dialog is skipped. A refusal sends nothing and leaves the form
      // open with its choices.
      const mayChange = !uncounted || (await confirm(title, uncounted, { confirmText: 'Change it all the same' }));
      // Has to be awaited, or a failed send would escape the `catch` and the button would stop
      // loading too early.
      if (mayChange) await send(van);
    } catch (error) {
      console.error('[ChangeJob] Failed to change job', error);
      // This error is a question, not a failure: the save can be repeated with a confirmation.
      if (isFieldStockConfirmError(error)) askAboutVan(error);
      else failed(error);
    } finally {
      setIsSaving(false);
    }
  };

  // Continue is pressed after `save` has ended, so its `try` no longer covers this second send,
  // which needs a `catch` of its own.
  const askAboutVan = (question: unknown) =>
    showAlert('Van Inventory is in use', messageOr(question, ''), [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Continue', onPress: () => void send(van && { ...van, confirm_in_use: true }).catch(failed) },
    ]);

  return (
    <Sheet
      visible
      scroll
      title={title}
      onClose={() => {
        if (!isSaving) onClose();
      }}
      footer={
        <SheetActions
          title="Save"
          loading={isSaving}
          disabled={choosesPlace(roleKey) && places.status === 'loading'}
          onPress={() => void save()}
          onCancel={onClose}
        />
      }
    >
      <View style={styles.column}>
        <StaffJobPicker
          value={job}
          onChange={setJob}
          personas={roles}
          packs={packs}
          disabled={isSaving}
          offersManager={can('staff', 'delete')}
        />
        {isRep ? (
          <FieldStockAssignStep
            storeId={storeId}
            value={van}
            onChange={setVan}
            assigneeLabel={member.displayName}
            repId={member.role === 'agent' ? member.userId : undefined}
            disabled={isSaving}
          />
        ) : null}
        <SellsFromFields
          roleKey={roleKey}
          places={places}
          value={place}
          onChange={setChosenPlace}
          disabled={isSaving}
        />
      </View>
      {unsettled.sheet}
    </Sheet>
  );
}

const styles = StyleSheet.create({ column: { gap: 16 } });
