/*
 * Shows one warehouse with its figures and outlets, and lets those who may do so switch it off or
 * on, or delete it. Both actions ask for confirmation first and then go through one runner, which
 * marks the pane as busy, does the work, tells the parent to read the list again and reports a
 * failure. Reasons that block an action come from two sides: rules worked out from the whole list
 * before anything is pressed, and a refusal from the server afterwards. Both end up as banners
 * under the buttons.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Banner, Button } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint } from '@/components/kit/Words';
import { AssignedStoresDisclosure } from '@/components/organisation/AssignedStoresDisclosure';
import { MerchantStatusPill } from '@/components/organisation/chrome/MerchantStatusPill';
import { confirm, showAlert } from '@/components/overlays/alerts';
import { SlimMetricsRibbon } from '@/components/report';
import { DetailCard } from '@/components/split';
import { ApiError } from '@/lib/api/api-error';
import { storeNamesFromRefs } from '@/lib/organisation/assigned-stores';
import { warehouseLibraryRules, whatDisablingStops } from '@/lib/organisation/warehouse-stock';
import { formatSummedQuantity } from '@/lib/quantities/base';
import { formatCount } from '@/lib/text/count';
import { messageOr } from '@/lib/values/error-message';
import { deleteMerchantWarehouse, setMerchantWarehouseActive } from '@/services/catalog/business-api-service';
import type { LibraryWarehouse } from '@/services/organisation/warehouse-library';
import { useThemeColor } from '@/theme/theme-store';

interface WarehouseDetailPaneProps {
  merchantId: string;
  warehouse: LibraryWarehouse;
  /**
   * The whole list and not just this warehouse, because the rules on what may be disabled or
   * deleted are worked out from it.
   */
  all: readonly LibraryWarehouse[];
  /** Switch it off or on, and delete it. */
  mayChange: boolean;
  /**
   * Called after a change has succeeded, so that the parent reads the list again.
   */
  onChanged(): void;
}

/** The server's own words for a refusal go first. */
function conflictMessage(error: unknown): string {
  // An error of another class, or one without a payload, gives an empty object here, so both
  // fields are undefined and the fallback below applies.
  const { error: reason, message } = (error instanceof ApiError && error.payload) || {};
  // Takes the first text that isn't empty. With an error field of "" and a message of "Stock
  // remains", the answer is "Stock remains".
  const said = [reason, message].find((text) => typeof text === 'string' && text !== '');
  return typeof said === 'string' ? said : messageOr(error, 'Something went wrong. Try again.');
}

/**
 * 409 is the HTTP status for a conflict with the current state of the resource.
 */
const isConflict = (error: unknown) => error instanceof ApiError && error.statusCode === 409;

