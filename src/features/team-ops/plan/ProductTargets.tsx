/*
 * Edits the month's focus products: reads them from the server, turns rows into drafts, and shows
 * a card per draft with a goal in packs or in money. Cards hold no state; a change goes up as a
 * whole draft and into the edits kept by the screen, under the month as key. A save sends the list
 * the edits began from together with the new one, then puts the server's answer in place of the
 * read and drops the edit. New products come from a picker that leaves out those already listed.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Loaded, useServerData } from '@/components/data';
import type { Edits } from '@/components/data/use-edits';
import { Banner, Button, Card, EmptyState, FilterChip, StatusBadge, TextField } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { showErrorToast, showInfoToast, showSuccessToast } from '@/components/overlays/toast';
import { usePlace } from '@/components/place';
import { findProducts, searchTextOf } from '@/lib/catalog/product-search';
import {
  draftFromServer,
  draftsEqual,
  draftToPayload,
  FIELD_PLAN_MAX_FOCUS,
  FIELD_PLAN_PRODUCT_METRICS,
  type FocusProductDraft,
  fieldPlanFocusSlotsLabel,
  focusPayloads,
  newFocusDraft,
  type ProductTargetRow,
} from '@/lib/field/field-plan';
import { maskIntegerGoalInput, maskMoneyGoalInput, parseGoalInput } from '@/lib/field/goal-inputs';
import { formatCurrency } from '@/lib/money';
import { cycleSellableUom, findSellableUom, formatFocusQty } from '@/lib/quantities/sellable-units';
import { productService } from '@/services/catalog/product-service';
import {
  fetchFieldPlanProductTargets,
  fieldPlanFailure,
  loadSellableUnits,
  saveFieldPlanProductTargets,
} from '@/services/field/plan';
import { KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';
import { useMinWidth } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { type Pick, PickSheet } from './PickSheet';

/**
 * Loads the units of all the products in one call, then pairs them by product id. A product
 * without an entry passes undefined on to its draft. The order of the rows is kept.
 */
async function draftsOf(rows: readonly ProductTargetRow[]): Promise<FocusProductDraft[]> {
  const units = await loadSellableUnits(rows.map((row) => row.product_id));
  return rows.map((row) => draftFromServer(row, units.get(row.product_id)));
}

/** The products go whole, with those that the person saw: the save lays the difference over those of now. */
export interface FocusEdit {
  /**
   * `opened` is the list as it stood when the edits began, `drafts` the list on screen. Until
   * something is edited both are the same array.
   */
  focus: { opened: readonly FocusProductDraft[]; drafts: readonly FocusProductDraft[] };
}

interface ProductTargetsProps {
  storeId: string;
  month: string;
  edits: Edits<FocusEdit>;
}

export function ProductTargets({ storeId, month, edits }: ProductTargetsProps) {
  // Rows become drafts inside the read, so the cards don't appear before their pack units are
  // known. `apiAvailable` travels along to choose between the cards and the banner.
  const targets = useServerData(`focus:${storeId}:${month}`, async () => {
    const { data, apiAvailable } = await fetchFieldPlanProductTargets(storeId, month);
    return { drafts: await draftsOf(data.products), apiAvailable };
  });
  return (
    <Loaded from={targets} what="the focus products">
      {({ drafts, apiAvailable }) =>
        apiAvailable ? (
          <FocusProducts storeId={storeId} month={month} read={drafts} edits={edits} />
        ) : (
          <Banner title="Not available yet">This server has no focus products yet.</Banner>
        )
      }
    </Loaded>
  );
}

