import { readMoney } from '@/lib/intake/money';
import type { PackagingLevel } from '@/lib/intake/packaging';
import { isPackagingMeasureUnit } from '@/lib/intake/packaging-text';
import { type ProfileChoice, settleRowPackagingForProfile } from '@/lib/intake/profile';
import { type BulkProductRow, namesNoUnit } from '@/lib/intake/row';
import { levelAmounts, rowPackaging, unnamedUnits } from '@/lib/intake/row-packaging';
import { lowStockLevel, unitSaid } from '@/lib/intake/said';
import { countNounName, pluralUnit } from '@/lib/intake/unit-words';
import { getCurrencySymbol, moneyWithSign } from '@/lib/money';

// A few products of a list as the till will sell them: one figure taken for another shows there at a glance.

export interface TillSample {
  id: string;
  name: string;
  /** "Box of 100 GH₵2,000.00 · Tablet GH₵20.00". */
  prices: string;
  /** "30 boxes in stock · cost GH₵14.00 a box". */
  rest: string;
}

const unitCount = ({ packaging }: BulkProductRow, levels: readonly PackagingLevel[]) =>
  packaging?.uncounted ? 2 : levels.length;

const dearest = (row: BulkProductRow): number =>
  Math.max(
    readMoney(row.price) ?? 0,
    ...Object.values(row.packaging?.sellOverrides ?? {}).map((own) => readMoney(own) ?? 0),
  );

/** The first one, the one with the highest price, and one with several units; where they are the same, the next ones. */
function chosen(rows: readonly BulkProductRow[]): BulkProductRow[] {
  const highest = rows.reduce<BulkProductRow | undefined>(
    (most, row) => (most && dearest(most) >= dearest(row) ? most : row),
    undefined,
  );
  const packed = rows.filter((row) => row !== rows[0] && row !== highest);
  const several = packed.find((row) => unitCount(row, rowPackaging(row).levels) > 1);
  return [...new Set([rows[0], highest, several, ...rows.slice(1, 4)])].flatMap((row) => row ?? []).slice(0, 3);
}

const counted = (count: string, unit: string) => {
  const word = unit.toLowerCase();
  if (!word || isPackagingMeasureUnit(word)) return [count, word].filter(Boolean).join(' ');
  return `${count} ${count === '1' ? word : pluralUnit(word).toLowerCase()}`;
};

function sampleOf(row: BulkProductRow, isTaxed: boolean): TillSample {
  const plan = rowPackaging(row);
  const { uncounted, costUnitKey, stockUnitKey } = row.packaging ?? {};
  const money = (amount: number) => moneyWithSign(getCurrencySymbol(row.currency), amount);
  const isPlain = plan.levels.length === 1 && !uncounted && namesNoUnit(row);
  const nameOf = (key?: string) => {
    const level = plan.levels.length === 1 ? plan.levels[0] : plan.levels.find((one) => one.key === key);
    return isPlain ? '' : (level?.name ?? '');
  };
  const known = plan.levels.flatMap((level) => {
    const { sell } = levelAmounts(row, level, plan);
    const unit = level.factor > 1 ? `${level.name} of ${level.factor}` : nameOf(level.key);
    return sell ? [`${unit} ${money(sell)}`.trim()] : [];
  });
  const waiting = [
    ...(readMoney(uncounted?.price ?? '')
      ? [`${uncounted?.unit} of ? ${money(readMoney(uncounted?.price ?? '') ?? 0)}`]
      : []),
    ...(readMoney(uncounted?.each ?? '') ? [`${nameOf()} ${money(readMoney(uncounted?.each ?? '') ?? 0)}`.trim()] : []),
  ];
  const price = readMoney(row.price);
  const isAsked = unnamedUnits(row, plan).includes('priceUnit');
  const open = price ? `${money(price)}, for which unit?` : row.price.trim() || 'No price';
  const packs = Number(uncounted?.stock) ? [counted(uncounted?.stock ?? '', uncounted?.unit ?? '')] : [];
  // Beside whole packs they are single items; alone they may be either.
  const isItems = !uncounted || packs.length > 0;
  const stock = [
    ...packs,
    ...(Number(row.stockQty) ? [counted(row.stockQty, isItems ? nameOf(stockUnitKey) : '')] : []),
  ];
  // The usual level goes without saying.
  const low =
    row.lowStockUnit !== undefined && !uncounted && counted(row.lowStockThreshold, nameOf(lowStockLevel(row)?.key));
  const cost = readMoney(uncounted?.cost ?? row.cost);
  // A roll's stands there too, while nobody has said how many yards that holds.
  const ofPack = uncounted && (uncounted.cost ? uncounted.unit : countNounName(unitSaid(row, 'cost')));
  const ofCost = ofPack ?? nameOf(costUnitKey);
  return {
    id: row.id,
    name: row.name.trim(),
    prices: (!isAsked && (uncounted ? waiting : known).join(' · ')) || open,
    rest: [
      stock.length ? `${stock.join(' + ')} in stock` : 'none in stock',
      ...(low ? [`low at ${low}`] : []),
      ...(row.taxExempt ? ['no tax'] : isTaxed ? ['with tax'] : []),
      ...(cost ? [`cost ${money(cost)}${ofCost && ` per ${ofCost.toLowerCase()}`}`] : []),
    ].join(' · '),
  };
}

/** `isTaxed` where the outlet collects taxes. */
export const tillSamples = (rows: readonly BulkProductRow[], profile?: ProfileChoice, isTaxed = false): TillSample[] =>
  chosen(rows).map((row) => sampleOf(settleRowPackagingForProfile(row, profile), isTaxed));
