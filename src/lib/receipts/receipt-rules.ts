/*
 * Reads a sale and its metadata for the title, the customer and the account notes of a receipt.
 * Text in the metadata is looked up through textOf, which takes camel case and snake case keys
 * alike. Account notes are made in two steps: getReceiptAccountMovements works out kinds and
 * cents, and formatReceiptAccountNotes words them with the caller's money formatter.
 */
import { isImmediateTillHandover } from '@/lib/orders/fulfillment-mode';
import { wholeCents } from '@/lib/sales/cents';
import { paidTowardEarlierBalanceCents, paidTowardEarlierBalanceLine } from '@/lib/sales/paid-labels';
import { resolveSaleChannel } from '@/lib/sales/transaction-metadata';
import { readRecord } from '@/lib/values/server-row';
import { getRuntimeTarget } from '@/platform/app/runtime';

// What every receipt says alike, whoever builds it.

export const WALK_IN_RECEIPT_NAME = 'Walk-in Customer';

export const RECEIPT_APP_NAME = 'Vesk POS';
export const RECEIPT_THANKS = 'Thank you for your business!';

export interface ReceiptSale {
  /** A record, or its JSON text. */
  metadata?: unknown;
  payment_method?: string | null;
  total_amount_cents?: number | null;
  customer_phone?: string | null;
  customer_email?: string | null;
}

export interface ReceiptCustomerInfo {
  id?: string;
  name?: string;
  phone?: string;
  email?: string;
  institutionName?: string;
  departmentName?: string;
  /** Where the goods go, for whoever brings them. */
  address?: string;
  isWalkIn?: boolean;
}

/**
 * The runtime target is looked up here without a fallback, so a new target needs its label too.
 */
const PLATFORM_LABELS = { native: 'Android', 'web-browser': 'Web', 'web-electron': 'Desktop' };

export const getReceiptPlatformLabel = (): string => PLATFORM_LABELS[getRuntimeTarget()];

export const buildReceiptAppInfo = () => ({ name: RECEIPT_APP_NAME, platform: getReceiptPlatformLabel() });

/**
 * Metadata that can't be read gives an empty record, so callers may look up keys without a check.
 */
export const metadataOf = (sale: ReceiptSale): Readonly<Record<string, unknown>> => readRecord(sale.metadata) ?? {};

/**
 * Makes customerName into customer_name; a key without capitals stays as it is.
 */
const snakeCase = (key: string) => key.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);

/** The first text under one of the keys, in either spelling. */
function textOf(record: Record<string, unknown> | null, ...keys: string[]): string | undefined {
  // Both spellings of one key are tried before the next key. Blank text and values that aren't
  // text are passed over, so a numeric orderId counts as absent.
  return keys
    .flatMap((key) => [record?.[key], record?.[snakeCase(key)]])
    .map((value) => (typeof value === 'string' ? value.trim() : ''))
    .find(Boolean);
}

/**
 * A pro-forma outranks everything, then a type named in the metadata, and only then the choice
 * between order and sale.
 */
export function buildReceiptType(sale: ReceiptSale, isProForma = false): string {
  if (isProForma) return 'Pro-forma Invoice';
  const metadata = readRecord(sale.metadata);
  const fulfillmentStatus = textOf(metadata, 'fulfillmentStatus');
  const fulfillmentMode = textOf(metadata, 'fulfillmentMode');
  // The till gives every sale a fulfilment status, also one that is carried out of the shop at once.
  const isTakenAlong = isImmediateTillHandover({
    fulfillmentStatus,
    fulfillmentMode,
    expectedDeliveryAt: textOf(metadata, 'expectedDeliveryAt'),
    saleChannel: resolveSaleChannel(metadata ?? {}),
  });
  // One sign is enough for an order. A fulfilment status counts only if the goods weren't handed
  // over at once; otherwise every till sale that has one would be titled an order.
  const isOrder =
    (fulfillmentStatus && !isTakenAlong) ||
    fulfillmentMode === 'deliver_later' ||
    textOf(metadata, 'orderId', 'orderNumber', 'orderReference', 'orderType') ||
    sale.payment_method === 'cod';
  const named = textOf(metadata, 'receiptType', 'documentType') ?? (isOrder ? 'Order Receipt' : 'Sales Receipt');
  // So the sale's record has it, which people needn't read.
  return named === 'return' ? 'Return Receipt' : named;
}

/**
 * Phone and email on the sale itself win over those in the metadata. Institution and department
 * fall back to the nested source record.
 */
