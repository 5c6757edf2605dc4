/*
 * Asks why the sale is undone and, where the view names a PIN role that isn't satisfied yet, takes
 * an approver's PIN on the same page. The parent owns the answer and the approval; what is kept
 * here is whether the list is open and whether the text field has the focus. Once the reason is
 * accepted and nobody is writing, ApprovalPin appears, checks a PIN as soon as it is complete and
 * hands the approval up. Where the keypad stands beside the content, the reasons can move inside
 * it as its children.
 */
import { type ReactNode, useState } from 'react';
import { Keyboard, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { PasscodeEntry } from '@/components/account/PasscodeEntry';
import { useLocalData } from '@/components/data';
import { Button, FilterChip, TextField } from '@/components/kit';
import { RadioRow } from '@/components/kit/RadioRow';
import { useIsKeypadBeside } from '@/components/passcode/use-is-keypad-beside';
import { PASSCODE_LENGTH } from '@/lib/access/passcode-rules';
import type { UndoReasonStep } from '@/lib/sales/undo/approval';
import type { UndoApproval } from '@/lib/sales/undo/preview';
import type { UndoPinRole } from '@/lib/sales/undo/sale';
import { loadUndoApprovers, undoPinFailureText, verifyUndoApprovalPin } from '@/services/sales/undo';
import { useAuthStore } from '@/stores/auth-store';
import { InlineMessage, layout } from '../parts';

export interface ReasonAnswer {
  reasonCode: string | null;
  otherText: string;
}

interface ReasonStepProps {
  storeId: string;
  view: UndoReasonStep;
  stockNote: string | null;
  answer: ReasonAnswer;
  /**
   * Read here only for its label. Whether the PIN still has to be asked for is decided by the
   * view.
   */
  approval: UndoApproval | null;
  onChange(answer: ReasonAnswer): void;
  onApproved(approval: UndoApproval): void;
}

export function ReasonStep({ storeId, view, stockNote, answer, approval, onChange, onApproved }: ReasonStepProps) {
  // Follows the focus of the text field, and keeps the keypad away while it is true.
  const [isWriting, setIsWriting] = useState(false);
  // Closed from the start when a reason was already given, so coming back with a PIN still to
  // enter shows just that reason.
  const [isListOpen, setIsListOpen] = useState(answer.reasonCode === null);
  // Turns false once the PIN is satisfied. The keypad then goes, and the reasons unfold again.
  const asksPin = view.pinRole !== null && !view.pinSatisfied;
  // The keypad needs the room of the reasons that weren't chosen.
  const isFolded = asksPin && !isListOpen && answer.reasonCode !== null;
  // Said before this page opened: it needs no field until somebody changes it.
  const [saidBefore] = useState(answer.otherText);
  // The row then shows the earlier text itself in place of the label, and the field is left out.
  // Opening the list or changing the text ends this.
  const isSaid = isFolded && answer.reasonCode === 'other' && saidBefore !== '' && answer.otherText === saidBefore;
  const isWritten = answer.reasonCode === 'other' && !isSaid;
  // The PIN comes last: the reason must be accepted and the field without focus.
  const asksNow = asksPin && view.reasonOk && !isWriting;
  // Not around the field: one that moves to another place drops what is being typed.
  const isAround = useIsKeypadBeside() && asksNow && !isWritten;
  // Kept as a value because it goes into one of two places: above the keypad, or inside it when
  // isAround is true.
  const step = (
    <>
      <View style={layout.stack}>
        {view.reasons
          .filter(({ code }) => !isFolded || code === answer.reasonCode)
          .map(({ code, label }) => (
            <RadioRow
              key={code}
              label={isSaid ? saidBefore : label}
              hint={isFolded ? 'Tap to change' : null}
              checked={code === answer.reasonCode}
              onPress={() => {
                // The rest of the answer is kept, so text written under "other" is still there
                // after a look at another reason.
                onChange({ ...answer, reasonCode: code });
                // A tap on the single folded row opens the list, as isFolded is true then. A tap
                // in the open list closes it, which folds the reasons while a PIN is needed.
                setIsListOpen(isFolded);
              }}
            />
          ))}
      </View>
      {isWritten && (
        <TextField
          label="What happened?"
          autoFocus={!answer.otherText}
          maxLength={200}
          value={answer.otherText}
          onChangeText={(otherText) => onChange({ ...answer, otherText })}
          onFocus={() => setIsWriting(true)}
          onBlur={() => setIsWriting(false)}
        />
      )}
      {/* Whoever types a PIN while the field has the focus would write it there. */}
      {isWriting && asksPin && view.reasonOk && (
        <Button variant="secondary" title="Go on to the PIN" onPress={() => Keyboard.dismiss()} />
      )}
      <InlineMessage tone={answer.reasonCode ? 'danger' : 'note'} text={view.reasonError} />
      <InlineMessage icon="cube-outline" text={stockNote} />
      {asksPin && view.pinNotes.map((note) => <InlineMessage key={note} icon="lock-closed-outline" text={note} />)}
      {view.pinRole && approval && !asksPin && <InlineMessage tone="success" text={`Approved by ${approval.label}`} />}
    </>
  );
  return (
    <>
      {isAround ? null : step}
      {view.pinRole && asksNow && (
        <ApprovalPin storeId={storeId} pinRole={view.pinRole} onApproved={onApproved}>
          {isAround ? step : null}
        </ApprovalPin>
      )}
    </>
  );
}

interface ApprovalPinProps {
  storeId: string;
  pinRole: UndoPinRole;
  onApproved(approval: UndoApproval): void;
  /** What the keypad stands beside in a low window. */
  children?: ReactNode;
}

/**
 * Finds out who may approve, lets the person pick one of them and checks that person's PIN.
 * children are shown in every branch, because they can be the reasons, which would otherwise
 * vanish while the list loads.
 */
function ApprovalPin({ storeId, pinRole, onApproved, children }: ApprovalPinProps) {
  const ownId = useAuthStore((state) => state.user?.id);
  const viewer = { userId: ownId, gateRole: usePermission(storeId).gateRole };
  // Store, PIN role and the viewer's gate role form the key, since the load depends on all three.
  const approvers = useLocalData(`${storeId}:${pinRole}:${viewer.gateRole}`, ['store_members', 'users'], () =>
    loadUndoApprovers(storeId, pinRole, viewer),
  );
  // Starts with the person signed in, who may not be among the approvers.
  const [chosenId, setChosenId] = useState(ownId);
  const [digits, setDigits] = useState('');
  const [refusal, setRefusal] = useState<string | null>(null);
  // Falls back to the first approver when the chosen one isn't in the list. It stays undefined
  // while there is no data or nobody can approve.
  const approver = approvers.data?.find(({ userId }) => userId === chosenId) ?? approvers.data?.[0];
  // A full set of digits means that a check is running. Emptying them when it ends is what frees
  // the keypad and the chips.
  const isChecking = digits.length === PASSCODE_LENGTH;

  // Gets the whole entry so far, not the last digit. Each change wipes the previous refusal, and
  // reaching the full length starts the check without a button.
  function type(typed: string) {
    setDigits(typed);
    setRefusal(null);
    if (typed.length < PASSCODE_LENGTH || !approver) return;
    // The digits are emptied after success and refusal alike. That is done with setDigits, because
    // type('') would also wipe the refusal that has just been set.
    void verifyUndoApprovalPin(storeId, approver, typed, pinRole, viewer)
      .then(onApproved, (error) => setRefusal(undoPinFailureText(error)))
      .finally(() => setDigits(''));
  }

  if (approvers.status === 'loading') return children;
  if (!approver)
    return (
      <>
        {children}
        <InlineMessage tone="danger" text="Nobody who can approve this is known on this till. Sync, then try again." />
      </>
    );
  return (
    <PasscodeEntry
      digits={digits}
      error={refusal}
      isBusy={isChecking}
      onChange={type}
      hint={`PIN of ${approver.label}`}
    >
      {(pin) => (
        <View style={children ? layout.stack : null}>
          {children}
          <View style={layout.wrap}>
            {approvers.data?.map(({ userId, label }) => (
              <FilterChip
                key={userId}
                label={label}
                selected={userId === approver.userId}
                disabled={isChecking}
                onPress={() => {
                  // Digits typed for one person must not count towards another's PIN, so switching
                  // clears them along with the refusal.
                  setChosenId(userId);
                  type('');
                }}
              />
            ))}
          </View>
          {pin}
        </View>
      )}
    </PasscodeEntry>
  );
}
