/*
 * Shows the form for a new warehouse and sends it to the server for the active merchant. One state
 * value drives the screen: it goes from idle to saving, then to saved, or back to idle if the
 * request fails. The fields can be edited only while it is idle, and reaching saved is what leads
 * the user back. The right to create is asked for once and used by the fields, the button, the
 * banner and the save itself.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Banner, Button, FORM_SCREEN_DEFAULT_MAX_WIDTH, FormScreenLayout, TextField } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { showErrorToast } from '@/components/overlays/toast';
import { messageOr } from '@/lib/values/error-message';
import { createWarehouse } from '@/services/stock/warehouses';
import { useBackWhenDone } from '../use-back-when-done';

/** Reached from the organisation's warehouses, and from the till while there is none yet. */
export function CreateWarehouseScreen() {
  const onBack = useSafeBackHandler('/merchant/warehouses');
  const { merchantId } = useActiveMerchantId();
  const { can, loading } = useMerchantRights();
  const mayCreate = can('warehouse', 'create');
  const [name, setName] = useState('');
  const [address, setAddress] = useState('');
  // The state stays at "saved" after success and doesn't return to idle. The button therefore
  // keeps its loading look until the screen is left, and save refuses a second run that would
  // create the warehouse twice.
  const [state, setState] = useState<'idle' | 'saving' | 'saved'>('idle');
  const isIdle = state === 'idle';
  // With no delay given, the way back is taken from a timer of 0 ms, and only while this screen is
  // in front.
  useBackWhenDone(state === 'saved', onBack);

  const save = async () => {
    // Repeats the conditions of the button, so save holds to them whoever calls it. A name of
    // spaces alone counts as empty.
    if (!isIdle || !mayCreate || !name.trim() || !merchantId) return;
    setState('saving');
    try {
      // Both texts are trimmed here and not while typing, where trimming would swallow the space
      // between two words. A blank address is sent as undefined, not as an empty string.
      await createWarehouse({
        merchant_id: merchantId,
        name: name.trim(),
        address_line1: address.trim() || undefined,
      });
      setState('saved');
    } catch (error) {
      console.warn('[CreateWarehouse] Not created', error);
      showErrorToast(messageOr(error, 'Could not create the warehouse.'));
      // Back to idle, so the fields open again with what was typed and the user can retry.
      setState('idle');
    }
  };
  return (
    <FormScreenLayout
      title="New Warehouse"
      subtitle="Create a dedicated location for receiving and distributing stock."
      onBack={onBack}
      footer={
        <View style={styles.footer}>
          <Button
            fullWidth
            title={mayCreate ? 'Create Warehouse' : 'Owner Only'}
            loading={!isIdle}
            disabled={!mayCreate || !name.trim() || !merchantId}
            onPress={() => void save()}
          />
        </View>
      }
    >
      <View style={styles.fields}>
        {!loading && !mayCreate ? (
          <Banner tone="warning" title="Owner access required">
            Only the merchant owner can create warehouse nodes for this business.
          </Banner>
        ) : null}
        <TextField
          autoFocus
          label="Warehouse Name"
          placeholder="e.g. Central Hub, North Distribution"
          editable={mayCreate && isIdle}
          value={name}
          onChangeText={setName}
        />
        <TextField
          label="Location / Address"
          placeholder="e.g. 123 Industrial Park"
          editable={mayCreate && isIdle}
          value={address}
          onChangeText={setAddress}
        />
      </View>
    </FormScreenLayout>
  );
}

/**
 * The 32 in the footer's width is its own padding, 16 on each side. React Native counts padding as
 * part of the width, so without it the button would end up narrower than the limit.
 */
const styles = StyleSheet.create({
  fields: { gap: 16 },
  // As wide as the fields above it.
  footer: { width: '100%', maxWidth: FORM_SCREEN_DEFAULT_MAX_WIDTH + 32, alignSelf: 'center', padding: 16 },
});