function FocusProducts({ storeId, month, read, edits }: ProductTargetsProps & { read: FocusProductDraft[] }) {
  const isWide = useMinWidth(KIT_WIDE_BREAKPOINT);
  // The answer to the last save, tagged with the read it was made over.
  const [saved, setSaved] = useState<{ in: FocusProductDraft[]; drafts: FocusProductDraft[] } | null>(null);
  // The saved answer wins for as long as the read is the very same array. A fresh read is a new
  // array, so it takes over without any reset of the state.
  const latest = saved?.in === read ? saved.drafts : read;
  const now = { focus: { opened: latest, drafts: latest } };
  // An edit held for this month comes before `now`, so work in progress is still shown after a
  // change of tab or month.
  const { opened: loaded, drafts } = edits.over(month, now).focus;
  // Passes `loaded` on unchanged as the starting list. Using the current drafts there would leave
  // no difference for the save to find.
  const setDrafts = (next: readonly FocusProductDraft[]) =>
    edits.change(month, now, { focus: { opened: loaded, drafts: next } });
  const [isBusy, setIsBusy] = useState(false);
  const [isPicking, setIsPicking] = useState(false);
  // At zero the add button is gone, which keeps the list within the maximum.
  const free = FIELD_PLAN_MAX_FOCUS - drafts.length;

  // The checks run before anything is sent: a string from `focusPayloads` is the message to show,
  // and an unchanged list ends with a notice. Only then is the starting list turned into payload
  // rows.
  async function save() {
    const products = focusPayloads(drafts);
    if (typeof products === 'string') return showErrorToast(products);
    if (draftsEqual(drafts, loaded)) return showInfoToast('Nothing changed yet.');
    // The position counts from 1 and is taken before unusable rows fall out: if the second of
    // three is invalid, the others go with 1 and 3.
    const opened = loaded.flatMap((draft, at) => {
      const row = draftToPayload(draft, at + 1);
      return row === 'invalid' ? [] : row;
    });
    setIsBusy(true);
    try {
      const answer = await saveFieldPlanProductTargets(storeId, month, { opened, rows: products });
      // It tells what was sold this month, and another one may be shown.
      const isShown = answer.month_start.startsWith(month);
      // Sales figures of another month are blanked rather than shown under this one. For month
      // 2025-03, an answer starting 2025-03-01 keeps its progress.
      const stored = await draftsOf(
        isShown ? answer.products : answer.products.map((row) => ({ ...row, progress: null })),
      );
      // The answer goes in before the edit is dropped. Without the edit the cards fall back to
      // `latest`, which would otherwise still be the list from before the save.
      setSaved({ in: read, drafts: stored });
      edits.drop(month);
      showSuccessToast('Product targets saved. Agents will see them on their next sync.');
    } catch (error) {
      console.warn('[FieldPlan] Failed to save focus products', error);
      showErrorToast(fieldPlanFailure(error, 'Could not save focus products'));
    }
    // Reached after success and failure alike, since the catch doesn't throw again. After a failed
    // save the edit is still held, so the person can retry.
    setIsBusy(false);
  }

  // The units are loaded first, because the new draft needs them to offer packs. A product without
  // units gets an empty list.
  async function add(product: { id: string; name: string }) {
    const units = await loadSellableUnits([product.id]);
    setDrafts([...drafts, newFocusDraft(product, units.get(product.id) ?? [])]);
    setIsPicking(false);
  }

  // Finds the draft by product id, so an id may stand in the list just once; the picker keeps to
  // this by hiding the ids already taken.
  const change = (next: FocusProductDraft) =>
    setDrafts(drafts.map((draft) => (draft.product_id === next.product_id ? next : draft)));
  return (
    <View style={styles.column}>
      <Hint>The goals hold for every month until you change them. {fieldPlanFocusSlotsLabel(free)}</Hint>
      {drafts.length === 0 ? <EmptyState icon="star-outline" title="No focus products yet" /> : null}
      <View style={styles.grid}>
        {drafts.map((draft) => (
          <View key={draft.product_id} style={{ flexBasis: isWide ? '31%' : '100%' }}>
            <FocusCard
              draft={draft}
              onChange={change}
              onRemove={() => setDrafts(drafts.filter((other) => other.product_id !== draft.product_id))}
            />
          </View>
        ))}
      </View>
      <View style={styles.actions}>
        <Button title="Save product targets" loading={isBusy} onPress={save} />
        {free > 0 ? <Button variant="outline" title="Add a product" onPress={() => setIsPicking(true)} /> : null}
      </View>
      {isPicking ? (
        <ProductPicker
          storeId={storeId}
          taken={drafts.map((draft) => draft.product_id)}
          onPick={add}
          onClose={() => setIsPicking(false)}
        />
      ) : null}
    </View>
  );
}

interface ProductPickerProps {
  storeId: string;
  taken: readonly string[];
  onPick(product: Pick): void;
  onClose(): void;
}

/** The catalogue is read once, however much is typed. */
function ProductPicker({ storeId, taken, onPick, onClose }: ProductPickerProps) {
  // The initializer runs on mount and stores the promise itself, so every search awaits the same
  // one. Closing the picker unmounts it, and opening it again reads anew.
  const [catalogue] = useState(() => productService.getProducts(storeId));
  return (
    <PickSheet
      title="Add a focus product"
      placeholder="Search products"
      of={`products:${storeId}`}
      tables={[]}
      find={async (text) => {
        // Taken products go before the search and the cut to 30, so they don't use up places in
        // the result.
        const free = (await catalogue).filter(({ id }) => !taken.includes(id));
        const found = findProducts(free, text, searchTextOf);
        return found.slice(0, 30).map(({ id, name, sku }) => ({ id, name, detail: sku ?? undefined }));
      }}
      onPick={onPick}
      onClose={onClose}
    />
  );
}

