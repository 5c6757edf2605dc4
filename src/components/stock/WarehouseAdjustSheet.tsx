/*
 * Sets, raises or lowers the stock of one product at one place. The sheet reads the product from
 * local data; the form turns what is typed into a plan against a base figure, and that plan feeds
 * both the “Afterwards” line and the save. The base is frozen when typing starts and let go when
 * the input is emptied, when the form switches between counting and changing, or when a save
 * fails. A save goes to the server under an idempotency key and then closes the sheet, while a
 * failure asks for a sync and leaves it open.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useLocalData } from '@/components/data';
import { useAttempt } from '@/components/data/use-attempt';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Banner, Button, Sheet, TextField } from '@/components/kit';
import { showError, showInfo } from '@/components/overlays/alerts';
import { FigureRow } from '@/components/payments/FigureRow';
import { Note } from '@/components/payments/Note';
import { usePlace } from '@/components/place';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { isAlreadyDone } from '@/lib/api/api-error';
import { sanitizeQuantityInput } from '@/lib/cart/sell-quantity';
import { stackRowsToPackagingUnits } from '@/lib/quantities/packaging';
import {
  buildStockLinesForUnits,
  countedInSmallestUnit,
  formatInPacks,
  stackToStockCountUnits,
  unitsAllowParts,
  withSingleItems,
} from '@/lib/stock/count-units';
import { STOCK_ADJUST_REASONS } from '@/lib/stock/floor-adjustment';
import {
  COUNT_BASE_STALE_TITLE,
  chosenUnit,
  isCountBaseStaleError,
  isInsufficientStockError,
  planWarehouseAdjustment,
} from '@/lib/stock/warehouse-adjustment';
import { messageOr } from '@/lib/values/error-message';
import { requestSync } from '@/services/local-write';
import {
  ADJUSTABLE_PRODUCT_TABLES,
  loadProductAtPlace,
  type ProductAtPlace,
} from '@/services/stock/adjustable-product';
import { adjustStock } from '@/services/stock/server-adjustments';
import { useAuthStore } from '@/stores/auth-store';
import { ChoiceChips } from './ChoiceChips';
import { UnitCountFields, useUnitCounts } from './UnitCountFields';

/**
 * `value` is the form's own choice, `type` is what the plan and the server get. `sign` is put
 * before the typed figure: 2 under Damaged becomes “-2”. Count reads its fields instead and has no
 * use for it.
 */
const KINDS = [
  { value: 'count', label: 'Count', type: 'recount', sign: '' },
  { value: 'add', label: 'Add', type: 'restock', sign: '' },
  { value: 'remove', label: 'Remove', type: 'manual', sign: '-' },
  { value: 'damage', label: 'Damaged', type: 'damage', sign: '-' },
  { value: 'loss', label: 'Lost', type: 'loss', sign: '-' },
] as const;

/** What is taken out to put the books right isn't missing. */
const MISTAKE = 'correction';
/**
 * Offered for Add and Remove only; the other kinds already say why.
 */
const REASONS = STOCK_ADJUST_REASONS.filter(({ value }) => value === MISTAKE || value === 'other');

type Intent = { productId: string; locationId?: string | null };

export interface WarehouseAdjustSheetProps {
  /** The sheet is open while there is one. */
  intent: Intent | null;
  /**
   * Called after a successful save, just before onClose.
   */
  onApplied?: () => void;
  onClose: () => void;
}

/** Adjusts one product in a warehouse or a van. That happens on the server, so it needs a connection. */
export function WarehouseAdjustSheet({ intent, onApplied, onClose }: WarehouseAdjustSheetProps) {
  // Names the reading and also the form, so another product or place starts with empty fields
  // instead of the figures typed for the last one.
  const key = intent && `warehouse-adjust:${intent.productId}:${intent.locationId}`;
  // Stands before the early return because hooks must run on each render, so the intent can still
  // be null here.
  const held = useLocalData(key, ADJUSTABLE_PRODUCT_TABLES, () =>
    loadProductAtPlace(intent?.productId ?? '', intent?.locationId ?? ''),
  );
  if (!intent) return null;
  return (
    <Sheet visible scroll title={held.data?.product?.name ?? 'Adjust stock'} onClose={onClose}>
      <Loaded from={held} what="the stock">
        {(data) => <AdjustFields key={key} intent={intent} held={data} onApplied={onApplied} onClose={onClose} />}
      </Loaded>
    </Sheet>
  );
}

