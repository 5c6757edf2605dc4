/*
 * Lets the units of a product be edited as typed text and saved as one stack. Loaded units become
 * drafts, and each edit replaces the whole draft list, beside which the list from before the first
 * edit is kept. A save checks the text, reads the product again, merges the edits into what is
 * stored now and checks the resulting numbers. Only then does it ask about changed prices and
 * write. The saved list becomes the new starting point, so nothing counts as changed until the
 * next edit.
 */
import { useState } from 'react';
import { useServerData } from '@/components/data';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { showAlert, showError } from '@/components/overlays/alerts';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { missingSizeMessage, withOthersUnits } from '@/lib/catalog/unit-editing/payload';
import { cheapPackProblem, validateUomStackBeforeSave } from '@/lib/catalog/unit-editing/stack-rules';
import type { GlobalUnitChoice } from '@/lib/catalog/unit-editing/unit-choices';
import type { StackEntry } from '@/lib/catalog/unit-stack';
import { defaultFractionalForUnitType } from '@/lib/catalog/units';
import { fieldAmount } from '@/lib/money';
import { parseOptionalCostCents } from '@/lib/money/typed-amount';
import { positiveQuantity, typedQuantity } from '@/lib/quantities/typed';
import { loadEditableUnits } from '@/services/catalog/units/edit-units';
import { cacheGlobalUnitReferences, loadGlobalUnitCatalog } from '@/services/catalog/units/global-units';
import { saveProductUomStack } from '@/services/catalog/units/unit-stacks';
import { watchKeptPrices } from '@/services/catalog/workspace/kept-prices';
import { askForAllOutlets } from '../ask-for-all-outlets';

/** A unit of the product while it is edited. */
export interface StackDraft extends StackEntry {
  name: string;
  /** How many base units it holds, and its price, as typed. */
  factor: string;
  price: string;
  /** Saved before: the product's own editor takes it away, with its volume prices. */
  isSaved: boolean;
}

/**
 * Serves both the screen and the fresh reading at the start of a save, so both give drafts of the
 * same form. A price of null becomes an empty text, while 0 stays an amount.
 */
async function loadProduct(productId: string, storeId: string, currencyCode?: string | null) {
  const stored = await loadEditableUnits(productId, { kind: 'store', storeId, merchantId: null });
  const units = stored.stack.map(
    (unit): StackDraft => ({
      ...unit,
      name: unit.display_name || unit.uom_name || 'Unit',
      factor: String(unit.conversion_factor ?? ''),
      price: unit.sell_price_cents == null ? '' : fieldAmount(unit.sell_price_cents, currencyCode),
      isSaved: true,
    }),
  );
  return { ...stored, units };
}

/**
 * Takes off the four fields that only a draft has. The numbers are read from the text and replace
 * those in the entry, which are out of date once somebody has typed.
 */
const entryOf = ({ name, factor, price, isSaved, ...entry }: StackDraft): StackEntry => ({
  ...entry,
  conversion_factor: typedQuantity(factor),
  sell_price_cents: parseOptionalCostCents(price).cents,
});

/**
 * Compares what would be saved, so another spelling of the same number is no change. The order of
 * the rows does count.
 */
const contentOf = (stack: readonly StackDraft[]): string => JSON.stringify(stack.map(entryOf));

/** A blank would be saved as a pack of 1, and a price that is none as no price. */
function typedProblem(stack: readonly StackDraft[], outletCents?: number): string | null {
  // Finds the first wrong row only. Prices are compared once every row has a size above zero and a
  // readable price.
  const wrong = stack.find(({ factor, price }) => !positiveQuantity(factor) || parseOptionalCostCents(price).invalid);
  if (!wrong) {
    const named = stack.map((unit) => ({ ...entryOf(unit), display_name: unit.name }));
    return cheapPackProblem(named, outletCents);
  }
  // When both texts of the row are wrong, the missing size is the one reported.
  return positiveQuantity(wrong.factor)
    ? `The price of one ${wrong.name} is no amount.`
    : missingSizeMessage(wrong.name);
}

/**
 * Not being marked as saved, the unit can get its first price without the question about all
 * outlets. It is no default until makeDefault says so.
 */
const added = ({ id, name, type }: GlobalUnitChoice, isBase: boolean): StackDraft => ({
  uom_id: id,
  name,
  // Nobody is asked how many base units a base unit holds.
  factor: isBase ? '1' : '',
  price: '',
  isSaved: false,
  allow_buying: true,
  allow_selling: true,
  warehouse_enabled: true,
  pos_enabled: true,
  marketplace_enabled: true,
  is_fractional: defaultFractionalForUnitType(type),
});

