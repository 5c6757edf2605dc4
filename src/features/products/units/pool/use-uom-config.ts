import { useState } from 'react';
import { useServerData } from '@/components/data';
import { showAlert, showError } from '@/components/overlays/alerts';
import { useOneAtATime } from '@/components/stock/use-one-at-a-time';
import { validateUomStackBeforeSave } from '@/lib/catalog/unit-editing/stack-rules';
import type { GlobalUnitChoice } from '@/lib/catalog/unit-editing/unit-choices';
import type { StackEntry } from '@/lib/catalog/unit-stack';
import { defaultFractionalForUnitType } from '@/lib/catalog/units';
import { formatAmount } from '@/lib/money';
import { parseOptionalCostCents } from '@/lib/money/typed-amount';
import { typedQuantity } from '@/lib/quantities/typed';
import { productService } from '@/services/catalog/product-service';
import { loadGlobalUnitCatalog } from '@/services/catalog/units/global-units';
import { getProductUomStack, saveProductUomStack } from '@/services/catalog/units/unit-stacks';

/** A unit of the product while it is edited. */
export interface StackDraft extends StackEntry {
  name: string;
  /** How many base units it holds, and its price, as typed. */
  factor: string;
  price: string;
  /** Saved before: the product's own editor takes it away, with its volume prices. */
  isSaved: boolean;
}

async function loadProduct(productId: string) {
  const [product, stack] = await Promise.all([productService.getById(productId), getProductUomStack(productId)]);
  if (!product) throw new Error('Product not found');
  const units = stack.map(
    (unit): StackDraft => ({
      ...unit,
      name: unit.display_name || unit.uom_name || unit.uom_abbr || 'Unit',
      factor: String(unit.conversion_factor ?? ''),
      price: unit.sell_price_cents == null ? '' : formatAmount(unit.sell_price_cents),
      isSaved: true,
    }),
  );
  return { name: product.name ?? '', baseUomId: product.base_uom_id, units };
}

const entryOf = ({ name, factor, price, isSaved, ...entry }: StackDraft): StackEntry => ({
  ...entry,
  conversion_factor: typedQuantity(factor),
  sell_price_cents: parseOptionalCostCents(price).cents,
});

const contentOf = (stack: readonly StackDraft[]): string => JSON.stringify(stack.map(entryOf));

const added = ({ id, name, type }: GlobalUnitChoice): StackDraft => ({
  uom_id: id,
  name,
  factor: '1',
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
  const pool = useServerData('shared-unit-pool', loadGlobalUnitCatalog);
  const product = useServerData(productId ? `product-units:${productId}` : null, () => loadProduct(productId ?? ''));
  const [edited, setEdited] = useState<StackDraft[] | null>(null);
  const [savedContent, setSavedContent] = useState('');
  const [isSaving, alone] = useOneAtATime();
  const stack = edited ?? product.data?.units ?? [];
  const content = contentOf(stack);
  const isChanged = edited !== null && ![savedContent, contentOf(product.data?.units ?? [])].includes(content);
  const nameOf = (uomId: string) =>
    pool.data?.find(({ id }) => id === uomId)?.name ?? stack.find(({ uom_id }) => uom_id === uomId)?.name;

  const add = (unit: GlobalUnitChoice) => {
    if (!product.data || stack.some(({ uom_id }) => uom_id === unit.id)) return;
    setEdited([...stack, added(unit)]);
    showAlert('Added', `${unit.name} added to this product.`);
  };

  const save = async () => {
    if (!productId || !product.data) return;
    const entries = stack.map(entryOf);
    const problem = validateUomStackBeforeSave(entries, nameOf);
    if (problem) return showError('Validation required', problem);
    try {
      await saveProductUomStack(productId, entries, product.data.baseUomId);
      setEdited(stack.map((unit) => ({ ...unit, isSaved: true })));
      setSavedContent(content);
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
    add,
    change: (uomId: string, edit: Partial<StackDraft>) =>
      setEdited(stack.map((unit) => (unit.uom_id === uomId ? { ...unit, ...edit } : unit))),
    /** Of all units only this one is it then. */
    makeDefault: (uomId: string, flag: 'is_default_pos' | 'is_default_marketplace') =>
      setEdited(stack.map((unit) => ({ ...unit, [flag]: unit.uom_id === uomId }))),
    remove: (uomId: string) => setEdited(stack.filter((unit) => unit.uom_id !== uomId)),
    save: () => alone(save),
  };
}
