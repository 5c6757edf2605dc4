/*
 * Holds the cart's rules as functions that return new arrays and leave their input alone, so they
 * fit React state updates. withOffer and withQuantity keep a line at or above its seller's
 * minimum; groupBySeller splits the lines, and ordersFor makes an order of each group.
 */
import { productById, type SourcingOffer, type SourcingPurchaseOrder, sellerById } from './sample';

export interface SourcingCartLine {
  offerId: string;
  sellerId: string;
  productId: string;
  packLabel: string;
  unitPriceGhs: number;
  /** It is never less. */
  moq: number;
  qty: number;
}

export interface SellerGroup {
  sellerId: string;
  sellerName: string;
  lines: SourcingCartLine[];
  subtotal: number;
}

type Lines = readonly SourcingCartLine[];

export function withOffer(lines: Lines, offer: SourcingOffer, qty = offer.moq): SourcingCartLine[] {
  const { id: offerId, sellerId, productId, packLabel, unitPriceGhs, moq } = offer;
  // Offers are matched by offer id, so the same product from two sellers makes two lines.
  const before = lines.find((line) => line.offerId === offerId);
  if (before) {
    const more = Math.max(before.qty + qty, moq);
    // The line keeps its place and the price it was first added at; the other lines stay the same
    // objects.
    return lines.map((line) => (line === before ? { ...line, qty: more } : line));
  }
  return [...lines, { offerId, sellerId, productId, packLabel, unitPriceGhs, moq, qty: Math.max(qty, moq) }];
}

/**
 * Fractions are cut before the minimum applies: with a moq of 10, 12.7 gives 12 and 9.5 gives 10.
 * Asking for 0 also gives 10, so a line is taken out with removeLine instead.
 */
export const withQuantity = (lines: Lines, offerId: string, qty: number): SourcingCartLine[] =>
  lines
    .map((line) => (line.offerId === offerId ? { ...line, qty: Math.max(line.moq, Math.floor(qty)) } : line))
    .filter((line) => line.qty > 0);

export const totalOf = (lines: Lines): number => lines.reduce((sum, line) => sum + line.unitPriceGhs * line.qty, 0);

/** Each seller's lines, in the order in which the sellers came into the cart. */
export function groupBySeller(lines: Lines): SellerGroup[] {
  // A Set keeps the order of first insertion: kola, rice, water gives densu with kola and water,
  // then volta with rice.
  return [...new Set(lines.map(({ sellerId }) => sellerId))].map((sellerId) => {
    const own = lines.filter((line) => line.sellerId === sellerId);
    return { sellerId, sellerName: sellerById(sellerId)?.name ?? sellerId, lines: own, subtotal: totalOf(own) };
  });
}

/**
 * Ranges from 100000 to 999999, so there is no leading zero to lose and the length is fixed.
 */
const sixDigits = () => String(100_000 + Math.floor(Math.random() * 900_000));

/** One order a seller. */
export const ordersFor = (lines: Lines, warehouseId: string, now: Date): SourcingPurchaseOrder[] =>
  groupBySeller(lines).map((group, index) => ({
    id: `po-mock-${now.getTime()}-${index}`,
    sellerId: group.sellerId,
    status: 'placed',
    placedAt: now.toISOString().slice(0, 10),
    totalGhs: group.subtotal,
    warehouseId,
    lineSummary: group.lines
      .map(({ productId, qty }) => `${productById(productId)?.name ?? 'Item'} ×${qty}`)
      .join(' · '),
    deliveryCode: sixDigits(),
  }));
