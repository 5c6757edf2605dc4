import type { DrawerOwner } from '@/lib/cash-up/drawers';
import { wordOf } from '@/lib/values/words';

// A sale as the undo wizard sees it, and the words in which the wizard's steps speak of it.

export type UndoOptionId =
  'return_some' | 'return_everything' | 'refund_unsupplied' | 'cancel_whole_order' | 'cancel_refused_at_door';
export type UndoCondition = 'sellable' | 'damaged' | 'expired';
export type UndoRefundMethod = 'cash' | 'store_credit';
export type UndoPinRole = 'owner' | 'manager';

export interface UndoSaleLine {
  id: string;
  name: string;
  /** What the customer got, in the unit that was sold: after a short pick less than was ordered. */
  quantity: number;
  alreadyReturnedQuantity: number;
  unitPriceCents: number | null;
  /** What that quantity is worth, less its share of the sale's discount. */
  valueCents: number;
  isFractional?: boolean;
  minSellQuantity?: number | null;
  uomLabel?: string | null;
  /** Of goods that go by the piece: how many of the smallest one holds. */
  piecesInOne?: number | null;
  /** The paid line that this free one came with. */
  freeWithItemId?: string | null;
  /** Paid or charged, and missing from the delivery: only its money can come back. */
  notSupplied?: boolean;
}

/** What a sale's line came short of is a line of its own. */
export const unsuppliedLineId = (itemId: string): string => `unsupplied:${itemId}`;

export interface UndoTender {
  method: string;
  amountCents: number;
  /** Of a cheque. */
  status: string | null;
  chequeId?: string;
}

export interface UndoPlace {
  id: string;
  name: string;
  kind: 'floor' | 'van' | 'warehouse' | 'other';
  /** Its last settlement since the sale emptied it. */
  vanSettled?: boolean;
  isMainWarehouse?: boolean;
  repUserId?: string | null;
}

export interface UndoPlaceRef {
  kind: 'floor' | 'van' | 'warehouse';
  id: string | null;
  label: string | null;
}

export interface UndoOlderDebt {
  saleId: string;
  remainingCents: number;
  soldAt: string | null;
  label: string;
}

export interface UndoActor {
  role: string | null;
  userId: string | null;
  name: string | null;
  /** Has the right to refund, whatever their job is called. */
  canRefund?: boolean;
  /** For a sales rep: when their shift began, and null once it is closed. */
  shiftStartedAt?: string | null;
}

export interface UndoSaleInput {
  saleId: string;
  fulfillmentStatus: string | null;
  fulfillmentMode: string | null;
  paymentStatus: string | null;
  paymentMethod: string | null;
  saleChannel: string | null;
  customerId: string | null;
  cashierId: string | null;
  currencyCode?: string | null;
  totalCents: number;
  amountPaidCents: number;
  /** What it took from the customer's account at the checkout. */
  storeCreditCents?: number;
  /** What the sale still owes; null when only its totals can tell. */
  debtCents: number | null;
  /** Money that was paid on it and has not been handed back. Store credit is none. */
  refundableCents: number;
  /** Of what was not supplied, the part that nobody was asked to pay. */
  shortSupplyCents: number;
  /** What earlier returns were worth. */
  undoneCents: number;
  buyerPaid: boolean;
  soldAt: string;
  fullyReturned: boolean;
  isWalkIn: boolean;
  couponCents: number;
  escrowHeldCents: number;
  chequeStatus: string | null;
  tenders: readonly UndoTender[];
  lines: readonly UndoSaleLine[];
  /** False for an order that was never packed. */
  stockTaken: boolean;
  actor: UndoActor;
  connectivity: 'online' | 'offline';
  shiftStartedAt?: UndoActor['shiftStartedAt'];
  places: readonly UndoPlace[];
  soldFromPlaceId: string | null;
  returnsGoToPlaceId: string | null;
  /** Who takes back the goods of somebody else's van, and where that person sells from. */
  receivedByUserId: string | null;
  receiverSellsFromPlaceId: string | null;
  olderDebts: readonly UndoOlderDebt[];
  /** Null when it couldn't be counted. */
  drawerCashCents: number | null;
  /** Out of whose drawer the actor may pay, the likeliest first. Without any it is their own. */
  drawers?: readonly DrawerOwner[];
  balanceNote: string | null;
}

export const UNDO_REASONS = {
  nothing: 'Nothing left to undo',
  notHanded: 'The goods have not been handed over. Cancel the order.',
  notOut: 'The order has not left for delivery.',
  outUseRefused: 'The order is out for delivery. Record it as refused at the door.',
  handedIsReturn: 'The goods are with the customer. This is a return, not a cancel.',
  ownSale: 'You can only cancel your own sale.',
  shiftClosed: "This seller's shift is closed. A manager must cancel.",
  beforeShift: 'This sale was made before the current shift. A manager must cancel.',
  packedManager: 'A manager or owner must cancel an order that is being prepared.',
  packedRep: 'Reps cannot cancel an order after it is being prepared.',
  refusedCashier: 'A manager must approve a refused-at-door cancel.',
  notWithCustomer: 'The goods are not with the customer yet. Cancel as refused at the door.',
  writeOff: 'Writing off damaged or expired goods needs the owner.',
  cod: 'Cash on delivery is unpaid. Cancel the order.',
  walkInCredit: 'No customer to hold credit',
  clearedChequeCash: 'A cleared cheque is not till cash. Refund by transfer or store credit.',
  cannot: 'You cannot undo this sale.',
} as const;

export const undoSkipsItemStep = (option: UndoOptionId): boolean =>
  option === 'cancel_whole_order' || option === 'cancel_refused_at_door';

export function conditionOf(value: unknown): UndoCondition {
  const word = wordOf(value);
  return word === 'damaged' || word === 'expired' ? word : 'sellable';
}

export const isWalkInUndo = (sale: Pick<UndoSaleInput, 'isWalkIn' | 'customerId'>): boolean =>
  sale.isWalkIn || !sale.customerId?.trim();
