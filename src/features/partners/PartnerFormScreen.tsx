/*
 * Serves three routes with one form: a new partner, a change to an existing one and a new
 * sub-partner under a parent. The outer screen checks the right that the mode needs, loads the
 * partner if there is one to load and shows the form only once that is there. The form takes its
 * starting values from the loaded partner and keeps its own state from then on. Saving checks the
 * minimum order first, then sends either the changes or a whole new partner, and ends on the page
 * of the saved one.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useServerData } from '@/components/data';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Banner, Button, Card, FilterChip, FORM_MAX_WIDTH, FormScreenLayout, TextField } from '@/components/kit';
import { SwitchRow } from '@/components/kit/SwitchRow';
import { Hint, Label } from '@/components/kit/Words';
import { showAlert, showError } from '@/components/overlays/alerts';
import { usePlace } from '@/components/place';
import { editedMinimumOrderCents, formatMajorUnitsFromCents } from '@/lib/customers/partners/amounts';
import {
  PARTNER_KIND_LABELS,
  PARTNER_KINDS,
  type PartnerRecord,
  partnerErrorMessage,
} from '@/lib/customers/partners/record';
import { getCurrencySymbol } from '@/lib/money';
import { changesSince } from '@/lib/values/changes';
import { createPartner, getPartner, updatePartner } from '@/services/customers/partners';
import { usePartnersBack } from './frame/PartnersPage';
import { useOpenScope } from './frame/scope';
import { partnerHref } from './PartnerRow';
import { membersText } from './texts';

/**
 * Both "edit" and "sub" load a partner before the form opens, but for "sub" it is the parent, and
 * what gets saved is a new partner.
 */
type Mode = 'create' | 'edit' | 'sub';

const TITLES: Record<Mode, string> = { create: 'New partner', edit: 'Edit partner', sub: 'Sub-partner' };

export const PartnerCreateRoute = () => <PartnerFormScreen mode="create" />;
export const PartnerEditRoute = () => <PartnerFormScreen mode="edit" />;
export const SubPartnerCreateRoute = () => <PartnerFormScreen mode="sub" />;

function PartnerFormScreen({ mode }: { mode: Mode }) {
  // For a new partner no id is needed, hence the default. For a sub-partner the id is that of the
  // parent.
  const { id = '' } = useLocalSearchParams<{ id?: string }>();
  const { storeId, canCreate, canUpdate } = useOpenScope();
  const goBack = usePartnersBack();
  // A sub-partner is a new partner, so it takes the right to create and not the right to update.
  const mayEdit = mode === 'edit' ? canUpdate : canCreate;
  // The key is null when there is nothing to load or no right to use it. The store is part of the
  // key because partners are read per store.
  const key = mayEdit && mode !== 'create' ? `partner-form:${storeId}:${id}` : null;
  const reading = useServerData(key, async () => (await getPartner(storeId, id)).partner);
  // Has to come after the hooks above, since React needs them to run in the same order on every
  // render.
  if (!mayEdit) {
    return (
      <FormScreenLayout title={TITLES[mode]} onBack={goBack}>
        <Banner tone="warning" title="You can’t change partners">
          Ask a manager or the owner.
        </Banner>
      </FormScreenLayout>
    );
  }
  // What is typed belongs to the partner that was loaded first.
  if (mode === 'create' || reading.data)
    return <PartnerForm key={id} mode={mode} loaded={reading.data} onBack={goBack} />;
  // Reached for "edit" and "sub" while no partner is loaded, whether the read is still running or
  // has failed.
  return (
    <FormScreenLayout title={TITLES[mode]} onBack={goBack}>
      {reading.error ? (
        <Banner tone="danger" title="Could not load this partner">
          {partnerErrorMessage(reading.error, 'Could not load this partner.')}
        </Banner>
      ) : null}
      <Loaded from={reading} what="the partner">
        {() => null}
      </Loaded>
    </FormScreenLayout>
  );
}

interface PartnerFormProps {
  mode: Mode;
  /** The partner that is edited, or the parent of the new one. */
  loaded: PartnerRecord | undefined;
  onBack(): void;
}