function AdjustFields({
  intent,
  held,
  onApplied,
  onClose,
}: WarehouseAdjustSheetProps & { intent: Intent; held: ProductAtPlace }) {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id);
  const { currencyCode } = usePlace();
  const { isOnline } = useNetworkStatus();
  const [kind, setKind] = useState<(typeof KINDS)[number]>(KINDS[0]);
  const [typed, setTyped] = useState('');
  // Null until somebody picks a unit; until then chosenUnit proposes one, which can differ by
  // kind.
  const [unitId, setUnitId] = useState<string | null>(null);
  const [reason, setReason] = useState('other');
  const [notes, setNotes] = useState('');
  const [busy, run] = useOneAtATime();
  const attempt = useAttempt();
  // Counted against the figure that stood here then: goods that arrive meanwhile would else be counted away.
  const [shownWhenTyped, setShownWhenTyped] = useState<number | null>(null);
  // With 20 shown at the first keystroke and 12 arriving later, this stays 20 while held.quantity
  // is 32.
  const quantity = shownWhenTyped ?? held.quantity;

  const baseUomId = held.product?.base_uom_id;
  const units = stackToStockCountUnits(held.stack, baseUomId);
  const holding = {
    countBase: quantity,
    units: stackRowsToPackagingUnits(held.stack),
    baseUomId,
    allowsFractions: unitsAllowParts(units),
  };
  const isCount = kind.value === 'count';
  const asksReason = kind.value === 'add' || kind.value === 'remove';
  // The count fields, the reading of the count and the reset must all use this list, as the lines
  // are matched to it by unit id.
  const countUnits = withSingleItems(units);
  const [counts, setCounts] = useUnitCounts(countUnits);
  const chosen = { unitId, adjustmentType: kind.type };
  // The plan gets the same choice and holding, so the name and keyboard shown belong to the unit
  // it reckons with. Without a match the label names no unit, and the entry counts as whole.
  const unit = units.find(({ uomId }) => uomId === chosenUnit(chosen, holding)?.uomId);
  const entry = isCount
    ? countedInSmallestUnit(counts, countUnits)
    : { typed: kind.sign + typed, isWholeUnit: unit?.isFractional !== true };
  // Worked out anew on each render. It is either a refusal with a title and message or the change
  // to send; `'title' in plan` tells which.
  const plan = planWarehouseAdjustment({ ...chosen, ...entry, mode: isCount ? 'set' : 'change' }, holding);
  const inPacks = (total: number) => formatInPacks(total, withSingleItems(holding.units), baseUomId);

  /** A typed figure stays in its unit. What lies there is no change, nor the other way round. */
  const chooseKind = (next: typeof kind) => {
    setKind(next);
    // Pins the unit on view, since the next kind may propose another: 2 boxes typed under Add must
    // not become 2 pieces under Remove.
    if (typed && unit) setUnitId(unit.uomId);
    // From one change to another the figure keeps its meaning, so nothing is cleared.
    if (isCount === (next.value === 'count')) return;
    setTyped('');
    setUnitId(null);
    setCounts(buildStockLinesForUnits(countUnits));
    setShownWhenTyped(null);
  };

  const submitAdjustment = async () => {
    if (!storeId) return;
    if (!intent.locationId)
      return showError('Warehouse unavailable', 'Select or create a warehouse before adjusting stock.');
    // The refusal is told on saving only; while typing, the “Afterwards” line just stays blank.
    if ('title' in plan) return showError(plan.title, plan.message);
    const where = { store_id: storeId, location_id: intent.locationId, location_type: 'warehouse' };
    // The chosen reason outlives a switch of kind, so it counts only for the kinds that show the
    // chips.
    const isMistake = asksReason && reason === MISTAKE;
    // A mistake with the note “typed twice” gives “correction: typed twice”. With neither it is
    // empty, and the fallback below takes over.
    const told = [isMistake && MISTAKE, notes.trim()].filter(Boolean).join(': ');
    const why = { adjustment_type: kind.type, reason: told || (isCount ? 'Physical count' : kind.label) };
    const adjustment = { product_id: intent.productId, ...where, ...why, ...plan };
    // `fail` is the second argument of then, so it hears of a failed save but not of an error
    // thrown by the steps after a successful one. Those must not be reported as a failed
    // adjustment.
    await attempt((idempotency_key) => adjustStock({ ...adjustment, idempotency_key })).then(() => {
      showInfo('Success', 'Stock adjusted successfully');
      onApplied?.();
      onClose();
    }, fail);
  };

  // Defined below its use, which works because submitAdjustment runs on a press, after the render
  // has finished.
  const fail = (error: unknown) => {
    // The next try is taken against the figure that the sync brings.
    setShownWhenTyped(null);
    tellFailure(error);
  };

  return (
    <View style={styles.fields}>
      {isOnline ? null : <Banner tone="warning">Connect to update warehouse stock.</Banner>}
      <FigureRow isMain label={held.place?.name ?? 'Warehouse'} figure={inPacks(quantity)} />
      <ChoiceChips
        label="What happened?"
        value={kind.value}
        options={KINDS}
        disabled={busy}
        onChange={(value) => chooseKind(KINDS.find((one) => one.value === value) ?? kind)}
      />
      {!isCount && units.length > 1 ? (
        <ChoiceChips
          label="Unit"
          value={unit?.uomId}
          options={units.map(({ uomId, name }) => ({ value: uomId, label: name }))}
          disabled={busy}
          onChange={setUnitId}
        />
      ) : null}
      {isCount ? (
        <UnitCountFields
          units={countUnits}
          lines={counts}
          onChange={(lines) => {
            setCounts(lines);
            // Text in any field freezes the base. Later keystrokes keep it, because `quantity` is
            // by then the frozen figure itself; emptying the last field lets it go.
            setShownWhenTyped(lines.some(({ qty }) => qty) ? quantity : null);
          }}
          spokenAs="On the shelf in"
          disabled={busy}
        />
      ) : (
        <TextField
          label={`Quantity${unit ? ` (${unit.name})` : ''}`}
          value={typed}
          placeholder="0"
          keyboardType={unit?.isFractional ? 'decimal-pad' : 'number-pad'}
          editable={!busy}
          onChangeText={(text) => {
            setTyped(sanitizeQuantityInput(text, unit?.isFractional === true, currencyCode));
            // Frozen for a change as well, so the “Afterwards” line doesn't move under the one who
            // types.
            setShownWhenTyped(text ? quantity : null);
          }}
        />
      )}
      <Note>{'title' in plan ? ' ' : `Afterwards: ${inPacks(quantity + plan.quantity_change)}`}</Note>
      {asksReason ? (
        <ChoiceChips label="Reason" value={reason} options={REASONS} disabled={busy} onChange={setReason} />
      ) : null}
      <TextField label="Notes (optional)" value={notes} editable={!busy} onChangeText={setNotes} />
      <View style={styles.buttons}>
        <Button title="Cancel" variant="outline" disabled={busy} onPress={onClose} style={styles.button} />
        <Button title="Save adjustment" loading={busy} onPress={() => run(submitAdjustment)} style={styles.button} />
      </View>
    </View>
  );
}

function tellFailure(error: unknown): void {
  console.warn('[WarehouseAdjustSheet] Failed to adjust stock', error);
  // Asked for on each failure, since the figure on this device may be what was out of date.
  requestSync();
  // The particular causes come first, and what fits none of them ends in the general message.
  if (isCountBaseStaleError(error)) showError(COUNT_BASE_STALE_TITLE, messageOr(error, 'Count it again.'));
  else if (isAlreadyDone(error))
    showError('Already saved', messageOr(error, 'Look at the stock before you save more.'));
  else if (isInsufficientStockError(error)) showError('Not enough stock', 'There is less here than that.');
  else showError('Error', 'Failed to adjust stock');
}

const styles = StyleSheet.create({
  fields: { gap: 12 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 12, marginTop: 4 },
  button: { flexGrow: 1 },
});
