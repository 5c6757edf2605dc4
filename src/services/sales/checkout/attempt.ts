import { withLocalDb } from '@/db';
import { readPaidCarts } from '@/db/marks/paid-carts';
import type { CashTenderResult } from '@/lib/checkout/cash-tender';
import { DELIVERY_CUSTOMER_MESSAGE } from '@/lib/checkout/checkout-customer';
import { formatCheckoutMoney } from '@/lib/checkout/checkout-money';
import {
  type CheckoutSale,
  type CompletedSale,
  completedSale,
  namedCustomerOf,
  saleMetadata,
  type Tendered,
} from '@/lib/checkout/checkout-sale';
import { REP_CREDIT_BLOCK_MESSAGE, salesRepCreditAction } from '@/lib/customers/credit-limit';
import type { TenderRecord } from '@/lib/sales/recording/checkout-record';
import type { PaymentRequest, PaymentResult, TenderId } from '@/lib/sales/tenders';
import { customerService } from '@/services/customers';
import { listCustomerDebtLines } from '@/services/receivables/debt-lines';
import type { PaidFor } from '@/services/sales/online-payments/kept-attempts';
import type { Ask } from '@/services/sales/online-payments/under-way';
import { paymentService } from '@/services/sales/tenders';

/** How one press of a tender ends. Only "sold" has recorded anything. */
export type TenderOutcome =
  | { kind: 'sold'; sale: CompletedSale; notice?: string }
  | { kind: 'refused'; message: string; alertTitle?: string }
  | { kind: 'needs-customer'; message: string }
  | { kind: 'rest-by-cheque'; cash: CashTenderResult }
  /** What was sold before this press goes from the cart. The message says what else there is to know. */
  | { kind: 'cart-paid'; message?: string }
  | { kind: 'stopped' };

export const STOPPED: TenderOutcome = { kind: 'stopped' };
export const NEEDS_DELIVERY_CUSTOMER: TenderOutcome = { kind: 'needs-customer', message: DELIVERY_CUSTOMER_MESSAGE };

export const CART_PAID: TenderOutcome = { kind: 'cart-paid' };

export const isCartPaid = async ({ cartMark }: CheckoutSale): Promise<boolean> =>
  cartMark !== null && (await withLocalDb((db) => readPaidCarts(db, [cartMark]))).size > 0;

export const refused = (message: string, alertTitle?: string): TenderOutcome => ({
  kind: 'refused',
  message,
  alertTitle,
});

export const sold = (sale: CheckoutSale, tendered: Tendered, notice?: string): TenderOutcome => ({
  kind: 'sold',
  sale: completedSale(sale, tendered, Date.now()),
  notice,
});

/** Under which the sale's card and wallet attempts are kept. */
export const paidFor = (sale: CheckoutSale): PaidFor => ({
  storeId: sale.register.store_id,
  customerId: namedCustomerOf(sale)?.id,
  items: sale.items,
  cart: sale,
  totalCents: sale.chargeCents,
});

type Payment = Omit<PaymentRequest, 'currency' | 'metadata'> & { method: TenderId; metadata?: TenderRecord };

export function pay(sale: CheckoutSale, payment: Payment): Promise<PaymentResult> {
  const metadata = { ...saleMetadata(sale), cartItems: sale.items, ...payment.metadata };
  return paymentService.processPayment({ ...payment, currency: sale.currency, metadata, cartMark: sale.cartMark });
}

/** Pays with a tender that makes its sale on this device. */
export async function record(
  sale: CheckoutSale,
  payment: Payment,
  receipt: Omit<Tendered, 'id' | 'method'>,
  refusal: { otherwise: string; alertTitle?: string },
): Promise<TenderOutcome> {
  const { success, transactionId, reference, message } = await pay(sale, payment);
  if (!success || !transactionId) return refused(message || refusal.otherwise, refusal.alertTitle);
  return sold(sale, { reference, ...receipt, id: transactionId, method: payment.method });
}

/** A colleague may have taken the customer's debts since the cashier read how much of this cash pays them: that is change now. */
export async function checkOlderDebts(sale: CheckoutSale, cash: CashTenderResult): Promise<TenderOutcome | null> {
  const customer = namedCustomerOf(sale);
  if (!customer || cash.debtCleared <= 0) return null;
  const { dueCents, pickable } = await listCustomerDebtLines(sale.register.store_id, customer.id);
  const owed = new Map(pickable.map((line) => [line.saleId, line.remainingCents]));
  const paid = cash.olderAllocationLines ?? [];
  // Beside store credit, the sales can ask for more than the balance says.
  const isStillOwed =
    paid.length > 0
      ? paid.every(({ saleId, amountCents }) => amountCents <= (owed.get(saleId) ?? 0))
      : cash.debtCleared <= dueCents;
  if (isStillOwed) return null;
  return refused(
    `${customer.name} owes less by now: another payment has come in. Check the cash again.`,
    'Debts changed',
  );
}

/** Null when the customer may owe that much more. */
export async function checkCreditLimit(
  sale: CheckoutSale,
  deltaCents: number,
  ask: Ask,
): Promise<TenderOutcome | null> {
  if (!sale.customer || deltaCents <= 0) return null;
  const verdict = await customerService.businessCreditVerdict(sale.customer.id, sale.register.store_id, deltaCents);
  if (verdict.action === 'allow') return null;
  if (salesRepCreditAction(verdict.action, sale.isFieldWorkspace) === 'block') {
    return refused(
      sale.isFieldWorkspace ? REP_CREDIT_BLOCK_MESSAGE : 'This sale would put this customer over the credit limit.',
    );
  }
  const limit = formatCheckoutMoney(verdict.limitCents, sale.currency);
  const goesOn = await ask({
    title: 'Over the credit limit',
    message: `This sale would put this customer over the credit limit (${limit}). Continue anyway?`,
    confirmText: 'Continue',
    cancelText: 'Cancel',
  });
  return goesOn ? null : STOPPED;
}
