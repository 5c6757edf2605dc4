import { payableCents } from '@/lib/money';
import { roundBaseQuantity } from '@/lib/quantities/base';
import { numberOr } from '@/lib/values/server-row';
import { sumCents, wholeCents } from '../cents';
import { openDebtCents } from './money';
import type { UndoCondition, UndoPlace, UndoPlaceRef, UndoSaleInput, UndoSaleLine } from './sale';

// What comes back, what it is worth, and where it goes.

export const remainingUndoQty = (sold: unknown, returned: unknown): number =>
  Math.max(0, roundBaseQuantity(numberOr(sold, 0) - numberOr(returned, 0)));

export const remainingOf = (line: UndoSaleLine): number =>
  remainingUndoQty(line.quantity, line.alreadyReturnedQuantity);

/**
 * The cents of `part` when `before` of the whole has been counted already. Each is a difference of rounded running
 * totals: the last part takes what is left, and all together never come to more than the cents. With a currency, each is
 * money that there is.
 */
export function nextShareCents(
  cents: number,
  whole: number,
  before: number,
  part: number,
  currencyCode?: string | null,
): number {
  const upTo = (count: number) => {
    if (whole <= 0) return 0;
    return count >= whole ? cents : payableCents(cents * (count / whole), currencyCode);
  };
  return upTo(before + part) - upTo(before);
}

export function spreadCents(cents: number, weights: readonly number[], currencyCode?: string | null): number[] {
  const sum = (some: readonly number[]) => sumCents(some, (weight) => weight);
  const whole = sum(weights);
  return weights.map((weight, index) =>
    nextShareCents(cents, whole, sum(weights.slice(0, index)), weight, currencyCode),
  );
}

const undoValueCents = (line: UndoSaleLine, quantity: number, currencyCode?: string | null): number =>
  nextShareCents(line.valueCents, line.quantity, line.alreadyReturnedQuantity, quantity, currencyCode);

/** For show: on a sale that is half paid, half of what the goods were sold for. What came is paid before what never did. */
export function paidUndoCents(line: UndoSaleLine, quantity: number, sale: UndoSaleInput): number {
  const value = undoValueCents(line, quantity, sale.currencyCode);
  const paid = wholeCents(sale.amountPaidCents) + wholeCents(sale.storeCreditCents);
  // Goods that came back unpaid are asked for no more.
  const asked = paid + openDebtCents(sale);
  if (asked <= 0) return value;
  const missing = sumCents(sale.lines, (one) =>
    one.notSupplied ? undoValueCents(one, remainingOf(one), sale.currencyCode) : 0,
  );
  const came = asked - missing;
  return line.notSupplied
    ? nextShareCents(value, missing, 0, wholeCents(paid - came), sale.currencyCode)
    : nextShareCents(value, came, 0, paid, sale.currencyCode);
}

export const sellableUndoPlaces = (places: readonly UndoPlace[]): UndoPlace[] =>
  places.filter(({ kind }) => kind !== 'other');

export function placeRefOf(sale: UndoSaleInput, placeId: string | null | undefined): UndoPlaceRef | null {
  const place = sale.places.find(({ id }) => id === placeId);
  return place && place.kind !== 'other' ? { kind: place.kind, id: place.id, label: place.name } : null;
}

/** Back where they were sold from, unless somebody else takes them in or that van has been emptied since. */
function restockPlaceOf(sale: UndoSaleInput): UndoPlaceRef {
  const from = sale.places.find(({ id }) => id === sale.soldFromPlaceId);
  const van = from?.kind === 'van' ? from : null;
  const isTakenByOther = van && sale.receivedByUserId && sale.receivedByUserId !== (van.repUserId ?? sale.cashierId);
  const named =
    (isTakenByOther ? placeRefOf(sale, sale.receiverSellsFromPlaceId) : null) ??
    placeRefOf(sale, sale.returnsGoToPlaceId);
  if (named) return named;
  if (!van?.vanSettled) return placeRefOf(sale, from?.id) ?? { kind: 'floor', id: null, label: null };
  const warehouses = sale.places.filter(({ kind }) => kind === 'warehouse');
  const main = warehouses.find(({ isMainWarehouse }) => isMainWarehouse) ?? warehouses[0];
  return placeRefOf(sale, main?.id) ?? { kind: 'warehouse', id: null, label: 'Main warehouse' };
}

export interface AskedLine {
  id: string;
  quantity: number;
  condition: UndoCondition;
}

export interface UndoStockRow {
  lineId: string;
  quantity: number;
  /** More was asked for than is left. */
  capped: boolean;
  condition: UndoCondition;
  destination: 'restock' | 'write_off';
  sellable: boolean;
  place: UndoPlaceRef | null;
  valueCents: number;
  /** Moves no stock. */
  notSupplied: boolean;
}

/** Lines of which nothing comes back have no row. */
export function stockRowsOf(sale: UndoSaleInput, asked: readonly AskedLine[]): UndoStockRow[] {
  return sale.lines.flatMap((line): UndoStockRow[] => {
    const ask = asked.find(({ id }) => id === line.id);
    const quantity = Math.min(roundBaseQuantity(numberOr(ask?.quantity, 0)), remainingOf(line));
    if (!ask || quantity <= 0) return [];
    const notSupplied = line.notSupplied === true;
    const sellable = notSupplied || ask.condition === 'sellable';
    return [
      {
        lineId: line.id,
        quantity,
        capped: ask.quantity > remainingOf(line) + 1e-9,
        condition: notSupplied ? 'sellable' : ask.condition,
        destination: sellable ? 'restock' : 'write_off',
        sellable,
        place: sellable && !notSupplied ? restockPlaceOf(sale) : null,
        valueCents: undoValueCents(line, quantity, sale.currencyCode),
        notSupplied,
      },
    ];
  });
}
