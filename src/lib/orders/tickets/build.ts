/*
 * Assembles the ticket that the fulfilment screen works with from a sale record, its items and the
 * figures of the customer's account. Who owns the order is settled first, because the money
 * depends on it, and the cash-on-delivery hold depends on the money. The steps are derived last,
 * from the finished ticket. It only computes from what it is given, so a change in the records or
 * the viewer needs a new ticket.
 */
import { readDeliveryFieldsFromSource } from '@/lib/sales/delivery-source';
import type { mapItemRow, SalesRecord } from '@/lib/sales/sale-record';
import { trimmedText } from '@/lib/values/words';
import { evaluateOrderCancelEligibility } from '../cancel-eligibility';
import { parseStage } from '../fulfillment-stages';
import { formatShortOrderReference, packNameOf } from '../order-texts';
import { isPosOriginatedSale } from '../stage-change';
import { deriveTicketActions } from './actions';
import {
  cappedRemainderCents,
  codDeliveryFor,
  computeTicketLineDisplayTotalCents,
  type OwedFigures,
  outstandingCentsOf,
  parseTicketMoney,
  shortSupplyOf,
  unsuppliedMoneyOf,
} from './money';
import type { FulfilmentTicket, TicketAuthority, TicketLine, TicketViewer } from './types';

type Item = ReturnType<typeof mapItemRow>;

/** All that is read for one ticket. It is the same for whoever looks. */
export interface TicketSource extends OwedFigures {
  record: SalesRecord;
  items: readonly Item[];
  /** Is paid to the shop as well, and still to be collected. */
  deliveryFeeCents?: number;
  /**
   * Null fields here mean different things: the shipping stays null on the ticket, while the date
   * falls back to the record's.
   */
  localOrderRow?: { shipping_cents: number | null; expected_delivery_at: string | null } | null;
}

export function buildTicket(source: TicketSource, looking: TicketViewer): FulfilmentTicket {
  const { record, localOrderRow, codRemainingCents, waitingChequeCents = 0 } = source;
  // Whoever was given an order packs it, as in the packing list.
  const isTheirs = looking.userId !== null && record.assigneeId === looking.userId;
  // Widens only the right to fulfil; the right to take payment stays the viewer's own. The copy
  // must be used from here on, or assigned staff would see their steps blocked.
  const viewer = { ...looking, canFulfil: looking.canFulfil || isTheirs };
  const authority: TicketAuthority = isPosOriginatedSale(record)
    ? { kind: 'local' }
    : { kind: 'marketplace', orderId: record.id, prepaid: record.buyerPaid };
  const money = parseTicketMoney({ ...source, authority });
  // Needs the parsed money, because the outstanding amount stands in when the account gives no
  // remaining figure.
  const codDelivery = codDeliveryFor({ method: record.paymentMethod, money, codRemainingCents, viewer });
  // A delivery that owes 7000 while its collection cap is 0 has nothing outstanding, so the whole
  // 7000 is shown as waiting on a cheque. Otherwise the figure from the source is kept, or 0
  // without one.
  const ticket = {
    id: record.id,
    storeId: record.storeId,
    code: formatShortOrderReference(record.id),
    cashierId: record.cashierId,
    fulfillmentStatus: record.fulfillmentStatus,
    saleChannel: record.saleChannel,
    visitId: record.visitId,
    metadata: record.metadata,
    placedAt: record.createdAt,
    customerName: trimmedText(record.customerName) ?? 'Walk-in',
    customerPhone: record.customerPhone,
    deliveryAddress: record.deliveryAddress,
    customerId: record.customerId,
    note: record.notes,
    authority,
    ...handoverAndGoodsOf(source),
    stage: parseStage(record.fulfillmentStatus),
    fulfilFrom: record.fulfilFrom,
    packedBeforeEditAt: record.packedBeforeEditAt,
    money,
    lines: source.items.map(lineOf),
    charges: {
      subtotalCents: record.subtotalCents,
      taxCents: record.taxCents,
      shippingCents: localOrderRow?.shipping_cents ?? null,
      deliveryFeeCents: source.deliveryFeeCents ?? 0,
      totalCents: record.totalCents,
      remainingDueCents: cappedRemainderCents(record, source.collectCapCents),
      shortSupplyCents: shortSupplyOf(record),
      ...unsuppliedMoneyOf(record, source),
    },
    paymentMethod: record.paymentMethod,
    // Nothing is to be collected for a delivery that still owes: a cheque is to bring it.
    waitingChequeCents: codDelivery && outstandingCentsOf(money) <= 0 ? codDelivery.owedCents : waitingChequeCents,
    codDelivery,
    cancelEligible: evaluateOrderCancelEligibility(record, viewer).eligible,
  };
  // Takes the widened viewer, and the ticket complete with money, goods and handover, since the
  // steps read all three.
  return { ...ticket, ...deriveTicketActions(ticket, viewer) };
}

function handoverAndGoodsOf({ record, localOrderRow }: TicketSource): Pick<FulfilmentTicket, 'handover' | 'goods'> {
  const { metadata } = record;
  const { fulfillment_mode: mode, stock_captured_at: at } = readDeliveryFieldsFromSource(metadata);
  const isLater = mode === 'deliver_later';
  // The local row's date wins when it has one. A date alone makes the handover a delivery, even if
  // the mode isn't 'deliver_later'.
  const expectedAt = localOrderRow?.expected_delivery_at ?? record.expectedDeliveryAt;
  // The flag is read under two spellings, as true or as the number 1. Text such as '1' doesn't
  // lock the date.
  const dateLocked = [metadata.deliveryDateLocked, metadata.delivery_date_locked].some((is) => is === true || is === 1);
  // Goods for later are 'deferred' until a capture time is known, then 'captured'. Only 'deferred'
  // lets confirmGoods be offered on a packed ticket. A capture time without the later mode is
  // ignored.
  return {
    handover: isLater || expectedAt ? { kind: 'delivery', expectedAt, dateLocked } : { kind: 'pickup' },
    goods: isLater && at ? { kind: 'captured', at } : { kind: isLater ? 'deferred' : 'not_required' },
  };
}

/**
 * The line total is computed, not copied: for a short line it falls to the supplied share. A
 * subtotal of 6000 with 1 of 2 supplied shows 3000.
 */
const lineOf = (item: Item): TicketLine => ({
  id: item.id,
  productId: item.productId,
  name: item.productName,
  quantity: item.quantity,
  selectedQuantity: item.selectedQuantity,
  packName: packNameOf(item),
  unitPriceCents: item.unitPriceCents,
  lineTotalCents: computeTicketLineDisplayTotalCents(item),
  fulfilledSelectedQuantity: item.fulfilledSelectedQuantity,
  unavailableSelectedQuantity: item.unavailableSelectedQuantity,
  shortReason: item.shortReason,
});
