import { getCurrencySymbol, isCfaFranc, moneyWithSign } from '@/lib/money';
import { proportionalMoney, readMoney } from './money';
import {
  type BulkRowPackaging,
  levelKey,
  type PackagingLevel,
  type PackagingPlan,
  plannedPackaging,
} from './packaging';
import { isOutermostUnit, readNamePackaging, unitHint } from './packaging-text';
import type { BulkProductRow } from './row';
import { repacked, unitSaid, withAnswer, withListedCost } from './said';
import { capitalised, pluralUnit } from './unit-words';

// What a draft row's packaging and prices come to.

/** A row without packaging is sold in its one unit. */
export const rowPackaging = (row: BulkProductRow): PackagingPlan =>
  row.packaging
    ? plannedPackaging(row.packaging)
    : { levels: [{ key: levelKey(0), name: capitalised(row.uom.trim()) || 'Piece', factor: 1, provisional: false }] };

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
    // Of a pack nobody knows what a price comes to before its unit is named.
    const basis = plan.levels.length > 1 ? plan.levels.find((other) => other.key === key) : plan.levels[0];
    return basis ? proportionalMoney(text, basis.factor || 1, level.factor) : null;
  };
  const typed = row.packaging?.sellOverrides?.[level.key];
  const cost = scaled(row.cost, row.packaging?.costUnitKey);
  const isAsTyped = typed !== undefined || level.key === row.packaging?.priceUnitKey || plan.levels.length === 1;
  const worked = typed === undefined ? scaled(row.price, row.packaging?.priceUnitKey) : readMoney(typed);
  const sell = worked !== null && !isAsTyped && isCfaFranc(row.currency) ? Math.round(worked) : worked;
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
    return sell ? [`${level.name} ${moneyWithSign(getCurrencySymbol(row.currency), sell)}`] : [];
  });
  return prices.length > 1 ? prices.join(' · ') : null;
}

export type PackUnit = 'outer' | 'each';

/** What the amounts of packs are for, as one answer for many products. */
export interface AmountUnits {
  priceUnit?: PackUnit;
  costUnit?: PackUnit;
  stockUnit?: PackUnit;
}

export const KIND_OF = { priceUnit: 'price', costUnit: 'cost', stockUnit: 'stock' } as const;

/** The amounts of a pack whose unit neither the list nor a person has named. */
export function unnamedUnits(row: BulkProductRow, { levels } = rowPackaging(row)): (keyof AmountUnits)[] {
  const { packaging } = row;
  // Cartons in stock beside a plain price: it may be theirs.
  if (packaging?.uncounted && levels.length === 1)
    return !packaging.needsSellingUnit && readMoney(row.price) && !unitSaid(row, 'price') ? ['priceUnit'] : [];
  if (!packaging || levels.length < 2) return [];
  const isCounted = levels.some(({ key }) => key === packaging.stockUnitKey);
  const isPriced = packaging.priceUnitKey || levels.every(({ key }) => packaging.sellOverrides?.[key] !== undefined);
  return [
    ...(!isPriced && readMoney(row.price) ? (['priceUnit'] as const) : []),
    ...(!packaging.costUnitKey && readMoney(row.cost) ? (['costUnit'] as const) : []),
    ...(!isCounted && readMoney(row.stockQty) ? (['stockUnit'] as const) : []),
  ];
}

/** Goods sell for about their cost, up to four times that. */
const isSoldFor = (times: number) => times >= 0.8 && times <= 4;

/**
 * One answer is for many products, and a chemist sells some by the box and some by the tablet: beside a cost of 18.00 for
 * the box of 100, a price of 0.50 can only be the tablet's.
 */
function priceUnitByCost(row: BulkProductRow, costUnit?: PackUnit): PackUnit | undefined {
  const { levels } = rowPackaging(row);
  const [outer, ofCost] = [levels[0], levels.find(({ key }) => key === row.packaging?.costUnitKey)];
  const whole = outer?.factor ?? 1;
  const costed = ofCost?.factor ?? (costUnit && (costUnit === 'outer' ? whole : 1));
  const [price, cost] = [readMoney(row.price), readMoney(row.cost)];
  if (!costed || !price || !cost) return undefined;
  const [asOuter, asEach] = [price / whole, price].map((each) => isSoldFor(each / (cost / costed)));
  return asOuter === asEach ? undefined : asOuter ? 'outer' : 'each';
}

/** Where 240.00 buys a carton, 14.00 rather buys a piece, and 2,400.00 a carton too. */
function isLike(kind: 'price' | 'cost', row: BulkProductRow, example: BulkProductRow, answer: PackUnit): boolean {
  const [own, other] = [readMoney(row[kind]), readMoney(example[kind])];
  if (!own || !other) return true;
  return answer === 'outer' ? own > other / 7 : own < other * 7;
}

/** Beside 132.00 for what costs 4.60, a price of 25.00 for what costs 20.00 is for another unit. */
function isPricedOtherwise(row: BulkProductRow, example: BulkProductRow): boolean {
  const [own = 0, other = 0] = [row, example].map(
    ({ price, cost }) => (readMoney(price) ?? 0) / (readMoney(cost) ?? 0),
  );
  return own > other * 4 || own < other / 4;
}

/**
 * The row with an answer for each amount whose unit is open, and for those that the same question settled before. What the
 * list or somebody named otherwise stays. For the example by which it was asked an answer holds, whatever speaks against it.
 * An amount far from that of the example is asked about again.
 */
