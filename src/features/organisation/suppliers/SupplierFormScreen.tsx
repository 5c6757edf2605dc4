/*
 * Shows one form that either adds a supplier or edits an existing one, depending on whether the
 * route carries a supplier id. When editing, the record is read once the active organisation is
 * known, copied into the form, and kept as the baseline against which the changes are worked out
 * on saving. Saving moves through idle, saving and saved: a failure falls back to idle with the
 * text still there, and success leads back to the previous page after a short confirmation. Until
 * the record has arrived, an edit shows a spinner and the save button stays disabled.
 */
import { useLocalSearchParams } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Button, FORM_SCREEN_DEFAULT_MAX_WIDTH, FormScreenLayout, TextField } from '@/components/kit';
import { SwitchRow } from '@/components/kit/SwitchRow';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { showAlert } from '@/components/overlays/alerts';
import { routeText } from '@/lib/catalog/product-context';
import { emptySupplierForm, type SupplierForm } from '@/lib/stock/suppliers';
import { changesSince } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import {
  listMerchantSuppliers,
  type MerchantSupplier,
  updateMerchantSupplier,
} from '@/services/catalog/business-api-service';
import { warehouseService } from '@/services/stock/warehouse-service';
import { useThemeColor } from '@/theme/theme-store';
import { useBackWhenDone } from '../use-back-when-done';

/**
 * Passed to the back handler as this form's route to the supplier list.
 */
const SUPPLIERS = '/merchant/suppliers';
const CONFIRMATION_MS = 1500;

/**
 * Trims the text and turns what is left empty into null: "  " gives null, " 12 Main Rd " gives "12
 * Main Rd". An emptied field in an edit is therefore sent as null and not as an empty string.
 */
const blankToNull = (text: string) => text.trim() || null;
/**
 * Maps the form onto the field names of the supplier record, so that it can be held against the
 * opened record key by key. The name is only trimmed and never becomes null, because save refuses
 * a blank one.
 */
const fieldsOf = (form: SupplierForm) => ({
  name: form.name.trim(),
  contact_email: blankToNull(form.email),
  contact_name: blankToNull(form.contactName),
  contact_phone: blankToNull(form.phone),
  address: blankToNull(form.address),
  description: blankToNull(form.notes),
});
/**
 * Builds the error without throwing it; the verb fills the sentence, so 'edit' gives "Open Control
 * Centre, then edit a supplier."
 */
const noOrganisation = (what: string) =>
  new Error(`No organisation context. Open Control Centre, then ${what} a supplier.`);

/**
 * Reads the organisation's whole supplier list and picks the one with this id. It either returns a
 * supplier or throws, so the caller needs no check for undefined; an id from another organisation
 * ends as "Supplier not found."
 */
async function loadSupplier(merchantId: string | null, supplierId: string) {
  if (!merchantId) throw noOrganisation('edit');
  const supplier = (await listMerchantSuppliers(merchantId)).find(({ id }) => id === supplierId);
  if (!supplier) throw new Error('Supplier not found.');
  return supplier;
}

/** Adds a supplier, or edits the one that the address names. */
export function CreateSupplierScreen() {
  // The id is also the key of the page, so moving from one supplier to another mounts a fresh form
  // and no text, switch position or baseline carries over.
  const supplierId = routeText(useLocalSearchParams().supplierId);
  return <SupplierFormPage key={supplierId} supplierId={supplierId} />;
}

/**
 * An empty supplierId means a new supplier. The hooks run the same way in both modes; only the
 * effect, the sending and some of the labels differ.
 */
