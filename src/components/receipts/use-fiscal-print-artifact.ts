import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { type FiscalEvent, isFiscalStamped, type StampedReceipt } from '@/lib/fiscal/event';
import type { FiscalMode, FiscalSeller } from '@/lib/fiscal/mode';
import { type EvatReceiptView, resolveEvatReceiptView } from '@/lib/fiscal/receipt-view';
import {
  getOutletFiscalMode,
  getOutletFiscalSeller,
  isGhanaEvatOn,
  loadFiscalArtifactForReceipt,
  markFiscalReprintDone,
} from '@/services/printing/fiscal';
import { useAuthStore } from '@/stores/auth-store';

export interface FiscalPrintArtifact {
  event: FiscalEvent | null;
  evatOn: boolean;
  outletMode: FiscalMode | null;
  outletSeller: FiscalSeller | null;
  view: EvatReceiptView;
  /** The same for a stamp that has come meanwhile. */
  viewOf(event: FiscalEvent | null): EvatReceiptView;
  loading: boolean;
  reload(): void;
  /** Tells the server that the stamped slip is on paper. Never fails: the slip then stays marked. */
  notePrinted(printed?: FiscalEvent | null): Promise<void>;
}

/**
 * The e-VAT side of a sale's receipt at the open outlet, kept current while the receipt is shown. An earlier one without a
 * document is from before e-VAT was switched on, and waits for no stamp.
 */
export function useFiscalPrintArtifact(receipt: StampedReceipt | null, isEarlier = false): FiscalPrintArtifact {
  const outlet = useAuthStore((state) => state.selectedStore);
  const { can } = usePermission();
  const storeId = outlet?.id ?? '';
  const country = {
    countryCode: outlet?.country_code,
    storeCode: outlet?.store_code,
    currencyCode: outlet?.currency_code,
  };

  // Read apart from the stamp, which may wait for the network.
  const facts = useLocalData(outlet && JSON.stringify([storeId, country]), ['store_settings', 'fiscal_events'], () =>
    Promise.all([isGhanaEvatOn(storeId, country), getOutletFiscalMode(storeId), getOutletFiscalSeller(storeId)]),
  );
  const stampKey = outlet && receipt && JSON.stringify([storeId, receipt.id]);
  const stamp = useLocalData(stampKey, ['fiscal_events', 'sales'], async () =>
    receipt ? loadFiscalArtifactForReceipt(receipt) : null,
  );

  const [evatOn = false, outletMode = null, outletSeller = null] = facts.data ?? [];
  const event = stamp.status === 'ready' ? stamp.data : null;
  const reload = () => {
    facts.retry();
    stamp.retry();
  };
  const notePrinted = async (printed = event) => {
    if (!printed || !isFiscalStamped(printed) || !can('settings', 'update')) return;
    await markFiscalReprintDone(storeId, printed.id).then(reload, () => {});
  };
  const viewOf = (known: FiscalEvent | null) =>
    resolveEvatReceiptView(known, evatOn && !isEarlier, {
      outletMode,
      previewSeed: receipt?.id,
      sale: receipt,
      seller: outletSeller,
      tradingName: outlet?.name,
    });
  const loading =
    (outlet !== null && facts.status === 'loading') ||
    (stampKey !== null && (stamp.status === 'loading' || stamp.isRefreshing));
  return { event, evatOn, outletMode, outletSeller, view: viewOf(event), viewOf, loading, reload, notePrinted };
}