export function WarehouseDetailPane({ merchantId, warehouse, all, mayChange, onChanged }: WarehouseDetailPaneProps) {
  const colors = useThemeColor();
  const { id, name, address_line1, assigned_stores, is_default, is_sellable } = warehouse;
  // What was answered holds until the list is read again.
  const [switched, setSwitched] = useState<{ in: typeof warehouse; isOn: boolean } | null>(null);
  // The answer counts only for the very object it was given for. Once the list delivers a new
  // object for this warehouse, the comparison fails and is_active decides again. A missing
  // is_active counts as enabled.
  const isEnabled = switched?.in === warehouse ? switched.isOn : warehouse.is_active !== false;
  // Names the action that runs, so its button alone shows the loading state while both are
  // disabled.
  const [busy, setBusy] = useState<'toggle' | 'delete' | null>(null);
  /** Why the server refused, kept in sight. */
  const [conflict, setConflict] = useState<string | null>(null);
  // A warehouse without an entry in the rules gets an empty object, so neither button is blocked
  // by them.
  const { toggleBlockReason, deleteBlockReason } = warehouseLibraryRules(all).get(id) ?? {};

  // Never rejects because of failing work: the error is caught and shown here. That is why the
  // buttons can call toggle and remove without waiting for them.
  const run = async (what: 'toggle' | 'delete', failureTitle: string, work: () => Promise<unknown>) => {
    setBusy(what);
    // Clears the refusal of an earlier attempt, which may no longer hold.
    setConflict(null);
    try {
      await work();
      onChanged();
    } catch (error) {
      const message = conflictMessage(error);
      // A conflict stays on the pane as a banner after the alert is closed, except when enabling.
      // The title doubles as the sign of that case, so a new wording in toggle has to be carried
      // over to this comparison.
      if (isConflict(error) && failureTitle !== 'Could not enable') setConflict(message);
      showAlert(failureTitle, message);
    }
    // Reached after success and failure alike, since the catch doesn't throw again. Without it
    // both buttons would stay disabled.
    setBusy(null);
  };

  const toggle = async () => {
    const isSure = isEnabled
      ? await confirm('Disable warehouse', `Disable ${name}? ${whatDisablingStops(warehouse)}`, {
          confirmText: 'Disable',
          destructive: true,
        })
      : await confirm('Enable warehouse', `Enable ${name}? It can receive stock and be linked to outlets again.`, {
          confirmText: 'Enable',
        });
    if (!isSure) return;
    await run('toggle', isEnabled ? 'Could not disable' : 'Could not enable', async () => {
      await setMerchantWarehouseActive(merchantId, id, !isEnabled);
      // Set only after the server has accepted the change, so a failure leaves the pill and the
      // button as they were. isEnabled is still the value from the render in which the button was
      // pressed, so both lines switch to the same state.
      setSwitched({ in: warehouse, isOn: !isEnabled });
    });
  };
  const remove = async () => {
    const isSure = await confirm('Delete warehouse', `Delete ${name}? It leaves this library for good.`, {
      confirmText: 'Delete',
      destructive: true,
    });
    if (isSure) await run('delete', 'Could not delete', () => deleteMerchantWarehouse(merchantId, id));
  };
  // An undefined count means that the figure isn't known and shows a dash. A count of 0 is known
  // and goes through write.
  const figure = (key: string, label: string, count: number | undefined, write: (count: number) => string) => ({
    key,
    label,
    value: count === undefined ? '—' : write(count),
    iconColor: colors.primary,
  });
  // Drops the reasons that are null or undefined and merges equal ones: if the same text blocks
  // disabling and deleting, one banner appears. The texts also serve as React keys, so they have
  // to be unique.
  const blocks = [...new Set([conflict, toggleBlockReason, deleteBlockReason].flatMap((reason) => reason ?? []))];

  return (
    <DetailCard>
      <View style={styles.column}>
        <View style={styles.head}>
          <View style={styles.words}>
            <SectionHeading inCard>{name}</SectionHeading>
            <Hint>{address_line1 || 'No address'}</Hint>
          </View>
          <MerchantStatusPill label={isEnabled ? 'Enabled' : 'Disabled'} tone={isEnabled ? 'success' : 'neutral'} />
        </View>
        <SlimMetricsRibbon
          items={[
            figure('skus', 'Products', warehouse.sku_count, formatCount),
            figure('units', 'Units', warehouse.unit_count, formatSummedQuantity),
            figure('open', 'On their way', warehouse.in_flight_count, formatCount),
          ]}
        />
        {assigned_stores ? (
          <View style={styles.outlets}>
            <SectionHeading level={3}>Serves</SectionHeading>
            <AssignedStoresDisclosure names={storeNamesFromRefs(assigned_stores)} emptyLabel="No outlet" />
          </View>
        ) : null}
        {is_default || is_sellable ? (
          <Hint>
            {[is_default && 'The default warehouse', is_sellable && 'Tills can sell from it']
              .filter(Boolean)
              .join(' · ')}
          </Hint>
        ) : null}
        <Button title="View products" onPress={() => router.push(`/merchant/warehouses/${encodeURIComponent(id)}`)} />
        {mayChange ? (
          <>
            <View style={styles.buttons}>
              <Button
                title={isEnabled ? 'Disable' : 'Enable'}
                variant="outline"
                loading={busy === 'toggle'}
                disabled={busy !== null || Boolean(toggleBlockReason)}
                onPress={() => void toggle()}
                style={styles.button}
              />
              <Button
                title="Delete"
                variant="outline"
                loading={busy === 'delete'}
                disabled={busy !== null || Boolean(deleteBlockReason)}
                onPress={() => void remove()}
                style={styles.button}
              />
            </View>
            {blocks.map((reason) => (
              <Banner key={reason}>{reason}</Banner>
            ))}
          </>
        ) : null}
      </View>
    </DetailCard>
  );
}

const styles = StyleSheet.create({
  column: { gap: 16 },
  head: { flexDirection: 'row', alignItems: 'flex-start', gap: 12 },
  words: { flex: 1, minWidth: 0 },
  outlets: { gap: 4 },
  buttons: { flexDirection: 'row', gap: 12 },
  button: { flex: 1 },
});
