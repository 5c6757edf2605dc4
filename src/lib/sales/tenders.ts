import type { CheckoutRecord } from './recording/checkout-record';

export type PaymentEntryStep = 'method' | 'cash' | 'card' | 'mobile' | 'cheque' | 'confirm_book' | 'confirm_account';

/** Where money is counted, in the order in which that is shown. "cash" lies in the drawer. */
export const MONEY_KINDS = ['cash', 'momo', 'card', 'cheque'] as const;

/** How a refund is paid, as its record says it. */
export type WayBack = 'cash' | 'momo' | 'card' | 'transfer';

const named = (
  /** On the till's tiles, in reports and on receipts. */
  tile: string,
  /** In a customer's history and in follow-ups. */
  list = tile,
  /** With an order's money, where room is scarce. */
  order = list,
  /** Above its step at the checkout, and in small letters within a sentence. */
  step = order,
) => ({ tile, list, order, step });

/** A new tender doesn't compile before it has answered every question. */
const tender = <Icon extends string>(
  names: ReturnType<typeof named>,
  icon: Icon,
  /** Which opens at the checkout. */
  step: PaymentEntryStep,
  /** What the sale leaves on the account of its customer, who has to be named: a debt, or a cheque that must clear. */
  leaves: 'debt' | 'cheque' | null,
  /** By a provider, for which the till needs a network. */
  isCharged: boolean,
  /** Null where money comes only by payments onto the account. */
  money: (typeof MONEY_KINDS)[number] | null,
  /** How what it paid is given back. Null where that becomes store credit, or a walk-in's cash. */
  wayBack: WayBack | null,
  /** What its switch among an outlet's ways to be paid is called. Null for one without. */
  tillSwitch: string | null,
  /** Has a switch for payments onto an account. That of cheques lets the checkout take them, too. */
  paysAccounts: boolean,
) => ({ names, icon, step, leaves, isCharged, money, wayBack, tillSwitch, paysAccounts });

type Tender = ReturnType<typeof tender>;

/** The order is that of an outlet's switches. */
// biome-ignore format: a table
export const TENDERS = {
  //                   names                                                          icon                      step               leaves    isCharged  money     wayBack tillSwitch             paysAccounts
  cash:         tender(named('Cash'),                                                 'cash-outline',           'cash',            null,     false,     'cash',   'cash', 'Cash',                false),
  cheque:       tender(named('Cheque'),                                               'document-text-outline',  'cheque',          'cheque', false,     'cheque', null,   null,                  true),
  mobile_money: tender(named('Mobile Money', 'Mobile Money', 'MoMo', 'Mobile money'), 'phone-portrait-outline', 'mobile',          null,     true,      'momo',   'momo', 'Mobile Money (MoMo)', true),
  card:         tender(named('Card'),                                                 'card-outline',           'card',            null,     true,      'card',   'card', 'Visa / Mastercard',   false),
  cod:          tender(named('CoD', 'Cash on delivery'),                              'cube-outline',           'confirm_book',    'debt',   false,     'cash',   null,   null,                  false),
  on_account:   tender(named('On account'),                                           'book-outline',           'confirm_account', 'debt',   false,     null,     null,   null,                  false),
};

export type TenderId = keyof typeof TENDERS;

export const isTenderId = (value: unknown): value is TenderId =>
  typeof value === 'string' && Object.hasOwn(TENDERS, value);

export const TENDER_IDS: readonly TenderId[] = Object.keys(TENDERS).filter(isTenderId);

/** Those that answer so, in the table's order. */
export const tendersThat = (answer: (tender: Tender) => boolean): readonly TenderId[] =>
  TENDER_IDS.filter((id) => answer(TENDERS[id]));

/** What the method that a record names is called. One without a row keeps its own words. */
export const methodName = (method: string, where: keyof Tender['names']): string =>
  isTenderId(method)
    ? TENDERS[method].names[where]
    : method.replace(/[_-]+/g, ' ').replace(/\b\w/g, (letter) => letter.toUpperCase());

export const wayBackOf = (method: string): WayBack | null => (isTenderId(method) ? TENDERS[method].wayBack : null);

/** Only a named customer has one. */
export const needsAccount = (method: string): boolean => isTenderId(method) && TENDERS[method].leaves !== null;

/** What is stored with a sale, by this release or another. */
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
  metadata?: CheckoutRecord;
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

function option(id: TenderId, description: string, icon: string): PaymentMethodOption {
  const { names, isCharged } = TENDERS[id];
  return { id, name: names.tile, enabled: true, description, icon, requiresOnline: isCharged };
}

export const TENDER_CATALOGUE: Readonly<Record<TenderId, PaymentMethodOption>> = {
  cash: option('cash', 'Works offline', '💵'),
  cod: option('cod', 'Collect on delivery', '🚚'),
  on_account: option('on_account', 'Charge Customer account', '📒'),
  cheque: option('cheque', 'Named customer only', '🏦'),
  card: option('card', 'Requires internet', '💳'),
  mobile_money: option('mobile_money', 'Requires internet', '📱'),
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
