import { useEffect, useEffectEvent, useState } from 'react';
import { showAlert } from '@/components/overlays/alerts';
import { showInfoToast } from '@/components/overlays/toast';
import { paidCartNotice } from '@/lib/cart/paid-lines';
import { createCheckoutAttemptGate } from '@/lib/checkout/attempt-gate';
import type { CashTenderResult } from '@/lib/checkout/cash-tender';
import { changedSinceCharge } from '@/lib/checkout/charged-cart';
import { DELIVERY_CUSTOMER_MESSAGE } from '@/lib/checkout/checkout-customer';
import { resolveCheckoutChargeCents } from '@/lib/checkout/checkout-money';
import {
  type AppliedCoupon,
  type CheckoutCustomer,
  type CheckoutSale,
  type CompletedSale,
  type FulfillmentMode,
  namedCustomerOf,
  type PaymentMetadata,
  storeCreditPlan,
} from '@/lib/checkout/checkout-sale';
import { deliverLaterLockedByHub, type PaymentEntry, resolvePaymentEntryStep } from '@/lib/checkout/tender-steps';
import type { TransactionItem } from '@/lib/checkout/transaction-items';
import { needsAccount } from '@/lib/sales/tenders';
import type { Customer } from '@/services/customers';
import {
  type Ask,
  checkBeforeWalletPrompt,
  type Question,
  type Tender,
  type TenderOutcome,
  takeTender,
  walletSaleOf,
} from '@/services/sales/checkout';
import { setTillPaymentProcessing } from '@/services/sales/till/till-session';
import { useCartStore } from '@/stores/cart/cart-store';
import { dropPaidCarts } from '@/stores/cart/paid-carts';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { defaultToFloor } from '../sale/fulfil-from';
import { useTenderList } from './use-tender-list';

export interface PaymentCheckoutProps {
  visible: boolean;
  onClose(): void;
  /** The cart's total, in minor units. */
  amount: number;
  currency: string;
  /** Ends the live sale. */
  onSuccess(sale: CompletedSale): void | Promise<void>;
  initialFulfillmentMode: FulfillmentMode;
  /** Marked in the list. */
  initialMethod?: string;
  /** The cashier has chosen `initialMethod` already: the sheet opens on its step. */
  isMethodChosen?: boolean;
  onCustomerChange(customer: Customer): void;
  metadata: PaymentMetadata;
  cartItems: TransactionItem[];
  customer?: CheckoutCustomer | null;
  chequeCheckoutEnabled?: boolean;
}

const TENDER_LIST: PaymentEntry = { step: 'method', pendingBook: null };