/** The shared units and, with a product, the ones that it has. */
export function useUomConfig(productId: string | undefined) {
  const { storeId, currencyCode } = useOutletMoney();
  const pool = useServerData<GlobalUnitChoice[]>('shared-unit-pool', (_, later) => loadGlobalUnitCatalog(later));
  const product = useServerData(productId ? `product-units:${productId}` : null, () =>
    loadProduct(productId ?? '', storeId, currencyCode),
  );
  /** With the units as they stood when the editing began. */
  const [edited, setEdited] = useState<{ from: StackDraft[]; units: StackDraft[] } | null>(null);
  const [isSaving, alone] = useOneAtATime();
  const loaded = product.data?.units ?? [];
  // The loaded units show through until the first edit; from then on the drafts win over anything
  // loaded later.
  const stack = edited?.units ?? loaded;
  const isChanged = edited !== null && contentOf(edited.from) !== contentOf(edited.units);
  // The starting list is set by the first edit and kept by later ones. If it moved along, changes
  // would go unnoticed and the merge would compare with the wrong state.
  const edit = (units: StackDraft[]) => setEdited({ from: edited?.from ?? loaded, units });
  const nameOf = (uomId: string) =>
    pool.data?.find(({ id }) => id === uomId)?.name ?? stack.find(({ uom_id }) => uom_id === uomId)?.name;

  const priceBefore = (uomId: string) => (edited?.from ?? loaded).find(({ uom_id }) => uom_id === uomId)?.price;

  const add = (unit: GlobalUnitChoice) => {
    // The base unit isn't known before the product is loaded. A unit may be in the stack once, as
    // every lookup goes by its id.
    if (!product.data || stack.some(({ uom_id }) => uom_id === unit.id)) return;
    const { baseUomId } = product.data;
    // With a known base only that unit starts with a size of 1. Without one, the first unit added
    // does, and a second starts blank.
    edit([...stack, added(unit, baseUomId ? unit.id === baseUomId : stack.length === 0)]);
    showAlert('Added', `${unit.name} added to this product.`);
  };

  const save = async () => {
    if (!productId || !product.data) return;
    // Has to look at the text: entryOf keeps the cents of a price but drops the mark that it was
    // invalid.
    const typed = typedProblem(stack, product.data.outletPrices.get(product.data.baseUomId ?? ''));
    if (typed) return showError('Validation required', typed);
    try {
      // Others may have saved since the editing began. The merge gets the opened, the edited and
      // the current rows, so a price set to 51,000 elsewhere stays when only a switch was changed
      // here.
      const { baseUomId, costCents, units: current } = await loadProduct(productId, storeId, currencyCode);
      const units = withOthersUnits({ opened: edited?.from ?? loaded, rows: stack }, current);
      const entries = units.map(entryOf);
      // Saved without a cost, the base unit would take the product's away.
      for (const entry of entries) if (entry.uom_id === baseUomId) entry.buy_cost_cents ??= costCents;
      // The merged rows can hold changes by others that the check of the typed text never saw.
      const problem = validateUomStackBeforeSave(entries, nameOf);
      if (problem) return showError('Validation required', problem);
      // Compares price texts with those from the start, for saved units only: 510 turned into 520
      // asks, a new unit doesn't. A refusal leaves the drafts as they are.
      const isRepriced = stack.some(({ uom_id, price, isSaved }) => isSaved && priceBefore(uom_id) !== price);
      if (isRepriced && !(await askForAllOutlets(storeId))) return;
      // Started before the write and finished by calling its result after it; the two must stay on
      // either side of the save.
      const sinceSave = await watchKeptPrices({ kind: 'store', storeId, merchantId: null }, productId);
      // A pack whose unit this device hasn't heard of yet would be missing when the product is read again.
      const used = (pool.data ?? []).filter(({ id }) => entries.some(({ uom_id }) => uom_id === id));
      await cacheGlobalUnitReferences(used.map(({ abbr, ...unit }) => ({ ...unit, abbreviation: abbr })));
      await saveProductUomStack(productId, entries, baseUomId);
      const saved = units.map((unit) => ({ ...unit, isSaved: true }));
      // The same list on both sides means no changes. The new units now count as saved, so
      // repricing them later will ask.
      setEdited({ from: saved, units: saved });
      await sinceSave();
      showAlert('Success', 'Unit settings saved successfully.');
    } catch (error) {
      console.warn('[UomConfig] Could not save', error);
      showError('Error', 'Failed to save.');
    }
  };

  return {
    pool,
    product,
    stack,
    isChanged,
    isSaving,
    priceBefore,
    add,
    change: (uomId: string, news: Partial<StackDraft>) =>
      edit(stack.map((unit) => (unit.uom_id === uomId ? { ...unit, ...news } : unit))),
    /** Of all units only this one is it then. */
    makeDefault: (uomId: string, flag: 'is_default_pos' | 'is_default_marketplace') =>
      edit(stack.map((unit) => ({ ...unit, [flag]: unit.uom_id === uomId }))),
    remove: (uomId: string) => edit(stack.filter((unit) => unit.uom_id !== uomId)),
    save: () => alone(save),
  };
}
