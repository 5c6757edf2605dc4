import { type ReadDb, withLocalDb } from '@/db';
import { jsonKeySql, REJECTED_RETURN_MARKER } from '@/db/sale-sql';
import type { SaleRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { UNDO_PREVIEW_RESTART, type UndoApproval, undoSaleChanged } from '@/lib/sales/undo/preview';
import { UNDO_REASONS, type UndoSaleInput } from '@/lib/sales/undo/sale';
import { type UndoAnswers, undoSaleChoice } from '@/lib/sales/undo/steps';
import { isVoidStatus } from '@/lib/sales/void-rules';
import { readRecord } from '@/lib/values/server-row';
import { writeLocally } from '@/services/local-write';
import { cancelOrder } from './cancel-order';
import { readUndoSale } from './load-input';
import { recordReturn } from './record-return';

export { loadUndoApprovers, undoPinFailureText, verifyUndoApprovalPin } from './approvers';
export { loadUndoSaleScreenInput } from './load-input';

export interface PostedUndo {
  /** Made when the wizard opens, so that confirming twice writes once. It becomes the id of a return. */
  undoId: string;
  /** As the person saw it. */
  sale: UndoSaleInput;
  answers: UndoAnswers;
  approval: UndoApproval | null;
}

const TABLES = ['transactions', 'transaction_items', 'sales', 'sale_items', 'orders'];

/**
 * Carries out a return or a cancel: the record, its stock, the customer's account and the outbox rows, together or not at
 * all. It is planned anew on the sale as it stands in this transaction. A refusal's words are for the person.
 */
export function postUndoSale(storeId: string, { undoId, sale: seen, answers, approval }: PostedUndo): Promise<void> {
  const { saleId, actor } = seen;
  return writeLocally({ reason: 'sale-undone', tables: TABLES, label: `postUndoSale:${saleId}` }, async (write) => {
    if (await isPosted(write.db, undoId, saleId)) return;
    const current = await readUndoSale(write.db, { storeId, saleId, actor });
    // The cash and the drawer that the person saw are what they hand back, also where there is more by now.
    const { drawerCashCents, drawers } = seen;
    const sale = current && { ...current.sale, drawerCashCents, drawers };
    const choice = sale && undoSaleChoice(sale, answers, approval?.role);
    if (!sale || undoSaleChanged(seen, current.sale, choice?.money.cashRefundCents))
      throw new Error(UNDO_PREVIEW_RESTART);
    if (!choice) throw new Error(UNDO_REASONS.cannot);
    if (!choice.reason.canKeep) throw new Error(choice.reason.reasonError ?? choice.reason.pinNotes.join(' '));
    const undoing = { ...current, sale, undoId, choice, approval, at: nowIso() };
    await (choice.skipsItemStep ? cancelOrder(write, undoing) : recordReturn(write, undoing));
  });
}

export interface UndoRefusal {
  reason: string;
  /** The server takes it that the money was handed out all the same, and asks the customer for it again. */
  isMoneyOwed: boolean;
}

/** Null while it holds. Once the server has refused a posted undo, the sale stands here as it was. */
export function readUndoRefusal(undoId: string, saleId: string): Promise<UndoRefusal | null> {
  return withLocalDb(async (db) => {
    const [own, sale] = await Promise.all([undoId, saleId].map((id) => readSaleRow(db, id)));
    const isCalledOff = isVoidStatus(sale?.lifecycle_status);
    // The record that the server keeps of money for which nothing came back, beside a sale that stands.
    const isMoneyOwed = readRecord(own?.source)?.cancelledWithSale === true && !isCalledOff;
    if (isMoneyOwed || own?.notes?.includes(REJECTED_RETURN_MARKER))
      return { reason: own?.cancel_reason ?? NOT_ACCEPTED, isMoneyOwed };
    // A colleague may have cancelled the order too. The server then keeps their record, and books what both gave back.
    return isCalledOff || (await isPosted(db, undoId, saleId)) ? null : { reason: NOT_ACCEPTED, isMoneyOwed };
  });
}

const readSaleRow = (db: ReadDb, id: string) => db.getFirstAsync<SaleRow>('SELECT * FROM sales WHERE id = ?', [id]);

const NOT_ACCEPTED = 'This was not accepted.';

async function isPosted(db: ReadDb, undoId: string, saleId: string): Promise<boolean> {
  const sql = `SELECT 1 FROM sales WHERE id = ?1 OR id = ?2 AND ${jsonKeySql('source', 'undo.undoId')} = ?1`;
  return (await db.getFirstAsync(sql, [undoId, saleId])) !== null;
}