/** One opening of the payment sheet: it takes at most one sale. */
export function usePaymentSheet(props: PaymentCheckoutProps) {
  const { metadata, customer = null, cartItems } = props;
  const tenders = useTenderList(metadata.store_id, props.chequeCheckoutEnabled);
  const [gate] = useState(createCheckoutAttemptGate);
  const [entry, setEntry] = useState(TENDER_LIST);
  const [error, setError] = useState<string | null>(null);
  const [isProcessing, setIsProcessing] = useState(false);
  const [question, setQuestion] = useState<(Question & { answer(confirmed: boolean): void }) | null>(null);
  const [picking, setPicking] = useState<'delivery' | 'account' | null>(null);
  // Cash that is counted belongs to the sale as it stood then, whatever price a sync brings while the cheque is entered.
  const [cashPart, setCashPart] = useState<{ cash: CashTenderResult; sale: CheckoutSale } | null>(null);
  // A sync must not change the amount under a prompt that is on the customer's phone.
  const [walletSale, setWalletSale] = useState<CheckoutSale | null>(null);

  // A coupon holds for the customer and the total that it was checked for.
  const couponKey = `${customer?.id}:${props.amount}`;
  const [checked, setChecked] = useState<{ key: string; coupon: AppliedCoupon | null } | null>(null);
  const coupon = checked?.key === couponKey ? checked.coupon : null;

  const live: CheckoutSale = {
    register: metadata,
    items: cartItems,
    cartMark: useCartStore((cart) => cart.mark),
    chargeCents: resolveCheckoutChargeCents(props.amount, coupon?.discountCents),
    currency: props.currency,
    customer,
    coupon,
    fulfillmentMode: useCartStore((cart) => cart.checkout.fulfillmentMode) ?? props.initialFulfillmentMode,
    warehouseId: useCartStore(({ checkout }) =>
      checkout.fulfillSourceType === 'warehouse' ? checkout.fulfillSourceLocationId : null,
    ),
    activeVisit: useCartStore((cart) => cart.activeVisit),
    partnerPricing: useCartStore((cart) => cart.partnerPricing),
    salePartnerId: useCartStore((cart) => cart.salePartnerId),
    isFieldWorkspace: useWorkspaceModeStore((workspace) => workspace.mode === 'field'),
    chequesAllowed: tenders.chequesAllowed,
  };
  const sale = walletSale ?? cashPart?.sale ?? live;
  const [wantsDelivery] = useState([sale.fulfillmentMode, props.initialFulfillmentMode].includes('deliver_later'));

  const ask: Ask = (asked) =>
    new Promise((resolve) => {
      const answer = (confirmed: boolean) => {
        setQuestion(null);
        resolve(confirmed);
      };
      setQuestion({ ...asked, answer });
    });

  async function conclude(outcome: TenderOutcome): Promise<void> {
    if (outcome.kind === 'sold') {
      gate.commit();
      setTillPaymentProcessing(false);
      const changed = changedSinceCharge(useCartStore.getState().items, outcome.sale, live);
      if (outcome.notice && !changed) showInfoToast(outcome.notice);
      const ended = props.onSuccess(outcome.sale);
      props.onClose();
      if (changed) showAlert(changed.title, changed.message);
      return ended;
    }
    gate.release();
    if (outcome.kind === 'cart-paid') {
      props.onClose();
      const { partPaid } = await dropPaidCarts();
      const { title, message } = paidCartNotice(partPaid, outcome.message);
      return showAlert(title, message);
    }
    if (outcome.kind === 'rest-by-cheque') {
      setCashPart({ cash: outcome.cash, sale });
      setEntry(resolvePaymentEntryStep('cheque'));
    } else if (outcome.kind !== 'stopped') {
      setError(outcome.message);
      if (outcome.kind === 'needs-customer')
        setPicking(outcome.message === DELIVERY_CUSTOMER_MESSAGE ? 'delivery' : 'account');
      else if (outcome.alertTitle) showAlert(outcome.alertTitle, outcome.message);
    }
  }

  async function attempt(work: () => Promise<TenderOutcome>): Promise<void> {
    if (!gate.claim()) return;
    setError(null);
    setIsProcessing(true);
    setTillPaymentProcessing(true);
    const outcome = await work();
    setTillPaymentProcessing(false);
    setIsProcessing(false);
    await conclude(outcome);
  }

  async function openWalletPrompt(): Promise<TenderOutcome> {
    const refusal = await checkBeforeWalletPrompt(sale, ask);
    if (refusal) return refusal;
    setWalletSale(await walletSaleOf(sale));
    setEntry(resolvePaymentEntryStep('mobile_money'));
    return { kind: 'stopped' };
  }

  function loadOnlineTenders() {
    void tenders.loadOnline().then((failure) => failure && setError(failure));
  }

  function choose(method: string): void {
    if (gate.isBusy()) return;
    if (method === 'mobile_money' && !storeCreditPlan(sale, method).paidByCredit) return void attempt(openWalletPrompt);
    setError(null);
    setEntry(resolvePaymentEntryStep(method, sale.fulfillmentMode));
    if (needsAccount(method) && !namedCustomerOf(sale)) setPicking(method === 'cod' ? 'delivery' : 'account');
  }

  function back(): void {
    if (gate.isBusy()) return;
    setError(null);
    setCashPart(null);
    setWalletSale(null);
    setEntry(TENDER_LIST);
  }

  const open = useEffectEvent(() => {
    const { setCheckout } = useCartStore.getState();
    void defaultToFloor(metadata.store_id);
    if (wantsDelivery && !namedCustomerOf(sale)) {
      if (!deliverLaterLockedByHub(sale)) setCheckout({ fulfillmentMode: 'take_now' });
      setError(DELIVERY_CUSTOMER_MESSAGE);
      return setPicking('delivery');
    }
    if (wantsDelivery) setCheckout({ fulfillmentMode: 'deliver_later' });
    if (props.isMethodChosen && props.initialMethod) choose(props.initialMethod);
  });
  useEffect(() => {
    open();
    return () => setTillPaymentProcessing(false);
  }, []);

  return {
    sale,
    tenders,
    loadOnlineTenders,
    entry,
    error,
    isProcessing,
    question,
    picking,
    cashPart: cashPart?.cash ?? null,
    isWalletOpen: walletSale !== null,
    choose,
    back,
    take: (tender: Tender) => void attempt(() => takeTender(sale, tender, ask)),
    /** For a sale that the server has made. */
    finish: (outcome: TenderOutcome) => void conclude(outcome),
    isCouponOutdated: Boolean(checked?.coupon) && coupon === null,
    setCoupon: (applied: AppliedCoupon | null) => setChecked({ key: couponKey, coupon: applied }),
    pickCustomer: () => setPicking('account'),
    stopPicking: () => setPicking(null),
    takeCustomer(chosen: Customer) {
      setError(null);
      props.onCustomerChange(chosen);
      if (wantsDelivery) useCartStore.getState().setCheckout({ fulfillmentMode: 'deliver_later' });
    },
  };
}

export type PaymentSheet = ReturnType<typeof usePaymentSheet>;