function PartnerForm({ mode, loaded, onBack }: PartnerFormProps) {
  const { storeId, storeName } = useOpenScope();
  // Kept in state without a setter, so it stays the partner as first loaded even if a later read
  // brings another version. The fields start from it and save compares against it, so both have to
  // use the same one.
  const [edited] = useState(mode === 'edit' ? loaded : undefined);
  // Unlike the edited partner, the parent isn't frozen: its name and member count follow the
  // latest read.
  const parent = mode === 'sub' ? loaded : undefined;
  const [name, setName] = useState(edited?.name ?? '');
  // A sub-partner starts with the kind of its parent, and a partner without either starts as a
  // company. The user can still pick another.
  const [kind, setKind] = useState(edited?.kind ?? parent?.kind ?? 'company');
  const [notes, setNotes] = useState(edited?.notes ?? '');
  const [notices, setNotices] = useState(edited?.notices ?? '');
  // Stored in cents but edited as text in major units, so save has to convert it back.
  const [minimum, setMinimum] = useState(formatMajorUnitsFromCents(edited?.minimum_order_cents));
  const [isActive, setIsActive] = useState(edited?.is_active ?? true);
  // Gives the button its loading state and runs save through one gate, so a second press doesn't
  // start a save beside the first.
  const [isSaving, run] = useOneAtATime();

  async function save() {
    // Gets the stored amount along with the text. A result of null means that the text isn't a
    // valid amount, and save stops before any request is made.
    const minimumCents = editedMinimumOrderCents(minimum, edited?.minimum_order_cents);
    if (minimumCents === null) return showError('Save partner', 'Minimum order must be a non-negative whole number.');
    // Holds the fields that creating and editing share. Notes and notices that are blank after
    // trimming become null, so clearing a field on an existing partner removes its text.
    const body = {
      name: name.trim(),
      kind,
      notes: notes.trim() || null,
      minimum_order_cents: minimumCents,
      notices: notices.trim() || null,
    };
    try {
      if (edited) {
        // Sends only what differs from the partner as first loaded, so fields the user left alone
        // aren't written back. The active switch is added here because it is shown only when
        // editing.
        const saved = await updatePartner(storeId, edited.id, changesSince(edited, { ...body, is_active: isActive }));
        // Replaces the form in the history, so going back from the partner doesn't land on the
        // form that was just saved.
        return router.replace(partnerHref(storeId, saved.id));
      }
      // Spreading an undefined parent adds nothing, so parent_partner_id is present only for a
      // sub-partner.
      const made = await createPartner(storeId, { ...body, ...(parent && { parent_partner_id: parent.id }) });
      // Opening the new partner is kept as a function because it happens either at once or after a
      // warning has been read.
      const open = () => router.replace(partnerHref(storeId, made.id));
      if (!made.warning) return open();
      // The partner exists already at this point, so the warning is no failure and offers nothing
      // to undo. The move to its page waits for OK, or the message would appear over a change of
      // screen.
      showAlert('Members stay on the parent', made.warning, [{ text: 'OK', style: 'cancel', onPress: open }]);
    } catch (error) {
      // What was typed stays in the fields, since nothing is reset and the form isn't left.
      showError('Save partner', partnerErrorMessage(error, 'Could not save this partner.'));
    }
  }

  const { currencyCode } = usePlace();
  // The currency of the loaded partner, or of the parent for a sub-partner, goes before that of
  // the place. A new partner has neither and uses the place's.
  const currency = getCurrencySymbol(loaded?.currency_code ?? currencyCode);
  return (
    <FormScreenLayout
      title={TITLES[mode]}
      subtitle={parent ? `Part of ${parent.name}` : (edited?.name ?? storeName ?? undefined)}
      onBack={onBack}
      footer={
        <View style={styles.footer}>
          <Button
            title={mode === 'edit' ? 'Save partner' : 'Create partner'}
            size="lg"
            disabled={!name.trim()}
            loading={isSaving}
            onPress={() => void run(save)}
            style={styles.save}
          />
        </View>
      }
    >
      <View style={styles.form}>
        {parent ? (
          <Banner tone="info" title={`${parent.name} · ${membersText(parent.member_count)}`}>
            The sub-partner buys by its parent’s price book, until it gets one of its own.
          </Banner>
        ) : null}
        <Card style={styles.card}>
          <TextField
            label="Name"
            placeholder="e.g. Hilltop Hotel"
            autoCapitalize="words"
            maxLength={200}
            value={name}
            onChangeText={setName}
          />
          <View role="group" aria-label="Kind" style={styles.group}>
            <Label>Kind</Label>
            <View style={styles.chips}>
              {PARTNER_KINDS.map((one) => (
                <FilterChip
                  key={one}
                  label={PARTNER_KIND_LABELS[one]}
                  selected={one === kind}
                  onPress={() => setKind(one)}
                />
              ))}
            </View>
          </View>
          <View style={styles.group}>
            <TextField
              label={`Minimum order (${currency})`}
              placeholder="None"
              inputMode="numeric"
              value={minimum}
              onChangeText={setMinimum}
            />
            <Hint>
              {parent || edited?.parent_partner_id
                ? 'In whole amounts. Left empty, the parent’s holds.'
                : 'In whole amounts. The till says so when a sale at the partner’s prices is below it.'}
            </Hint>
          </View>
        </Card>
        <Card style={styles.card}>
          <View style={styles.group}>
            <TextField
              label="Notices"
              placeholder="e.g. Ask for the staff card"
              multiline
              maxLength={4000}
              value={notices}
              onChangeText={setNotices}
              inputStyle={styles.tall}
            />
            <Hint>The till shows them while a member buys at the partner’s prices.</Hint>
          </View>
          <View style={styles.group}>
            <TextField
              label="Notes"
              multiline
              maxLength={4000}
              value={notes}
              onChangeText={setNotes}
              inputStyle={styles.tall}
            />
            <Hint>Only for the people who look after partners.</Hint>
          </View>
        </Card>
        {edited ? (
          <Card>
            <SwitchRow label="Active" value={isActive} onChange={setIsActive} />
            <Hint>An archived partner keeps its members, who then pay what everybody pays.</Hint>
          </Card>
        ) : null}
      </View>
    </FormScreenLayout>
  );
}

const styles = StyleSheet.create({
  form: { gap: 16 },
  card: { gap: 16 },
  group: { gap: 6 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  tall: { minHeight: 72, textAlignVertical: 'top' },
  footer: { paddingHorizontal: 16, paddingVertical: 12, alignItems: 'center' },
  save: { width: '100%', maxWidth: FORM_MAX_WIDTH },
});