export function buildReceiptCustomerInfo(sale: ReceiptSale): ReceiptCustomerInfo {
  const metadata = readRecord(sale.metadata);
  const source = readRecord(metadata?.source);
  const customer = {
    id: textOf(metadata, 'customerId'),
    name: textOf(metadata, 'customerName'),
    phone: sale.customer_phone || textOf(metadata, 'customerPhone'),
    email: sale.customer_email || textOf(metadata, 'customerEmail'),
    institutionName: textOf(metadata, 'institutionName') ?? textOf(source, 'institutionName'),
    departmentName: textOf(metadata, 'departmentName') ?? textOf(source, 'departmentName'),
  };
  // A flag counts only if it is exactly true. Otherwise a name such as "Walk-in" or "walk ins"
  // decides, or the lack of any detail at all.
  const isWalkIn =
    [metadata?.customerIsWalkIn, metadata?.customer_is_walk_in, metadata?.isWalkIn].includes(true) ||
    /\bwalk[ -]?ins?\b/i.test(customer.name ?? '') ||
    !Object.values(customer).some(Boolean);
  // A walk-in keeps none of the other details, not even a phone number that the sale holds.
  return isWalkIn ? { name: WALK_IN_RECEIPT_NAME, isWalkIn } : { ...customer, isWalkIn };
}

/**
 * Name and institution are joined with a dot between them. The phone stands in when both are
 * missing, and the walk-in name when that is missing too.
 */
export function receiptCustomerDisplayName(customer: ReceiptCustomerInfo | null | undefined): string {
  if (!customer || customer.isWalkIn) return WALK_IN_RECEIPT_NAME;
  const names = [customer.name?.trim(), customer.institutionName?.trim()].filter(Boolean);
  return names.join(' · ') || customer.phone || WALK_IN_RECEIPT_NAME;
}

/** An outlet that was opened without a number holds the word "PENDING". */
export const pickReceiptPhone = (...phones: (string | null | undefined)[]): string | undefined =>
  phones.map((phone) => phone?.trim()).find((phone) => phone && phone.toUpperCase() !== 'PENDING');

/**
 * The keys are also the type of a movement's kind, so a new kind begins with its wording here.
 */
const ACCOUNT_LINES = {
  store_credit_applied: (amount: string) => `Store credit applied: ${amount}`,
  credited: (amount: string) => `${amount} credited to customer account`,
  debit_cleared: paidTowardEarlierBalanceLine,
  debited: (amount: string) => `${amount} added to customer debit`,
  charged_on_account: (amount: string) => `${amount} charged to customer account`,
};

/** These speak of the moment of the sale alone. */
export const OWED_MOVEMENTS: readonly (keyof typeof ACCOUNT_LINES)[] = ['debited', 'charged_on_account'];

export interface ReceiptAccountMovement {
  kind: keyof typeof ACCOUNT_LINES;
  /**
   * Above zero in what getReceiptAccountMovements returns; the kind tells which way the money
   * went.
   */
  amountCents: number;
}

/** How the sale moved the customer's account. */
export function getReceiptAccountMovements(sale: ReceiptSale): ReceiptAccountMovement[] {
  const metadata = readRecord(sale.metadata) ?? {};
  const newCredit = wholeCents(metadata.newCredit);
  // newCredit has no direction of its own: isPartial makes it a debt here, and changeToCredit
  // makes it a credit below. An explicit debtAmount or creditDeposit above zero goes before it.
  const debited = wholeCents(metadata.debtAmount) || (metadata.isPartial === true ? newCredit : 0);
  // A recorded debt rules out the whole charge, or the same money would be listed twice. Without
  // one, a total of 10000 on account with 3000 of store credit is charged as 7000.
  const isChargedWhole = debited === 0 && sale.payment_method === 'on_account';
  const creditApplied = wholeCents(metadata.creditApplied);
  const movements: ReceiptAccountMovement[] = [
    { kind: 'store_credit_applied', amountCents: creditApplied },
    { kind: 'credited', amountCents: wholeCents(metadata.creditDeposit) || (metadata.changeToCredit ? newCredit : 0) },
    { kind: 'debit_cleared', amountCents: paidTowardEarlierBalanceCents(metadata) },
    { kind: 'debited', amountCents: debited },
    {
      kind: 'charged_on_account',
      amountCents: isChargedWhole ? wholeCents(sale.total_amount_cents) - creditApplied : 0,
    },
  ];
  // Drops what didn't happen, such as a charge that store credit covered in full. The order of the
  // list above is the order in which the notes print.
  return movements.filter(({ amountCents }) => amountCents > 0);
}

type MoneyText = (cents: number) => string;

export const formatReceiptAccountNotes = (movements: readonly ReceiptAccountMovement[], money: MoneyText): string[] =>
  movements.map(({ kind, amountCents }) => ACCOUNT_LINES[kind](money(amountCents)));

/** With `isLater` without what was owed at the time, which may be paid by now. */
export const buildReceiptAccountNoteLines = (sale: ReceiptSale, money: MoneyText, isLater = false): string[] =>
  formatReceiptAccountNotes(
    getReceiptAccountMovements(sale).filter(({ kind }) => !isLater || !OWED_MOVEMENTS.includes(kind)),
    money,
  );
