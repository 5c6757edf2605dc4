import { proportionalMoney, readMoney } from './money';
import {
  type BulkRowPackaging,
  levelKey,
  type PackagingLevel,
  type PackagingPlan,
  parsePackaging,
  plannedPackaging,
} from './packaging';
import { readNamePackaging, unitHint } from './packaging-text';
import type { BulkProductRow } from './row';

// What a draft row's packaging and prices come to.

/** A row without packaging is sold in its one unit. */
export const rowPackaging = (row: BulkProductRow): PackagingPlan =>
  row.packaging
    ? plannedPackaging(row.packaging)
    : { levels: [{ key: levelKey(0), name: row.uom.trim() || 'Piece', factor: 1, provisional: false }] };

/** In whole currency units. */
export interface LevelAmounts {
  cost: number | null;
  sell: number | null;
  /** The selling price was typed for this level. */
  edited: boolean;
  /** In per cent of the selling price. */
  margin: number | null;
}

export function levelAmounts(row: BulkProductRow, level: PackagingLevel, plan = rowPackaging(row)): LevelAmounts {
  const scaled = (text: string, key: string | undefined) => {
    const basis = plan.levels.find((other) => other.key === key) ?? plan.levels[0];
    return proportionalMoney(text, basis?.factor || 1, level.factor);
  };
  const typed = row.packaging?.sellOverrides?.[level.key];
  const cost = scaled(row.cost, row.packaging?.costUnitKey);
  const sell = typed === undefined ? scaled(row.price, row.packaging?.priceUnitKey) : readMoney(typed);
  return {
    cost,
    sell,
    edited: typed !== undefined,
    margin: cost === null || !sell ? null : ((sell - cost) / sell) * 100,
  };
}

/** "Carton ₵120.00 · Bottle ₵10.00", for a pack with more than one price. */
export function levelSellPriceSummary(row: BulkProductRow, plan = rowPackaging(row)): string | null {
  if (plan.error || plan.levels.length < 2 || !readMoney(row.price)) return null;
  const prices = plan.levels.flatMap((level) => {
    const { sell } = levelAmounts(row, level, plan);
    return sell ? [`${level.name} ₵${sell.toFixed(2)}`] : [];
  });
  return prices.length > 1 ? prices.join(' · ') : null;
}

/** Whether the merchant gave the packaging its shape, so that it no longer follows the name. */
function isShaped({ packaging }: BulkProductRow): boolean {
  if (!packaging) return false;
  const { singleUnit, names, stockUnitKey, packetChoice, sellOverrides, costUnitKey, priceUnitKey } = packaging;
  if (singleUnit !== undefined || names || stockUnitKey || packetChoice) return true;
  if (!packaging.autoConfirmed && (packaging.confirmed || sellOverrides || costUnitKey || priceUnitKey)) return true;
  return Boolean(packaging.text.trim() && !packaging.generatedFromName);
}

/** Prices given for the smallest unit stay with it when a pack read from the name changes. */
function baseChoices(before: BulkRowPackaging | undefined, after: BulkRowPackaging): Partial<BulkRowPackaging> {
  if (!before?.autoConfirmed) return {};
  const from = plannedPackaging(before).levels.at(-1)?.key;
  const to = parsePackaging(after).levels.at(-1)?.key;
  const price = from && before.sellOverrides?.[from];
  return {
    ...(from && before.priceUnitKey === from && { priceUnitKey: to }),
    ...(from && before.costUnitKey === from && { costUnitKey: to }),
    ...(price !== undefined && to && { sellOverrides: { [to]: price } }),
  };
}

/** The row with the pack that its name tells, for as long as the merchant hasn't shaped it. */
export function inferNamePackaging(row: BulkProductRow): BulkProductRow {
  const { packaging } = row;
  if (row.publishedProductId || isShaped(row)) return row;
  const outerUnit = packaging?.outerUnit ?? 'Pack';
  const [best] = readNamePackaging(row.name, { outerUnit }).candidates;
  const generated = packaging?.generatedFromName;
  if (generated) {
    const units = [undefined, unitHint(row.uom)];
    const tells = (name: string) =>
      units.some((unit) =>
        readNamePackaging(name, { outerUnit, unit }).candidates.some(({ text }) => text === generated),
      );
    // A name style may have taken the pack out of the name that was read.
    if (tells(row.name) || (!best && tells(row.originalName ?? ''))) return row;
  }
  if (!best) return generated ? { ...row, packaging: { text: '', outerUnit, confirmed: false } } : row;
  if (packaging?.text === best.text && generated === best.text) return row;
  const { text, suggestedNames } = best;
  const read: BulkRowPackaging = {
    text,
    outerUnit: best.outerUnit,
    ...(suggestedNames && { suggestedNames }),
    confirmed: false,
    generatedFromName: text,
    source: 'name',
  };
  return { ...row, packaging: { ...read, ...baseChoices(packaging, read) } };
}
