/*
 * Holds the steps of an undo that work from one Undoing: the record of who did it, the matching of
 * chosen lines to sale items, and the writes to stock, cheques and older debts. undoneLines is the
 * link between choice and sale, and restock builds on it. The writing steps take the caller's
 * LocalWrite and don't order themselves: settleOlderDebts expects the credit to be on the account
 * before it runs.
 */
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { inBaseUnits } from '@/lib/quantities/base';
import { isEarlierBalanceLineId } from '@/lib/receivables/earlier-balance';
import type { SaleDetail, SaleItemLine } from '@/lib/sales/sale-record';
import { legCents, REFUND_WAYS, UNDO_CREDIT_KEY } from '@/lib/sales/undo/legs';
import { type UndoApproval, undoReasonOf } from '@/lib/sales/undo/preview';
import { type UndoSaleInput, unsuppliedLineId } from '@/lib/sales/undo/sale';
import type { UndoChoice } from '@/lib/sales/undo/steps';
import type { LocalWrite } from '@/services/local-write';
import { refreshPaidSales } from '@/services/receivables';
import { cancelCheque } from '@/services/receivables/cheques/corrections';
import { insertUseCreditAllocations } from '@/services/receivables/shares/store-credit';
import { type InventoryAdjustment, writeStockMovements } from '@/services/stock/movements';

// What a return and a cancel do alike.

export interface Undoing {
  undoId: string;
  at: string;
  sale: UndoSaleInput;
  detail: SaleDetail;
  choice: UndoChoice;
  /**
   * Null leaves the three approver fields of the record null as well.
   */
  approval: UndoApproval | null;
}

/** Who did it, out of whose drawer, and where the value went, for the timeline, the drawer and the server's check. */
export function undoRecordOf({ undoId, sale, choice, approval }: Undoing) {
  // Keeps kind, method and amount, and leaves out the sale and cheque ids that a line may carry.
  const money = choice.money.lines.map(({ kind, method, amountCents }) => ({ kind, method, amountCents }));
  const refund = money.find(({ kind }) => kind === 'refund');
  const creditCents = legCents(money, 'store_credit');
  const { drawer } = choice.money;
  // Used where nothing was refunded. Store credit goes before debt: 600 off a debt and 400 as
  // credit is told as 'Store credit', with 400 as refundCents.
  const unpaidLabel = creditCents > 0 ? 'Store credit' : money.length > 0 ? 'Off amount owed' : 'No money back';
  return {
    undoId,
    optionId: choice.optionId,
    reasonCode: choice.reasonCode,
    undoLegs: { money },
    operatorUserId: sale.actor.userId,
    operatorName: sale.actor.name,
    ...(drawer && drawer.userId !== sale.actor.userId && { drawerUserId: drawer.userId }),
    approverUserId: approval?.userId ?? null,
    approverRole: approval?.role ?? null,
    // An own PIN is told by the two names being the same.
    approverName: approval && (approval.userId === sale.actor.userId ? sale.actor.name : approval.label),
    refundLabel: refund ? `Refund by ${REFUND_WAYS[refund.method ?? '']}` : unpaidLabel,
    refundCents: legCents(money, 'refund') || creditCents || legCents(money, ...money.map(({ kind }) => kind)),
  };
}

/**
 * Quantities are typed in the unit of sale. For 2 cartons of 24 pieces the factor is 24 / 2 = 12,
 * and 0.0833 of a carton comes to 1 piece.
 */
export const baseQuantityOf = (item: SaleItemLine, quantity: number): number =>
  inBaseUnits(quantity, item.baseQuantity / item.selectedQuantity);

export function undoneLines({ choice, detail }: Undoing) {
  // One item can be matched twice, once by its own id for goods that came and once by its
  // unsupplied id for those that didn't. A chosen line that matches no item drops out.
  return choice.lines.flatMap((line) =>
    detail.items
      .filter(({ id }) => line.lineId === (line.notSupplied ? unsuppliedLineId(id) : id))
      .map((item) => ({ ...line, item })),
  );
}

/** Only goods that had left, and that can be sold again. A line without a product stands for itself. */
export function restock(
  write: LocalWrite,
  undoing: Undoing,
  document: (lineId: string) => Pick<InventoryAdjustment, 'id' | 'referenceType' | 'referenceId'>,
) {
  const { sale, detail, choice, at } = undoing;
  const movements = undoneLines(undoing).flatMap(({ item, quantity, sellable, placeId, notSupplied }) => {
    // Damaged goods get no movement at all: they left stock with the sale and simply stay out of
    // it.
    if (!sale.stockTaken || !sellable || notSupplied || !item.productId || item.productId === item.id) return [];
    const goods = { productId: item.productId, locationId: placeId, delta: baseQuantityOf(item, quantity) };
    const cause = { adjustmentType: 'return', reason: undoReasonOf(choice), adjustedBy: sale.actor.userId };
    return [{ ...document(item.id), ...goods, ...cause, storeId: detail.storeId, timestamp: at }];
  });
  return writeStockMovements(write, movements);
}

export async function cancelHeldCheques(write: LocalWrite, { undoId, sale, choice }: Undoing): Promise<void> {
  for (const { chequeId } of choice.money.lines) {
    const reason = `Sale #${formatShortOrderReference(sale.saleId)} undone`;
    const by = { userId: sale.actor.userId, displayName: sale.actor.name };
    if (chequeId) await cancelCheque(write, chequeId, { ...by, reason, undoId });
  }
}

/** The value is on the account by now; this says which sales it pays. An earlier balance falls with the due by itself. */
export async function settleOlderDebts(write: LocalWrite, { undoId, sale, detail, choice }: Undoing): Promise<void> {
  // Lines that name no sale have nothing to be allocated to, and an earlier balance is no sale
  // row.
  const lines = choice.money.lines.flatMap(({ saleId, amountCents }) =>
    saleId && !isEarlierBalanceLineId(saleId) ? [{ saleId, amountCents }] : [],
  );
  const { storeId, customerId } = detail;
  if (!customerId) return;
  // Built from the undoId, so the same undo yields the same key again.
  const idempotencyKey = `${UNDO_CREDIT_KEY}${undoId}`;
  await insertUseCreditAllocations(write, {
    storeId,
    customerId,
    lines,
    idempotencyKey,
    recordedBy: sale.actor.userId,
  });
  // Comes after the allocations, since they are what changes how much of these sales is paid.
  await refreshPaidSales(
    write,
    storeId,
    lines.map(({ saleId }) => saleId),
  );
}