export function withAmountUnits(
  row: BulkProductRow,
  answers: AmountUnits,
  question?: string,
  examples: Partial<Record<keyof AmountUnits, BulkProductRow>> = {},
): BulkProductRow {
  if (row.publishedProductId) return row;
  const open = unnamedUnits(row);
  const { costUnit } = answers;
  const costUnitOf = (one: BulkProductRow) =>
    costUnit && examples.costUnit && !isLike('cost', one, examples.costUnit, costUnit) ? undefined : costUnit;
  return (['costUnit', 'priceUnit', 'stockUnit'] as const).reduce((now, unit) => {
    const given = unit === 'costUnit' ? costUnitOf(row) : answers[unit];
    if (!given) return now;
    // What is sold by the piece among cartons is counted so, too: its stock is asked about again with its price.
    const isOther = answers.priceUnit !== undefined && unnamedUnits(now).includes('priceUnit');
    if (unit === 'stockUnit' && given === 'outer' && isOther) return now;
    const answered = (of: PackUnit) =>
      withAnswer(now, KIND_OF[unit], of, { by: question, isOpen: open.includes(unit) });
    if (unit !== 'priceUnit') return answered(given);
    const example = examples.priceUnit;
    // Its cost may speak against the answer, once somebody has said its unit.
    const isCostOpen = open.includes('costUnit') && !costUnitOf(row);
    if (isCostOpen && (costUnit || (!question && example && isPricedOtherwise(row, example)))) return now;
    const isFar = example && !isLike('price', row, example, given);
    const byCost = priceUnitByCost(now);
    // Where the example has a cost against the answer, the costs of the list are for another unit than it seemed.
    const isCostWrong = example && (priceUnitByCost(example, costUnitOf(example)) ?? given) !== given;
    if (isFar && (isCostWrong || !byCost || byCost === given)) return now;
    if (isCostWrong && byCost !== given) return withListedCost(answered(given), costUnitOf(row) ?? '');
    return answered(byCost ?? given);
  }, row);
}

/** Once its cost is for another unit, a price that an answer about another product settled may be for another one too. */
export const withPriceAnswered = (
  row: BulkProductRow,
  { answer, id, example }: { answer: PackUnit; id: string; example: BulkProductRow },
): BulkProductRow => {
  const of = row.id === example.id ? answer : (priceUnitByCost(row) ?? answer);
  return withAnswer(row, 'price', of, { by: id, isOpen: false });
};

const lower = (name = 'piece') => name.toLowerCase();
const severalOf = (name?: string) => pluralUnit(lower(name)).toLowerCase();
const withArticle = (words: string) => `${/^[aeio]/.test(words) ? 'an' : 'a'} ${words}`;

export interface UnitQuestion {
  title: string;
  each: string;
  outer: string;
}

/** Asks by one product what all of them leave open: "Aburi malt: is 5.00 the price of a bottle or of a carton of 24?" */
export function unitQuestion(row: BulkProductRow, unit: keyof AmountUnits): UnitQuestion {
  const { levels } = rowPackaging(row);
  const { uncounted } = row.packaging ?? {};
  const [item, pack] = [
    lower(levels.at(-1)?.name),
    uncounted ? lower(uncounted.unit) : `${lower(levels[0]?.name)} of ${levels[0]?.factor}`,
  ];
  const [one, whole] = [withArticle(item), withArticle(pack)];
  const money = (text: string) =>
    moneyWithSign(isCfaFranc(row.currency) ? getCurrencySymbol(row.currency) : '', readMoney(text) ?? 0);
  const asked = {
    priceUnit: `is ${money(row.price)} the price of ${one} or of ${whole}?`,
    costUnit: `is ${money(row.cost)} the cost of ${one} or of ${whole}?`,
    stockUnit: `does its stock of ${row.stockQty} count ${severalOf(item)} or ${severalOf(levels[0]?.name)} of ${levels[0]?.factor}?`,
  };
  return {
    title: `${row.name.trim()}: ${asked[unit]}`,
    each: `One item, like ${one}`,
    outer: `A whole pack, like ${whole}`,
  };
}

/** Whether the merchant gave the packaging its shape, so that it no longer follows the name. */
function isShaped({ packaging }: BulkProductRow): boolean {
  if (!packaging) return false;
  const { singleUnit, names, packetChoice, confirmed, autoConfirmed, generatedFromName } = packaging;
  if (singleUnit !== undefined || names || packetChoice || (confirmed && !autoConfirmed)) return true;
  if (generatedFromName) return false;
  const { text, stockUnitKey, sellOverrides, costUnitKey, priceUnitKey } = packaging;
  return Boolean(text.trim() || stockUnitKey || sellOverrides || costUnitKey || priceUnitKey);
}

/** "Screwdriver set 6pcs" by the set: the name tells what is in it. */
const isSoldTogether = (uom: string) => /^(sets?|pairs?|kits?)$/i.test(uom.trim());

/** The row with the pack that its name tells, for as long as the merchant hasn't shaped it. */
export function inferNamePackaging(row: BulkProductRow): BulkProductRow {
  const { packaging } = row;
  if (row.publishedProductId || isShaped(row) || isSoldTogether(row.uom)) return row;
  const named = unitHint(row.uom);
  const outerUnit = packaging?.outerUnit ?? (named && isOutermostUnit(named) ? named : 'Pack');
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
  if (!best) return generated ? repacked(row, { text: '', outerUnit, confirmed: false }) : row;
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
  return repacked(row, read);
}
