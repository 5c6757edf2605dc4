import { newId } from '@/lib/ids';
import type { UndoOptionId, UndoSaleInput } from '@/lib/sales/undo/sale';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { TINY } from '../server/testing';

const { storeId, cashier, owner } = TINY;

/** Of both tins of a sale, or of one. Gives the sale as the person saw it. */
export async function undo(
  option: UndoOptionId,
  saleId: string,
  refundMethod: string | null,
  quantity = 2,
  userId: string = cashier.id,
): Promise<UndoSaleInput> {
  const actor = { role: 'manager', userId, name: null };
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor });
  if (!sale) throw new Error('There is nothing to undo.');
  // As on the screen, only what was supplied can be brought back.
  const offered = sale.lines.filter(({ notSupplied }) => option !== 'return_some' || !notSupplied);
  const picks = offered.map(({ id }) => ({ lineId: id, quantity, condition: 'sellable', staffPlaceId: null }) as const);
  await postUndoSale(storeId, {
    undoId: newId(),
    sale,
    answers: { option, picks, reasonCode: 'wrong_item', refundMethod },
    approval: { userId: owner.id, role: 'owner', label: 'Owner' },
  });
  return sale;
}
