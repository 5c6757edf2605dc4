/*
 * Takes a quantity in the product's units and saves it as an addition, a removal, a new count or
 * the opening stock. The typed lines are added up in the base unit, and together with the mode,
 * the reason and the notes they make one `entry`. That entry drives the preview, the button's
 * label, the isolation note, the saving and the message afterwards, so these agree with each
 * other. State is set up on mounting, so a change of product or intent needs a new form, which the
 * caller gets by changing the key.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Banner, Button, Card, FORM_SCREEN_DEFAULT_MAX_WIDTH, FormScreenLayout, TextField } from '@/components/kit';
import { showError, showInfo } from '@/components/overlays/alerts';
import { FigureRow } from '@/components/payments/FigureRow';
import { Note } from '@/components/payments/Note';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { ChoiceChips } from '@/components/stock/ChoiceChips';
import { UnitCountFields, useUnitCounts } from '@/components/stock/UnitCountFields';
import { isOnline } from '@/lib/network';
import {
  asPackagingUnits,
  buildStockLinesForUnits,
  formatOpeningStockTotal,
  formatUnitsTotal,
  stackToStockCountUnits,
  totalBaseFromStockLines,
} from '@/lib/stock/count-units';
import {
  type AdjustMode,
  type FloorAdjustmentEntry,
  filterStockAdjustReasons,
  floorChange,
  goesToIsolation,
  STOCK_ADJUST_REASONS,
} from '@/lib/stock/floor-adjustment';
import { OPENING_OFFLINE_REASON } from '@/lib/stock/workspace/opening';
import { messageOr } from '@/lib/values/error-message';
import type { AdjustableProduct } from '@/services/stock/adjustable-product';
import { adjustFloorStock } from '@/services/stock/floor-adjustment';
import { useAuthStore } from '@/stores/auth-store';

/**
 * The values double as keys of `DONE` and `BUTTON`, so a new mode needs a word in both.
 */
const MODES = [
  { value: 'add', label: 'Add' },
  { value: 'remove', label: 'Remove' },
  { value: 'set', label: 'Set count' },
] as const;
const DONE = { add: 'added', remove: 'removed', set: 'updated' };
const BUTTON = { add: 'Add stock', remove: 'Remove stock', set: 'Save count' };

/**
 * The product's own fields come in beside the form's, and so `props` as a whole can be handed to
 * the filter of reasons.
 */
export interface StockAdjustmentFormProps extends AdjustableProduct {
  intent: 'opening' | 'adjust';
  guidanceText?: string | null;
  canTransfer: boolean;
  canCount: boolean;
  onClose: () => void;
  /**
   * Called before `onClose`, once the success message is dismissed.
   */
  onSuccess?: () => void;
}

