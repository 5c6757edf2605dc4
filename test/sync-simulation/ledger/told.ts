import { codCollectCreditIdForSale } from '@/lib/ids/stable-ids';
import { cashPaidOutCents, legCents, readUndoLegs } from '@/lib/sales/undo/legs';
import { readRecord } from '@/lib/values/server-row';
import { asInput, type Input, inputList } from '../../../server/http/input';
import type { Device } from '../device';

// What people did with goods and money, as their till noted it in that moment: before any till had heard of another, and
// whatever the server has made of it since.

/** In every till's file. Its outbox rewrites what waits and forgets what is sent; this keeps each change as it was made. */
export const KEEP_WHAT_IS_TOLD = `
  CREATE TABLE told (id INTEGER PRIMARY KEY, type TEXT, payload TEXT);
  CREATE TRIGGER keep_told AFTER INSERT ON sync_queue BEGIN
    INSERT INTO told (type, payload) VALUES (NEW.entity_type, NEW.payload);
  END`;

export interface Line {
  id: string;
  productId: string;
  quantity: number;
}

export interface Sale {
  id: string;
  customerId: string | null;
  method: string;
  isOrder: boolean;
  lines: readonly (Line & { priceCents: number })[];
  /** Handed over the counter. */
  paidCents: number;
}

/** Money that somebody handed out, whatever became of the reason for it. */
export interface PaidOut {
  saleId: string;
  cents: number;
  cashCents: number;
}

export interface Return {
  id: string;
  saleId: string;
  cents: number;
  /** The lines of the sale that came back. */
  lineIds: readonly string[];
  /** Nothing came back: the goods were never supplied. */
  isMissing: boolean;
}

export interface Payment {
  customerId: string;
  /** Below 0 it was taken in. */
  cents: number;
  type: string;
}

/** What one till packed of an order. */
export interface Parcel {
  till: string;
  lines: Map<string, Line>;
}

export class Deeds {
  readonly sales = new Map<string, Sale>();
  readonly voided = new Set<string>();
  readonly cancelled = new Set<string>();
  /** By whom each order was handed over. */
  readonly delivered = new Map<string, Set<string>>();
  readonly parcels = new Map<string, Parcel[]>();
  readonly returns = new Map<string, Return>();
  readonly paidOut = new Map<string, PaidOut>();
  readonly payments = new Map<string, Payment>();
  /** By order, what each till collected at the door, and which of them the payment is from that counts. */
  private readonly collected = new Map<string, Map<string, Payment>>();
  private readonly collectors = new Map<string, string>();
  /** What tills concluded for an account, with its customer. */
  private readonly conclusions = new Map<string, string>();
  /** What sales were to put on an account. */
  readonly charges: string[] = [];
  /** Somebody took a conclusion for one that the server had. Only they could say what their customer owes. */
  readonly inDoubt = new Set<string>();

  /**
   * Two tills that collect one debt at the door mean the same money, and note it under one id. One of them may not have
   * heard of a payment since, or took it in another way: the books may follow either.
   */
  constructor(private readonly isBooked: (id: string, payment: Payment) => boolean) {}

  async hear(device: Device): Promise<void> {
    for (const { type, payload } of await device.read('SELECT type, payload FROM told ORDER BY id'))
      this.note(device.name, String(type), asInput(JSON.parse(String(payload))));
  }

  private note(till: string, type: string, told: Input): void {
    if (type === 'transactions') {
      const sale = asInput(told.transaction);
      if (told.idempotency_key) this.noteSale(sale, inputList(told, 'items'));
      this.noteState(till, sale);
      this.noteCollection(till, sale);
    }
    if (type === 'inventory' && told.reference_type === 'sale') this.notePacked(till, told);
    if (type === 'order_cancellations') {
      this.cancelled.add(String(told.sale_id));
      this.notePaidOut(String(asInput(told.undo).undoId), String(told.sale_id), told.undo);
    }
    if (type === 'credit_transactions') {
      const row = { customerId: String(told.customer_id), cents: Number(told.amount_cents), type: String(told.type) };
      const id = String(told.id);
      const isCounted = isByHand(told) && this.notePayment(id, row);
      if (!isCounted) this.conclusions.set(id, row.customerId);
      if (row.type === 'debit' && !isByHand(told)) this.charges.push(id);
      const saleId = String(told.transaction_id);
      if (id === codCollectCreditIdForSale(saleId, 0)) this.noteCollector(till, saleId, row, isCounted);
    }
  }

