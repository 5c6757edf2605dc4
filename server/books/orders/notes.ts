import type { Json, Row } from '../../data/rows';
import { asInput, type Input, inputList } from '../../http/input';

// What the server notes on an order for itself, beside the columns that tills know. It travels to them all the same, and
// they pass it over, but for what an order's timeline tells. Written and read by these names alone.

/** Columns of `sales`. */
export type OrderNotes = {
  /** Money from the door that stands in no ledger row of a till. `settleAccount` books it. */
  told_collections?: Json;
  /** A till has said that the order is paid, and when. Null once that is booked. */
  told_paid_at?: string | null;
  /** The device whose parcel has gone, where several packed one. */
  handed_over_from?: string | null;
  /** What the checkout charged, from before the first edit. */
  charged_total_cents?: Json;
  /** How the order stood when it was called off. `reopenSale` goes back there. */
  before_close?: BeforeClose | null;
  /** Money that the ledger never sees. A wallet that pays the order later adds to it. */
  paid_at_checkout_cents?: Json;
  /** What `told_paid_at` said, once it is booked. Null again where an edit has made the order dearer. */
  collected_at?: string | null;
  /** It was packed from a place that hadn't enough, and can be packed again. */
  stock_missing?: boolean;
};

/** Marks on the rows beside it. */
export type RowNotes = {
  /** `transactions`: made by a colleague's step, before the sale itself came back to a server that had lost it. */
  is_from_step?: boolean;
  /** `credit_transactions`: booked from `told_collections`. */
  is_told?: true;
  /** `payment_allocations`: the server's own, which gives way to what the till says of its payment. */
  is_placed?: true;
};

export type BeforeClose = {
  at?: string;
  by?: Json;
  /** Of a void, which lists no money. */
  paid_back_cents?: number;
  /** By its undoing, what each till has paid out that cancelled it after a void. */
  cancels_paid_cents?: Record<string, number>;
  payment_status?: Json;
  fulfillment_status?: Json;
  before_edit?: Json;
};

/** Keys of an order's `source`. */
export type SourceNotes = {
  /** Total, payment and discount as the order was sold: the drawer holds what was paid for that. */
  before_edit?: Json;
  /** A till packed it by its lines of before the last edit. */
  packed_before_edit?: string;
  /** Somebody called it off while it was being handed over. */
  called_off?: Json;
  /** Of a refund that holds no more: its money was paid all the same. */
  cancelledWithSale?: true;
};

export const notesOf = (sale: Row | undefined): OrderNotes => sale ?? {};
export const toldCollections = (sale: Row): Input[] => inputList(sale, 'told_collections' satisfies keyof OrderNotes);
export const sourceNotes = (sale: Row | undefined): SourceNotes => asInput(sale?.source);
export const beforeClose = (sale: Row | undefined): BeforeClose => asInput(sale?.before_close);
