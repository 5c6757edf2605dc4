/*
 * Supplies first figures for a product's units, either from a table of presets found by id or as a
 * guess from a pack's label. The guess scales the price of one base unit, except for a carton,
 * which starts from what the purchase costs.
 */
import { payableCents } from '@/lib/money';

interface PresetPack {
  name: string;
  qty: number;
  /**
   * For the whole pack: 24 tins at 900 would be 21600 singly, and the carton asks 20000.
   */
  priceCents: number;
  posEnabled: boolean;
  marketplaceEnabled: boolean;
}

/** A starting point for the units of typical goods. */
export interface UnitPreset {
  id: string;
  name: string;
  category: string;
  baseUnit: string;
  basePriceCents: number;
  purchaseUnit: string;
  purchaseQty: number;
  /**
   * For the whole purchase unit, so a bag of 30 sachets costs 1000, not each sachet.
   */
  purchaseCostCents: number;
  sellingUnits: PresetPack[];
}

const pack = (name: string, qty: number, priceCents: number): PresetPack => ({
  name,
  qty,
  priceCents,
  posEnabled: true,
  marketplaceEnabled: true,
});

// biome-ignore format: a table
export const GH_FMCG_PRESETS: readonly UnitPreset[] = [
  { id: 'purewater', name: 'Sachet Water (Standard Bag)', category: 'Water & Sachets', baseUnit: 'Sachet', basePriceCents: 50,
    purchaseUnit: 'Bag', purchaseQty: 30, purchaseCostCents: 1000, sellingUnits: [pack('Bag', 30, 1200)] },
  { id: 'noodles', name: 'Instant Noodles (70 g)', category: 'Noodles', baseUnit: 'Pack', basePriceCents: 400,
    purchaseUnit: 'Carton', purchaseQty: 40, purchaseCostCents: 12400, sellingUnits: [pack('Carton', 40, 14400), pack('3-Pack', 3, 1100)] },
  { id: 'mineral-water', name: 'Mineral Water (500 ml)', category: 'Water & Sachets', baseUnit: 'Bottle', basePriceCents: 300,
    purchaseUnit: 'Carton', purchaseQty: 24, purchaseCostCents: 4800, sellingUnits: [pack('Carton', 24, 6000), pack('12-Pack', 12, 3200)] },
  { id: 'milk-tin', name: 'Evaporated Milk (160 g)', category: 'Dairy & Milk', baseUnit: 'Tin', basePriceCents: 900,
    purchaseUnit: 'Carton', purchaseQty: 24, purchaseCostCents: 17400, sellingUnits: [pack('Carton', 24, 20000)] },
];

export const getPresetById = (id: string | null | undefined): UnitPreset | null =>
  GH_FMCG_PRESETS.find((preset) => preset.id === id) ?? null;

/**
 * Apart from the carton, a label finds its figures by its lower-cased text in the map below. One
 * that is renamed here alone falls back to the general guess.
 */
export const QUICK_ADD_CHIP_LABELS = ['Carton', 'Crate', 'Bag', '3-Pack', 'Half Crate', 'Bundle'] as const;

/** How many a pack holds, and for how many it sells. */
const USUAL_PACKS = new Map<string, [holds: number, costs: number]>([
  ['crate', [24, 22]],
  ['bag', [30, 27]],
  ['3-pack', [3, 2.8]],
  ['half crate', [12, 11]],
  ['bundle', [6, 5.5]],
]);

export function guessQuickAddUnit(
  label: string,
  known: { basePriceCents: number; purchaseQty?: number | null; purchaseCostCents: number; currency?: string | null },
): { qty: number; priceCents: number } {
  const key = label.toLowerCase();
  const payable = (cents: number) => payableCents(cents, known.currency);
  // A missing or zero quantity becomes 40. The price is the cost plus 15 percent: 4800 gives about
  // 5520 before payableCents.
  if (key === 'carton') return { qty: known.purchaseQty || 40, priceCents: payable(known.purchaseCostCents * 1.15) };
  // An unknown label holds 10 for the price of 9. A crate at a base price of 300 gives 24 for
  // 6600.
  const [qty, costs] = USUAL_PACKS.get(key) ?? [10, 9];
  return { qty, priceCents: payable(known.basePriceCents * costs) };
}