  /** A person was told that the server had a row of an account already, and believed it. */
  giveUp(id: string): void {
    this.payments.delete(id);
    const customerId = this.conclusions.get(id);
    if (customerId) this.inDoubt.add(customerId);
  }

  private noteState(till: string, { id, payment_status, metadata }: Input): void {
    const saleId = String(id);
    if (payment_status === 'voided') this.voided.add(saleId);
    if (asInput(metadata).fulfillmentStatus !== 'delivered') return;
    this.delivered.set(saleId, (this.delivered.get(saleId) ?? new Set()).add(till));
  }

  private notePayment(id: string, payment: Payment): boolean {
    const isNoted = !this.payments.has(id) || this.isBooked(id, payment);
    if (isNoted) this.payments.set(id, payment);
    return isNoted;
  }

  private noteCollector(till: string, saleId: string, payment: Payment, isCounted: boolean): void {
    this.collected.set(saleId, (this.collected.get(saleId) ?? new Map()).set(till, payment));
    if (isCounted) this.collectors.set(saleId, till);
  }

  /** What two tills collect for one order is the same money, but for what a cancel has paid back between them. */
  moneyTaken(): [id: string, payment: Payment][] {
    const others = [...this.collected].flatMap(([saleId, byTill]) =>
      [...byTill].flatMap(([till, payment]) => (till === this.collectors.get(saleId) ? [] : [{ saleId, payment }])),
    );
    const again = others.map(({ saleId, payment }): [string, Payment] => {
      const paidBack = [...this.paidOut].filter(([id, paid]) => paid.saleId === saleId && !this.returns.has(id));
      const cents = paidBack.reduce((total, [, paid]) => total + paid.cents, 0);
      return [`${saleId}:again`, { ...payment, cents: Math.max(payment.cents, 0 - cents) }];
    });
    return [...this.payments, ...again];
  }

  /** Whoever collects at the door before the order's debt has come there tells of it with the order. */
  private noteCollection(till: string, { id, customer_id, metadata }: Input): void {
    const { cod_unbooked_cents: cents, cod_collected_tender: tender } = asInput(asInput(metadata).source);
    const type = tender === 'mobile_money' ? tender : 'payment';
    const payment = { customerId: String(customer_id), cents: 0 - Number(cents), type };
    if (!cents) return;
    const isCounted = this.notePayment(codCollectCreditIdForSale(String(id), 0), payment);
    this.noteCollector(till, String(id), payment, isCounted);
  }

  private noteSale(sale: Input, items: readonly Input[]): void {
    const id = String(sale.id);
    const record = asInput(sale.metadata);
    if (Number(sale.total_cents) < 0) {
      const saleId = String(record.originalTransactionId);
      const isMissing = record.optionId === 'refund_unsupplied';
      const lineIds = items.map(({ metadata }) => String(readRecord(metadata)?.originalItemId));
      this.returns.set(id, { id, saleId, cents: -Number(sale.total_cents), lineIds, isMissing });
      this.notePaidOut(id, saleId, record);
    } else {
      this.sales.set(id, {
        id,
        customerId: sale.customer_id ? String(sale.customer_id) : null,
        method: String(sale.payment_method),
        isOrder: record.fulfillment_mode === 'deliver_later',
        lines: items.map((item) => ({ ...lineOf(item), priceCents: Number(item.unit_price_cents) })),
        paidCents: Number(record.amountReceivedCents) - Number(record.changeDueCents ?? 0),
      });
    }
  }

  private notePacked(till: string, { reference_id, metadata, ...move }: Input): void {
    const parcels = this.parcels.get(String(reference_id)) ?? [];
    this.parcels.set(String(reference_id), parcels);
    const parcel = parcels.find((one) => one.till === till) ?? { till, lines: new Map() };
    if (!parcels.includes(parcel)) parcels.push(parcel);
    const id = String(readRecord(metadata)?.saleItemId);
    parcel.lines.set(id, { id, productId: String(move.product_id), quantity: -Number(move.quantity_change) });
  }

  private notePaidOut(id: string, saleId: string, record: unknown): void {
    const legs = readUndoLegs(record) ?? [];
    this.paidOut.set(id, { saleId, cents: legCents(legs, 'refund'), cashCents: cashPaidOutCents(legs) });
  }
}

const lineOf = (item: Input): Line => ({
  id: String(item.id),
  productId: String(item.product_id),
  quantity: Number(item.selected_quantity),
});

/** Money, or a charge that somebody wrote. The other rows are what the till concluded. */
const isByHand = ({ type, transaction_id }: Input): boolean =>
  ['payment', 'mobile_money', 'cheque'].includes(String(type)) || (type === 'debit' && !transaction_id);