export function StockAdjustmentForm(props: StockAdjustmentFormProps) {
  const { product, stack, guidanceText, onClose, onSuccess } = props;
  const isOpening = props.intent === 'opening';
  const network = useNetworkStatus();
  const units = stackToStockCountUnits(stack, product.base_uom_id);
  // Opening stock is a count, and its mode stays at "set" because the mode chips are hidden then.
  const [mode, setMode] = useState<AdjustMode>(isOpening ? 'set' : 'remove');
  const [lines, setLines] = useUnitCounts(units);
  const [chosenReason, setReason] = useState('');
  const [notes, setNotes] = useState('');
  // Allows one save at a time. `busy` also locks the fields, so what is on screen remains what is
  // being saved.
  const [busy, run] = useOneAtATime();

  // Reasons are narrowed twice: by what the user and product allow, then by the mode.
  const reasons = filterStockAdjustReasons(STOCK_ADJUST_REASONS, props).filter(({ modes }) => modes.includes(mode));
  // The chosen reason counts only while it is on offer. One picked under "Remove" that "Add" lacks
  // becomes empty text there, and it is back when the mode returns, since `chosenReason` itself is
  // not cleared.
  const reason = isOpening ? 'Opening stock' : (reasons.find(({ value }) => value === chosenReason)?.value ?? '');
  const typed = totalBaseFromStockLines(lines, units);
  // Null means no usable quantity: the input is invalid or no line has one. The sum alone would be
  // 0 for untouched fields and look like a count.
  const quantity = typed.ok && lines.some((line) => line.qty) ? typed.base : null;
  const entry: FloorAdjustmentEntry = { mode, quantity, reason, notes };
  // In the base unit like `typed.base`, so the preview can add the change to it before formatting.
  const stock = product.stock_quantity;

  // Checks run from the input outwards: the quantity, then the connection, then the store. Each
  // failure leaves what was typed in place, so it can be corrected or tried again.
  const save = async () => {
    if (!typed.ok) return showError('Invalid Quantity', typed.message);
    // Asks for the connection at this moment, as the banner's state may be older. Only opening
    // stock is held back offline here.
    if (isOpening && !(await isOnline())) return showError('Offline', OPENING_OFFLINE_REASON);
    // Read when saving and not when rendering, so the entry is booked under the store and user of
    // that moment.
    const { selectedStore, user } = useAuthStore.getState();
    // Ends up in `tellFailure`, like whatever else is thrown while saving.
    if (!selectedStore) throw new Error('Store ID not found');
    const whose = { storeId: selectedStore.id, productId: product.id, userId: user?.id };
    const problem = await adjustFloorStock({ ...entry, ...whose, units: asPackagingUnits(units), isOpening });
    // A problem that is returned has its own title and wording. One that is thrown gets the
    // general message.
    if (problem) return showError(problem.title, problem.message);
    // A tap that lands before the alert does finds nothing to save again.
    setLines(buildStockLinesForUnits(units));
    // `entry` belongs to the render in which the button was pressed, so clearing the lines doesn't
    // change it and the message still describes what was saved.
    showInfo('Success', successText(entry, isOpening), () => {
      onSuccess?.();
      onClose();
    });
  };

  // The opening comes first, then isolation, then the mode. A removal that goes to isolation thus
  // says "Move to isolation" and not "Remove stock".
  const label = isOpening ? 'Save opening stock' : goesToIsolation(entry) ? 'Move to isolation' : BUTTON[mode];
  return (
    <FormScreenLayout
      title={isOpening ? 'Opening stock' : 'Adjust stock'}
      subtitle={product.name ?? undefined}
      onBack={onClose}
      footer={
        <View style={styles.footer}>
          <Button
            title={label}
            size="lg"
            fullWidth
            loading={busy}
            onPress={() => run(() => save().catch(tellFailure))}
          />
        </View>
      }
    >
      <View style={styles.form}>
        {isOpening && !network.isOnline ? <Banner tone="warning">{OPENING_OFFLINE_REASON}</Banner> : null}
        <Card style={styles.card}>
          {isOpening ? null : <FigureRow isMain label="On the Floor" figure={formatUnitsTotal(stock, units)} />}
          <Note>{guidanceText}</Note>
          {props.awaitsOpening && !isOpening ? (
            <Button
              title="Record opening stock"
              variant="outline"
              onPress={() => router.setParams({ intent: 'opening' })}
            />
          ) : null}
        </Card>
        {isOpening ? null : (
          <ChoiceChips label="Change" value={mode} options={MODES} disabled={busy} onChange={setMode} />
        )}
        <Card style={styles.card}>
          <UnitCountFields
            units={units}
            lines={lines}
            onChange={setLines}
            spokenAs={isOpening ? 'Opening stock in' : 'Quantity in'}
            disabled={busy}
          />
          {!typed.ok ? (
            <Note>{typed.message}</Note>
          ) : isOpening ? (
            <Note>{formatOpeningStockTotal(quantity ?? 0, units)}</Note>
          ) : (
            <FigureRow
              label="On the Floor afterwards"
              figure={formatUnitsTotal(stock + floorChange(entry, stock), units)}
            />
          )}
        </Card>
        {isOpening ? null : (
          <ChoiceChips label="Reason" value={reason} options={reasons} disabled={busy} onChange={setReason} />
        )}
        {goesToIsolation(entry) ? (
          <Note>These goods wait in the Isolation Depot until they are written off or released.</Note>
        ) : null}
        <TextField label="Notes (optional)" value={notes} editable={!busy} onChangeText={setNotes} />
      </View>
    </FormScreenLayout>
  );
}

/**
 * Follows the same order as the button's label, so both tell the same story. With mode "set" and
 * no isolation it reads "Stock updated successfully".
 */
function successText(entry: FloorAdjustmentEntry, isOpening: boolean): string {
  if (isOpening) return 'Opening stock saved';
  if (goesToIsolation(entry)) return 'Stock removed from floor and moved to Isolation Depot';
  return `Stock ${DONE[entry.mode]} successfully`;
}

/**
 * The full error goes to the log, and the user sees its message or, failing that, the general one.
 */
function tellFailure(error: unknown): void {
  console.warn('[StockAdjustmentForm] Error adjusting stock:', error);
  showError('Error', messageOr(error, 'Failed to adjust stock. Please try again.'));
}

/**
 * The footer lies outside the form's column and limits its own width. The extra 32 makes up for
 * its padding of 16 on either side, so the button is as wide as the default form width.
 */
const styles = StyleSheet.create({
  form: { gap: 16 },
  card: { gap: 12 },
  footer: { width: '100%', maxWidth: FORM_SCREEN_DEFAULT_MAX_WIDTH + 32, alignSelf: 'center', padding: 16 },
});