function SupplierFormPage({ supplierId }: { supplierId: string }) {
  const colors = useThemeColor();
  const onBack = useSafeBackHandler(SUPPLIERS);
  const { merchantId, loading: isLookingUp } = useActiveMerchantId();
  const isEdited = supplierId !== '';
  const [form, setForm] = useState(emptySupplierForm);
  const [isActive, setIsActive] = useState(true);
  // The record as it was loaded. It serves twice: its absence keeps an edit in the loading state,
  // and on saving it is the old side of the comparison.
  const [opened, setOpened] = useState<MerchantSupplier>();
  const isLoading = isEdited && !opened;
  // Guards the whole save: only 'idle' lets a save start or the text be edited, and 'saved' starts
  // the way back through useBackWhenDone.
  const [state, setState] = useState<'idle' | 'saving' | 'saved'>('idle');
  useBackWhenDone(state === 'saved', onBack, CONFIRMATION_MS);

  // As an effect event, this reads the latest merchantId and onBack without making them reasons to
  // load again; the effect's own dependencies decide that. isCurrent tells whether the run that
  // asked still counts.
  const load = useEffectEvent(async (isCurrent: () => boolean) => {
    try {
      const supplier = await loadSupplier(merchantId, supplierId);
      if (!isCurrent()) return;
      // A missing or null is_active counts as active, and the normalised value goes into both the
      // switch and the baseline. An untouched switch then equals the baseline: undefined becomes
      // true on both sides.
      const found = { ...supplier, is_active: supplier.is_active !== false };
      // Null columns become empty strings because the text fields need strings; fieldsOf turns
      // them back into null on saving, so an untouched empty field matches the record again.
      setForm((shown) => ({
        ...shown,
        name: found.name,
        contactName: found.contact_name ?? '',
        email: found.contact_email ?? '',
        phone: found.contact_phone ?? '',
        address: found.address ?? '',
        notes: found.description ?? '',
      }));
      setIsActive(found.is_active);
      setOpened(found);
    } catch (error) {
      // A run that was replaced or unmounted must not raise an alert, least of all one whose
      // button navigates away.
      if (!isCurrent()) return;
      // Without a record the page would stay on its spinner, so acknowledging the alert leaves the
      // page.
      showAlert('Error', messageOr(error, 'Could not load this supplier.'), [
        { text: 'OK', style: 'cancel', onPress: onBack },
      ]);
    }
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another organisation has other suppliers
  useEffect(() => {
    // While the organisation is still being looked up merchantId may be null, and loading then
    // would report a missing organisation too early. Once the lookup has ended, a null id is a
    // real error and loadSupplier raises it.
    if (!isEdited || isLookingUp) return;
    // Each run has its own flag. The cleanup lowers it when the organisation changes or the page
    // goes, so a slow answer for the old organisation can't overwrite the form.
    let isOpen = true;
    void load(() => isOpen);
    return () => {
      isOpen = false;
    };
  }, [isEdited, isLookingUp, merchantId]);

  // Does the request only and lets errors through; save turns them into an alert and resets the
  // state.
  const send = async () => {
    if (!merchantId) throw noOrganisation('add');
    // A new supplier goes through the warehouse service, where the name is called vendor_name. No
    // is_active is sent, as the switch is shown only when editing.
    if (!isEdited) {
      await warehouseService.createSupplier({
        merchant_id: merchantId,
        vendor_name: form.name,
        contact_email: form.email,
        contact_name: form.contactName,
        contact_phone: form.phone,
        address: form.address,
        description: form.notes,
      });
      return;
    }
    // Both sides use the record's field names, with trimmed text and null for blanks. Changing a
    // mapping in fieldsOf or in load alone would make untouched fields look changed.
    const changes = changesSince(opened ?? {}, { ...fieldsOf(form), is_active: isActive });
    await updateMerchantSupplier(merchantId, supplierId, changes);
  };
  const save = async () => {
    // Returns silently during a save, during the confirmation, and for a name made only of spaces.
    // The button is disabled in the same cases, but this check also holds for calls that don't
    // come from it.
    if (state !== 'idle' || !form.name.trim()) return;
    setState('saving');
    try {
      await send();
      // The fields are cleared only after the request succeeded; a failed one skips this line, so
      // nothing typed is lost.
      if (!isEdited) setForm(emptySupplierForm());
      setState('saved');
    } catch (error) {
      console.warn('[SupplierForm] Not saved', error);
      showAlert('Error', messageOr(error, 'Could not save this supplier.'));
      setState('idle');
    }
  };

  // Yields the props that tie one text field to its key in the form. Updating from the previous
  // form keeps two changes in one render from undoing each other, and the fields are locked
  // outside 'idle' so the text can't drift from what is being sent.
  const field = (key: keyof SupplierForm) => ({
    value: form[key],
    editable: state === 'idle',
    onChangeText: (text: string) => setForm((shown) => ({ ...shown, [key]: text })),
  });
  return (
    <FormScreenLayout
      title={isEdited ? 'Edit supplier' : 'New supplier'}
      subtitle="Your outlets choose them when goods arrive."
      onBack={onBack}
      footer={
        <View style={styles.footer}>
          <Button
            fullWidth
            title={state === 'saved' ? 'Saved' : isEdited ? 'Save changes' : 'Add supplier'}
            loading={state === 'saving'}
            disabled={isLoading || state === 'saved' || !form.name.trim()}
            onPress={() => void save()}
          />
        </View>
      }
    >
      {isLoading ? (
        <ActivityIndicator color={colors.primary} accessibilityLabel="Loading the supplier" />
      ) : (
        <View style={styles.fields}>
          <TextField
            label="Supplier name"
            placeholder="e.g. Golden Coast Traders"
            autoFocus={!isEdited}
            {...field('name')}
          />
          <TextField label="Contact person" placeholder="e.g. Akosua Mensah" {...field('contactName')} />
          <TextField label="Phone" placeholder="+233…" inputMode="tel" {...field('phone')} />
          <TextField
            label="Email"
            placeholder="orders@supplier.example"
            inputMode="email"
            autoCapitalize="none"
            {...field('email')}
          />
          <TextField label="Address" placeholder="e.g. Tema Industrial Area" {...field('address')} />
          <TextField
            label="Notes"
            placeholder="Payment terms, lead time, product focus…"
            multiline
            {...field('notes')}
          />
          {isEdited ? <SwitchRow label="Active" value={isActive} onChange={setIsActive} /> : null}
        </View>
      )}
    </FormScreenLayout>
  );
}

/**
 * The footer's padding of 16 on each side counts towards its width, so 32 is added to the maximum
 * to leave the button the full form width.
 */
const styles = StyleSheet.create({
  fields: { gap: 16 },
  // As wide as the fields above it.
  footer: { width: '100%', maxWidth: FORM_SCREEN_DEFAULT_MAX_WIDTH + 32, alignSelf: 'center', padding: 16 },
});
