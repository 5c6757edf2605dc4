/*
 * Collects the settings of a new invitation link and has the server create it. The number fields
 * hold plain text, which is parsed and checked when the button is pressed; the first check that
 * fails shows a toast and stops. On success the invite goes to `onCreated`, and closing the sheet
 * is left to the caller.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Sheet, TextField } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { SheetActions } from '@/components/kit/SheetActions';
import { SwitchRow } from '@/components/kit/SwitchRow';
import { Hint } from '@/components/kit/Words';
import { showToast } from '@/components/overlays/toast';
import { parseOptionalWholeNumber } from '@/lib/customers/partners/invites';
import { type PartnerRecord, partnerErrorMessage } from '@/lib/customers/partners/record';
import { createPartnerInvite, type PartnerInvite } from '@/services/customers/partners';
import { useOpenScope } from '../frame/scope';

interface NewInviteSheetProps {
  partners: readonly PartnerRecord[];
  onCreated(invite: PartnerInvite): void;
  onClose(): void;
}

export function NewInviteSheet({ partners, onCreated, onClose }: NewInviteSheetProps) {
  const { storeId } = useOpenScope();
  // A sole partner is chosen beforehand. With none or several the choice starts empty, and
  // `create` refuses that. This is only the starting value: partners that arrive later don't
  // change it.
  const [partnerId, setPartnerId] = useState(partners.length === 1 ? (partners[0]?.id ?? '') : '');
  const [requiresApproval, setRequiresApproval] = useState(true);
  const [expiry, setExpiry] = useState('30');
  const [maxUses, setMaxUses] = useState('');
  const [label, setLabel] = useState('');
  const [isBusy, run] = useOneAtATime();

  async function create() {
    if (!partnerId) return showToast('⚠ Choose a partner first.');
    // `undefined` marks text that was refused, so the test must be for exactly that: an empty
    // field is allowed and means no expiry. "30" passes, while "400" is over the 365 days and gets
    // the toast.
    const expires_in_days = parseOptionalWholeNumber(expiry, 365);
    if (expires_in_days === undefined) return showToast('⚠ Expiry must be 1 to 365 days, or empty for no expiry.');
    // The same rule, with 100,000 as the most that is accepted.
    const max_uses = parseOptionalWholeNumber(maxUses, 100_000);
    if (max_uses === undefined) return showToast('⚠ Max uses must be a whole number, or empty for no limit.');
    try {
      const invite = { partner_id: partnerId, requires_approval: requiresApproval, expires_in_days, max_uses };
      // A name of nothing but spaces is sent as null, and the list then shows the partner's name
      // instead.
      onCreated(await createPartnerInvite(storeId, { ...invite, label: label.trim() || null }));
      showToast('✓ Invitation link created');
    } catch (error) {
      // The sheet stays open with its fields as they were, so the user can try again.
      showToast(`✗ ${partnerErrorMessage(error, 'Could not create the invitation.')}`, { duration: 'long' });
    }
  }

  // "Choose" is offered only while no partner is chosen, so a choice can be changed but not
  // emptied again.
  const options = [
    ...(partnerId ? [] : [{ value: '', label: 'Choose' }]),
    ...partners.map(({ id, name, parent_name }) => ({
      value: id,
      label: parent_name ? `${name} · ${parent_name}` : name,
    })),
  ];
  return (
    <Sheet visible scroll title="New invitation link" onClose={onClose}>
      <View style={styles.form}>
        <FilterSelect label="Partner" fill value={partnerId} options={options} onChange={setPartnerId} />
        <TextField
          label="Name of the link"
          placeholder="e.g. Poster in the canteen"
          maxLength={200}
          value={label}
          onChangeText={setLabel}
        />
        <View style={styles.pair}>
          <TextField
            label="Expires after (days)"
            placeholder="Never"
            inputMode="numeric"
            value={expiry}
            onChangeText={setExpiry}
            containerStyle={styles.half}
          />
          <TextField
            label="Most members"
            placeholder="No limit"
            inputMode="numeric"
            value={maxUses}
            onChangeText={setMaxUses}
            containerStyle={styles.half}
          />
        </View>
        <View>
          <SwitchRow label="Approve each request" value={requiresApproval} onChange={setRequiresApproval} />
          <Hint>Off: whoever has the link, and proves their phone number, is a member at once.</Hint>
        </View>
      </View>
      <SheetActions title="Create link" loading={isBusy} onPress={() => void run(create)} onCancel={onClose} />
    </Sheet>
  );
}

const styles = StyleSheet.create({
  form: { gap: 16 },
  pair: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  half: { flexGrow: 1, flexBasis: 130 },
});