interface FocusCardProps {
  draft: FocusProductDraft;
  onChange(draft: FocusProductDraft): void;
  onRemove(): void;
}

function FocusCard({ draft, onChange, onRemove }: FocusCardProps) {
  const colors = useThemeColor();
  const { currencyCode: currency } = usePlace();
  // `actual` is undefined when there is no figure to show, and the badge is then left out. A zero
  // is a figure and is shown.
  const { product_name: name, uom_list: units, conversion_factor: factor, outlet_actual: actual } = draft;
  const isUnits = draft.metric_type === 'units';
  const packName = draft.target_uom_name ?? 'Unit';
  // Can be something other than a number, hence the type check before the sum in the hint. A goal
  // of 10 with a factor of 12 reads as 120 units.
  const goal = parseGoalInput(draft.target);

  // Tapping the selected metric must do nothing, or it would wipe the goal. A real switch clears
  // the goal and the outlet figure, because both were counted in the other metric: 5000 in money
  // is not 5000 packs.
  const choose = (metric: FocusProductDraft['metric_type']) => {
    if (metric === draft.metric_type) return;
    const pack = metric === 'units' ? findSellableUom(units, draft.target_uom_id) : null;
    // Revenue has no pack, so id and name become null and the factor 1. The same values stand in
    // when no pack is found for units.
    onChange({
      ...{ ...draft, metric_type: metric, target: '', outlet_actual: undefined },
      target_uom_id: pack?.uom_id ?? null,
      conversion_factor: pack?.conversion_factor ?? 1,
      target_uom_name: pack?.name ?? null,
    });
  };
  // Changes the pack but keeps the number typed, so its worth in units changes: 10 at factor 12 is
  // 120 units, and 10 at factor 1 is 10. Id, factor and name must move together.
  const nextPack = () => {
    const pack = cycleSellableUom(units, draft.target_uom_id);
    if (!pack) return;
    const { uom_id, conversion_factor } = pack;
    onChange({ ...draft, target_uom_id: uom_id, conversion_factor, target_uom_name: pack.name });
  };
  // With a single unit there is nothing to cycle to, so the chip is disabled and loses its icon.
  const canSwitch = units.length > 1;
  return (
    <Card>
      <View style={styles.card}>
        <View style={styles.head}>
          <Label style={styles.name}>{name}</Label>
          <Pressable role="button" accessibilityLabel={`Remove ${name}`} hitSlop={8} onPress={onRemove}>
            <Icon name="close-circle" size={24} color={colors.neutralSubtle} />
          </Pressable>
        </View>
        <View role="tablist" accessibilityLabel={`${name} metric`} style={styles.chips}>
          {FIELD_PLAN_PRODUCT_METRICS.map(({ key, label }) => (
            <FilterChip key={key} label={label} selected={key === draft.metric_type} onPress={() => choose(key)} />
          ))}
        </View>
        <TextField
          label={isUnits ? 'Monthly pack goal' : 'Monthly revenue goal'}
          accessibilityLabel={`${name} monthly goal`}
          placeholder={isUnits ? 'e.g. 10' : 'e.g. 5000'}
          keyboardType={isUnits ? 'number-pad' : 'decimal-pad'}
          autoCorrect={false}
          autoComplete="off"
          currency={isUnits ? null : currency}
          value={draft.target}
          onChangeText={(text) =>
            onChange({
              ...draft,
              target: isUnits ? maskIntegerGoalInput(text) : maskMoneyGoalInput(text),
            })
          }
        />
        {isUnits ? (
          <FilterChip
            label={factor > 1 ? `${packName} (×${factor})` : packName}
            accessibilityLabel={`Target unit ${packName}. ${canSwitch ? 'Tap to switch pack' : 'Only one sellable unit'}`}
            iconName={canSwitch ? 'swap-horizontal-outline' : undefined}
            disabled={!canSwitch}
            onPress={nextPack}
            style={styles.start}
          />
        ) : null}
        {isUnits && typeof goal === 'number' && goal > 0 && factor > 1 ? (
          <Hint>
            {goal} {packName} → {Math.round(goal * factor)} units
          </Hint>
        ) : null}
        {actual === undefined ? null : (
          <StatusBadge
            label={`Outlet this month: ${
              isUnits ? formatFocusQty(actual, factor, draft.target_uom_name) : formatCurrency(actual, currency)
            }`}
          />
        )}
      </View>
    </Card>
  );
}

const styles = StyleSheet.create({
  column: { gap: 12 },
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  card: { gap: 10 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  name: { flex: 1 },
  chips: { flexDirection: 'row', gap: 8 },
  start: { alignSelf: 'flex-start' },
});
