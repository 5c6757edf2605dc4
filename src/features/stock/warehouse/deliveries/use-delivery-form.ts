import { router } from 'expo-router';
import { usePermission } from '@/components/access/use-permission';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { showAlert, showError } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { keptText } from '@/lib/catalog/what-stays';
import {
  defaultBuyingUnit,
  firstDeliveryError,
  flattenDelivery,
  inBuyingUnits,
  keptCosts,
  receivedAtFromDate,
} from '@/lib/stock/receive';
import { placeById } from '@/lib/stock/workspace';
import { noteKeptCosts } from '@/stores/kept-prices';
import { useStockloom } from '../../workspace';
import { useDelivery, useReceivingDate } from '../../workspace/document/use-delivery';
import { useLeadingPage } from '../../workspace/document/use-kept-document';
import { useScannedProduct } from '../../workspace/document/use-scanned-product';
import { DELIVERIES_ROUTE } from '../paths';
import { useWarehouse } from '../use-warehouse';
import { offerNewCosts, waysToChange } from './offer-new-costs';

const POSTED = 'The delivery is in the warehouse.';
/** With more of them nobody finds "OK". */
const MOST_WAYS = 6;

const NO_HEADER = {
  supplierId: '',
  reference: '',
  /** The receiving date, under the name that kept forms have. Empty until somebody chooses another day than today. */
  expectedOn: '',
};

export function useDeliveryForm() {
  const { locations, productsById, hydrate } = useStockloom();
  const { warehouse, isLoading: isChoosing } = useWarehouse();
  const showsCosts = useCanViewCosts();
  const { can } = usePermission();
  const { money, storeId } = useOutletMoney();
  const warehouses = locations.filter((place) => place.locationType === 'warehouse');
  const delivery = useDelivery({
    kind: 'warehouse-delivery',
    header: NO_HEADER,
    page: warehouse,
    textOf: ({ reference }) => reference,
    inPacks: inBuyingUnits,
  });
  const { draft, header } = delivery;
  const { today, shown, date, problem: dateProblem } = useReceivingDate(header.expectedOn);
  const isLoading = delivery.isLoading || isChoosing;
  const into = placeById(warehouses, delivery.placeId);
  const products = new Map(
    draft.lines.flatMap(({ productId }) => {
      const product = productsById.get(productId);
      return product ? [[productId, inBuyingUnits(product)] as const] : [];
    }),
  );
  const scan = useScannedProduct({ ...delivery, isLoading }, (product) =>
    draft.scan(product.id, defaultBuyingUnit(inBuyingUnits(product)).id),
  );
  useLeadingPage(delivery, {
    isReady: hydrate === 'ready' && !isLoading,
    places: warehouses,
    words: ['delivery', `Into ${into?.name ?? 'another warehouse'}`, 'Receiving into'],
  });

  const save = async () => {
    const typed = { supplierId: header.supplierId, placeId: into?.id ?? '', lines: draft.lines };
    const problem = firstDeliveryError(typed, products) ?? dateProblem;
    if (problem) return showError('Error', problem);
    const entry = {
      referenceNumber: header.reference.trim() || `PO - ${Date.now()}`,
      receivedAt: receivedAtFromDate(date, new Date()),
      lines: flattenDelivery(typed, products, showsCosts),
    };
    const id = await delivery.post(entry, (reason) => showError('Failed to save receive stock entry', reason));
    if (id === null) return;
    router.dismissTo(DELIVERIES_ROUTE);
    const kept = showsCosts ? keptCosts(draft.lines, productsById) : [];
    if (kept.length === 0) return showSuccessToast(POSTED);
    noteKeptCosts(
      storeId,
      kept.map(({ held, ...cost }) => ({ ...cost, ...held })),
    );
    if (kept.length > 1 && can('products', 'update')) return offerNewCosts(POSTED, kept, { storeId, money });
    const ways = waysToChange(kept.slice(0, MOST_WAYS));
    showAlert(POSTED, keptText(kept, money), [...ways, { text: 'OK', style: 'cancel' }]);
  };

  return {
    ...delivery,
    isLoading,
    into,
    header: { ...header, expectedOn: shown },
    today,
    warehouses,
    products,
    showsCosts,
    scan: (code: string) => scan(code, (text) => showError('Not Found', text)),
    save: () => delivery.once(save),
  };
}
