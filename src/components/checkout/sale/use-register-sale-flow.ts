import { useEffect, useEffectEvent, useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { useOfflineSalesLock } from '@/components/cart/use-offline-sales-lock';
import { useIsInFront, useLocalData } from '@/components/data';
import { confirm, showAlert } from '@/components/overlays/alerts';
import { usePlace } from '@/components/place';
import { paidCartNotice } from '@/lib/cart/paid-lines';
import { paysByCharge } from '@/lib/checkout/charged-cart';
import { isDefaultCustomer } from '@/lib/checkout/checkout-customer';
import { type CheckoutStop, checkoutStop } from '@/lib/checkout/checkout-gate';
import type { CompletedSale, PaymentMetadata } from '@/lib/checkout/checkout-sale';
import { itemsTotalCents, toTransactionItem } from '@/lib/checkout/transaction-items';
import { shouldRequireNamedFieldCustomer } from '@/lib/field/field-selling';
import { resolveStoreTaxConfig } from '@/lib/tax';
import { resolveStaffDisplayName } from '@/lib/text/person-name';
import { recheckCartStock } from '@/services/sales/checkout/stock-check';
import { readCharges } from '@/services/sales/online-payments/kept-attempts';
import { partnerMinimumRefusal } from '@/services/sales/till/partner-minimum';
import { partnerPricesRead } from '@/services/sales/till/partner-pricing-sync';
import { setTillPaymentCloser } from '@/services/sales/till/till-session';
import {
  refreshPosPaymentPolicyFromApi,
  resolveStoreLedgerChequeEnabled,
  resolveStorePosPaymentMethods,
} from '@/services/settings/pos-payment-policy';
import { loadStoreTaxConfig, STORE_TAX_TABLES } from '@/services/settings/store-tax';
import { useAuthStore } from '@/stores/auth-store';
import { useCartStore } from '@/stores/cart/cart-store';
import { dropPaidCarts, subscribeToPaidElsewhere } from '@/stores/cart/paid-carts';
import { flushCart } from '@/stores/cart/stored-cart';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { resetCheckoutCustomerMemory } from './customer-memory';
import { useCheckoutCustomer } from './use-checkout-customer';
import { useReceiptActions } from './use-receipt-actions';

const POLICY_FRESH_MS = 300_000;
const READY_WAIT_MS = 2000;

export interface PayOptions {
  initialMethod?: string;
  /** The cashier has chosen the tender already, so the sheet opens on its step. */
  isMethodChosen?: boolean;
}

async function readSaleSettings(storeId: string) {
  const [tax, tenders, chequeCheckoutEnabled] = await Promise.all([
    loadStoreTaxConfig(storeId),
    resolveStorePosPaymentMethods(storeId),
    resolveStoreLedgerChequeEnabled(storeId),
  ]);
  return { tax, tenders, chequeCheckoutEnabled };
}

/** The tender asks again, with the cash already counted. What a card or wallet may have paid meanwhile is settled there. */
async function orderTooSmall(): Promise<CheckoutStop | null> {
  const message = await partnerMinimumRefusal();
  if (!message) return null;
  const { mark } = useCartStore.getState();
  const isCharged = (await readCharges()).some(({ wasSent, subject }) => wasSent && subject === mark);
  return isCharged ? null : { title: 'Below the minimum order', message };
}

/** The sale of a selling screen, from its checkout button to its receipt. `RegisterSaleModals` draws its sheets. */
export function useRegisterSaleFlow({ onSaleClosed }: { onSaleClosed?(): void } = {}) {
  const user = useAuthStore((auth) => auth.user);
  const selectedStore = useAuthStore((auth) => auth.selectedStore);
  const { currencyCode } = usePlace();
  const { role } = usePermission();
  const isFieldWorkspace = useWorkspaceModeStore((workspace) => workspace.mode === 'field');
  const lines = useCartStore((cart) => cart.items);
  const partnerPricing = useCartStore((cart) => cart.partnerPricing);
  const approval = useCartStore((cart) => cart.agreedPriceApproval);
  const activeVisit = useCartStore((cart) => cart.activeVisit);
  const fulfillmentMode = useCartStore((cart) => cart.checkout.fulfillmentMode);
  const { salesBlocked, blockMessage: salesBlockMessage } = useOfflineSalesLock();
  const isInFront = useIsInFront();

  const storeId = selectedStore?.id ?? null;
  const settings = useLocalData(storeId, STORE_TAX_TABLES, () => readSaleSettings(storeId ?? ''));
  const {
    tax = resolveStoreTaxConfig(selectedStore ?? {}),
    tenders = ['cash'],
    chequeCheckoutEnabled = false,
  } = settings.data ?? {};
  const requireNamedField = shouldRequireNamedFieldCustomer({ isFieldWorkspace, memberRole: role });
  const { selectedCustomer, setSelectedCustomer, isCustomerLoading } = useCheckoutCustomer(storeId, requireNamedField);
  const isReady = settings.status !== 'loading' && !isCustomerLoading;

  const [showCustomerModal, setShowCustomerModal] = useState(false);
  const [payOptions, setPayOptions] = useState<PayOptions | null>(null);
  const [completedTransaction, setCompletedTransaction] = useState<CompletedSale | null>(null);
  const receipt = useReceiptActions(completedTransaction);

  useEffect(() => void refreshPosPaymentPolicyFromApi(storeId, { maxAgeMs: POLICY_FRESH_MS }), [storeId]);
  const showPaymentModal = payOptions !== null;
  useEffect(() => subscribeToPaidElsewhere(() => setPayOptions(null)), []);
  useEffect(() => {
    if (!showPaymentModal) return;
    setTillPaymentCloser(() => setPayOptions(null));
    return () => setTillPaymentCloser(null);
  }, [showPaymentModal]);

  const transactionItems = lines.map((line) => toTransactionItem(line, tax, partnerPricing, currencyCode));
  const paymentMetadata: PaymentMetadata = {
    store_id: storeId ?? '',
    cashier_id: user?.id ?? '',
    cashier_name: resolveStaffDisplayName(user),
    ...(approval && lines.some((line) => line.price_source === 'agreed') && { agreed_price_approval: approval }),
  };

  function passes(stop: CheckoutStop | null): boolean {
    if (!stop) return true;
    showAlert(stop.title, stop.message, [
      { text: 'OK', onPress: () => setShowCustomerModal(Boolean(stop.opensCustomerPicker)) },
    ]);
    return false;
  }

  function checkoutGate({ requireCash = false } = {}): boolean {
    return passes(
      checkoutStop({
        hasStoreAndUser: Boolean(storeId && user),
        lineCount: useCartStore.getState().items.length,
        blockMessage: salesBlocked ? salesBlockMessage : null,
        isReady,
        lacksRequiredCash: requireCash && !tenders.includes('cash'),
        deliversLater: fulfillmentMode === 'deliver_later',
        hasNamedCustomer: selectedCustomer !== null && !isDefaultCustomer(selectedCustomer),
        requireNamedField,
        lacksVan: (activeVisit !== null || isFieldWorkspace) && !activeVisit?.bagLocationId,
      }),
    );
  }

  async function openPayment(options: PayOptions): Promise<void> {
    await partnerPricesRead();
    if (useCartStore.getState().partnerChoiceRequired) {
      return showAlert(
        'Choose a partnership',
        'This customer is in more than one partnership. Pick one before payment.',
      );
    }
    const paid = await dropPaidCarts().catch(() => null);
    if (paid?.wasLive) {
      const { title, message } = paidCartNotice(paid.partPaid);
      return showAlert(title, message);
    }
    if (!checkoutGate() || !storeId || !user) return;
    if (!passes(await orderTooSmall().catch(() => null))) return;
    const stop = await recheckCartStock({ storeId, userId: user.id, isFieldWorkspace });
    const goesOn = stop?.goOn ? await confirm(stop.title, stop.message, { confirmText: stop.goOn }) : passes(stop);
    if (!goesOn) return;
    const initialMethod = options.initialMethod ?? (tenders.includes('cash') ? 'cash' : undefined);
    setPayOptions({ initialMethod, isMethodChosen: options.isMethodChosen });
  }

  // A quick hand asks for the payment before a screen that has just opened has read its settings: that waits a moment.
  const [earlyCheckout, setEarlyCheckout] = useState<PayOptions | null>(null);
  const takeUpCheckout = useEffectEvent((options: PayOptions) => {
    setEarlyCheckout(null);
    if (isInFront) void openPayment(options);
  });
  useEffect(() => {
    if (!earlyCheckout) return;
    const timer = setTimeout(() => takeUpCheckout(earlyCheckout), isReady ? 0 : READY_WAIT_MS);
    return () => clearTimeout(timer);
  }, [earlyCheckout, isReady]);

  /** The cart goes from the device at once, not with the receipt: a restart must never offer a paid cart again. */
  async function handlePaymentSuccess(sale: CompletedSale): Promise<void> {
    setCompletedTransaction(sale);
    resetCheckoutCustomerMemory();
    const cart = useCartStore.getState();
    if (paysByCharge(sale)) cart.takeOutPaid(sale.items);
    else cart.clearCart();
    // The cart alone: the whole till's flush first waits for a lock on the parked sales, and a reload can be quicker.
    await flushCart().catch((error) => console.warn('[registerSale] The emptied cart was not kept', error));
  }

  return {
    ...receipt,
    selectedStore,
    currencyCode,
    total: itemsTotalCents(transactionItems),
    transactionItems,
    paymentMetadata,
    fulfillmentMode,
    activeVisit,
    isFieldWorkspace,
    isInFront,
    requireNamedField,
    allowedTenders: tenders,
    chequeCheckoutEnabled,
    salesBlocked,
    salesBlockMessage,
    selectedCustomer,
    setSelectedCustomer,
    showCustomerModal,
    setShowCustomerModal,
    startCheckout: (options: PayOptions = {}) => (isReady ? void openPayment(options) : setEarlyCheckout(options)),
    showPaymentModal,
    payOptions: payOptions ?? {},
    closePayment: () => setPayOptions(null),
    handlePaymentSuccess,
    completedTransaction,
    showReceiptModal: completedTransaction !== null,
    handleCloseReceipt() {
      setCompletedTransaction(null);
      onSaleClosed?.();
    },
    /** The scanner and the shortcuts keep quiet meanwhile. */
    isSheetOpen: showCustomerModal || showPaymentModal || completedTransaction !== null || receipt.showPrinterSetup,
  };
}

export type RegisterSale = ReturnType<typeof useRegisterSaleFlow>;
