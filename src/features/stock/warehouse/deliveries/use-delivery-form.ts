import { router } from 'expo-router';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { useNow } from '@/components/dates/use-now';
import { showError } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { calendarYmd } from '@/lib/dates/calendar-date';
import {
  defaultBuyingUnit,
  firstDeliveryError,
  flattenDelivery,
  inBuyingUnits,
  receivedAtFromDate,
} from '@/lib/stock/receive';
import { placeById } from '@/lib/stock/workspace';
import { useStockloom } from '../../workspace';
import { useAskedFor } from '../../workspace/document/use-asked-for';
import { useDelivery } from '../../workspace/document/use-delivery';
import { useScannedProduct } from '../../workspace/document/use-scanned-product';
import { DELIVERIES_ROUTE } from '../paths';
import { useWarehouse } from '../use-warehouse';

const NO_HEADER = {
  supplierId: '',
  placeId: '',
  reference: '',
  /** "YYYY-MM-DD"; empty until somebody chooses another day than today. */
  expectedOn: '',
};

export function useDeliveryForm() {
  const { locations, productsById, hydrate } = useStockloom();
  const { warehouse: usual, isLoading: isChoosing } = useWarehouse();
  const showsCosts = useCanViewCosts();
  const today = calendarYmd(new Date(useNow(60_000)));
  const warehouses = locations.filter((place) => place.locationType === 'warehouse');
  const usualPlaceId = placeById(warehouses, usual?.id)?.id ?? '';
  const options = { kind: 'warehouse-delivery', header: NO_HEADER, usualPlaceId, inPacks: inBuyingUnits };
  const delivery = useDelivery(options);
  const { draft, header, isSaving } = delivery;
  const isLoading = delivery.isLoading || isChoosing;
  const into = placeById(warehouses, header.placeId);
  const products = new Map(
    draft.lines.flatMap(({ productId }) => {
      const product = productsById.get(productId);
      return product ? [[productId, inBuyingUnits(product)] as const] : [];
    }),
  );
  const scan = useScannedProduct({ ...delivery, isLoading }, (product) =>
    draft.scan(product.id, defaultBuyingUnit(inBuyingUnits(product)).id),
  );
  useAskedFor(hydrate === 'ready' && !isLoading && !isSaving, ({ placeId }) => {
    const asked = placeById(warehouses, placeId);
    if (!asked || asked === into) return;
    const places = { here: `Into ${into?.name ?? 'another warehouse'}`, next: `Receiving into ${asked.name}` };
    // What is usual here isn't chosen: left without a line, the delivery is of the usual warehouse the next day.
    const chosenId = asked.id === usualPlaceId ? '' : asked.id;
    void delivery.giveWay(places, () =>
      delivery.change((now) => ({ header: { ...now.header, placeId: chosenId }, typedFor: asked.id })),
    );
  });

  const save = async () => {
    const typed = { supplierId: header.supplierId, placeId: into?.id ?? '', lines: draft.lines };
    const problem = firstDeliveryError(typed, products);
    if (problem) return showError('Error', problem);
    const entry = {
      referenceNumber: header.reference.trim() || `PO - ${Date.now()}`,
      receivedAt: receivedAtFromDate(header.expectedOn, new Date()),
      lines: flattenDelivery(typed, products, showsCosts),
    };
    const id = await delivery.post(entry, (reason) => showError('Failed to save receive stock entry', reason));
    if (id === null) return;
    showSuccessToast('The delivery is in the warehouse.');
    router.dismissTo(DELIVERIES_ROUTE);
  };

  return {
    ...delivery,
    isLoading,
    into,
    header: { ...header, expectedOn: header.expectedOn || today },
    warehouses,
    products,
    showsCosts,
    scan: (code: string) => scan(code, (text) => showError('Not Found', text)),
    save: () => delivery.once(save),
  };
}
