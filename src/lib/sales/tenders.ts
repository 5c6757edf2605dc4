export const TENDER_IDS = ['cash', 'cod', 'on_account', 'cheque', 'card', 'mobile_money'] as const;
export type TenderId = (typeof TENDER_IDS)[number];

export const isTenderId = (value: unknown): value is TenderId => TENDER_IDS.some((id) => id === value);

/** What the checkout knows of a sale, by key. All of it but the lines is stored with the sale. */
export type CheckoutMetadata = Readonly<Record<string, unknown>>;

export interface PaymentRequest {
  /**
   * Minor units: the cash handed over, the amount paid by cheque or charged to a card or wallet, or the sale's total
   * when nothing is paid now.
   */
  amount: number;
  currency: string;
  /** A `TenderId`; anything else is refused. */
  method: string;
  email?: string;
  /** The wallet's number. */
  phone?: string;
  mobileMoneyConfig?: { provider: string };
  metadata?: CheckoutMetadata;
  /** Of the cart that is paid. A second sale under it is refused. */
  cartMark?: string | null;
}

type PaymentStatus = 'completed' | 'pending' | 'failed' | 'network_error' | 'double_payment_flagged';

export interface PaymentResult<Data = Readonly<Record<string, unknown>>> {
  success: boolean;
  status: PaymentStatus;
  /** The sale's id, when there is a sale. */
  transactionId?: string;
  /** The provider's reference. */
  reference?: string;
  /** Shown to the person as it is. */
  message?: string;
  data?: Data;
}

export const failedPayment = (message: string) => ({ success: false, status: 'failed', message }) as const;

/** One tender as the payment sheet lists it. */
export interface PaymentMethodOption {
  /** The server may list a tender that this release has no step for. */
  id: string;
  name: string;
  enabled: boolean;
  description: string;
  icon: string;
  requiresOnline: boolean;
}

function option(id: TenderId, name: string, description: string, icon: string, requiresOnline = false) {
  return { id, name, enabled: true, description, icon, requiresOnline };
}

export const TENDER_CATALOGUE: Readonly<Record<TenderId, PaymentMethodOption>> = {
  cash: option('cash', 'Cash', 'Works offline', '💵'),
  cod: option('cod', 'CoD', 'Collect on delivery', '🚚'),
  on_account: option('on_account', 'On account', 'Charge Customer account', '📒'),
  cheque: option('cheque', 'Cheque', 'Named customer only', '🏦'),
  card: option('card', 'Card', 'Requires internet', '💳', true),
  mobile_money: option('mobile_money', 'Mobile Money', 'Requires internet', '📱', true),
};

export const getCashOnlyMethods = (): PaymentMethodOption[] => [TENDER_CATALOGUE.cash];

/** Those of the allowed tenders that work without a network, in their order. */
export function offlineMethodsOf(allowedIds: readonly string[]): PaymentMethodOption[] {
  return allowedIds
    .filter(isTenderId)
    .map((id) => TENDER_CATALOGUE[id])
    .filter((tender) => !tender.requiresOnline);
}

/** One entry a tender: the server's word on one takes the place of the device's. */
export function mergeOfflineAndOnlineMethods(
  offline: readonly PaymentMethodOption[],
  online: readonly PaymentMethodOption[],
): PaymentMethodOption[] {
  return [...new Map([...offline, ...online].map((tender) => [tender.id, tender])).values()];
}

export const tenderKindForMethod = (method: string): TenderId => (isTenderId(method) ? method : 'cash');
