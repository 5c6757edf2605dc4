import type { SaleChannel } from '@/lib/sales/transaction-metadata';
import type { FulfillmentStage } from '../fulfillment-stages';
import type { SupplyLine } from '../short-pick';

type Text = string | null;

export interface TicketViewer {
  userId: Text;
  canFulfil: boolean;
  canTakePayment: boolean;
  deviceWritable: boolean;
  online: boolean;
  jobRole: Text;
  /** Left out, they count as loaded. */
  permissionsReady?: boolean;
}

export type TicketAuthority = { kind: 'marketplace'; orderId: string; prepaid: boolean } | { kind: 'local' };

export type TicketMoney =
  | { kind: 'settled'; via: 'prepaid_marketplace' | 'local'; method: Text }
  | { kind: 'owing'; origin: 'marketplace'; outstandingCents: number; onlineRequired: true; canConfirmPayment: boolean }
  | {
      kind: 'owing';
      origin: 'pos';
      outstandingCents: number;
      options: readonly { method: 'cash' | 'mobile_money' }[];
      onAccount?: true;
    };

export interface TicketLine {
  id: string;
  productId: Text;
  name: string;
  quantity: number;
  /** In the unit that was sold. */
  selectedQuantity: number;
  packName: Text;
  unitPriceCents: number;
  /** Of what is supplied. */
  lineTotalCents: number;
  /** Null until a supply decision is recorded. */
  fulfilledSelectedQuantity: number | null;
  unavailableSelectedQuantity: number;
  shortReason: Text;
}

export interface CodDelivery {
  owedCents: number;
  canOverride: boolean;
}

export type TicketCommand =
  | { type: 'short_pick'; lines: readonly SupplyLine[] }
  | { type: 'confirm_goods' }
  | { type: 'send_out' }
  /** Refused when the ticket owes something else than what the person was shown. */
  | { type: 'settle'; method: string; shownCents?: number }
  | { type: 'complete'; codOverrideReason?: string };

export interface TicketBlock {
  reason: 'out_of_order' | 'cod_unpaid' | 'needs_permission' | 'needs_connection' | 'read_only' | 'needs_undo';
  /** Shown as it is. */
  message: string;
}

export interface TicketAction {
  command: TicketCommand;
  label: string;
  icon: 'remove-circle-outline' | 'cube-outline' | 'bicycle-outline' | 'cash-outline' | 'checkmark-done-outline';
  blocked: TicketBlock | null;
}

/** One open order with all that serving it needs. Built anew at each load, and never stored. */
export interface FulfilmentTicket {
  id: string;
  storeId: string;
  code: string;
  cashierId: Text;
  fulfillmentStatus: Text;
  saleChannel: SaleChannel;
  visitId: Text;
  metadata: Record<string, unknown>;
  placedAt: string;
  customerName: string;
  customerPhone: Text;
  deliveryAddress: Text;
  customerId: Text;
  note: Text;
  authority: TicketAuthority;
  handover: { kind: 'delivery'; expectedAt: Text; dateLocked: boolean } | { kind: 'pickup' };
  stage: FulfillmentStage;
  fulfilFrom: Text;
  packedBeforeEditAt: Text;
  /** "not_required": the stock left when the sale was made. */
  goods: { kind: 'captured'; at: string } | { kind: 'deferred' | 'not_required' };
  money: TicketMoney;
  lines: TicketLine[];
  charges: {
    subtotalCents: number;
    taxCents: number;
    shippingCents: number | null;
    /** Of it, what the shop still collects beside the total. */
    deliveryFeeCents: number;
    totalCents: number;
    remainingDueCents: number;
    shortSupplyCents: number;
    /** Of what isn't supplied: a short pick takes nothing off an account, and pays nothing back. */
    unsuppliedOnAccountCents: number;
    unsuppliedPaidCents: number;
  };
  paymentMethod: Text;
  /** Is owed, but asked for in no other way. */
  waitingChequeCents: number;
  codDelivery: CodDelivery | null;
  actions: TicketAction[];
  next: TicketAction | null;
  cancelEligible: boolean;
}

export type TicketEffect =
  | { kind: 'stage_unchanged'; stage: string }
  | { kind: 'stage_advanced'; from: FulfillmentStage; to: FulfillmentStage }
  | { kind: 'queued_for_sync' | 'stock_captured' }
  | { kind: 'short_picked'; anythingShips: boolean; prepaid: boolean; refundCents: number; remainingDueCents: number }
  | { kind: 'payment_recorded' | 'credit_payment_recorded'; cents: number };

export type TicketOutcome =
  { status: 'rejected'; reason: TicketBlock } | { status: 'noop' } | { status: 'applied'; effects: TicketEffect[] };

/** The ticket is null once its order is cancelled. */
export type TicketCommandResult = TicketOutcome & { ticket: FulfilmentTicket | null };
