import { router } from 'expo-router';
import { useState } from 'react';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { useAttempt } from '@/components/data/use-attempt';
import { showError } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { calendarYmd } from '@/lib/dates/calendar-date';
import {
  buyingUnitsOf,
  type DeliveryLine,
  defaultBuyingUnit,
  deliveryQty,
  firstDeliveryError,
  flattenDelivery,
  receivedAtFromDate,
  unitCostText,
} from '@/lib/stock/receive';
import { emptyDraftLine, type StockloomProduct } from '@/lib/stock/workspace';
import { warehouseService } from '@/services/stock/warehouse-service';
import { useStockloom } from '../../workspace';
import { useSingleSave } from '../../workspace/document/hooks';
import { DELIVERIES_ROUTE } from '../paths';
import { useWarehouse } from '../use-warehouse';

export interface DeliveryHeader {
  supplierId: string;
  placeId: string;
  reference: string;
  /** "YYYY-MM-DD" */
  expectedOn: string;
}

const emptyLine = (qty = 0): DeliveryLine => ({
  ...emptyDraftLine(),
  units: [],
  uomId: '',
  cost: '',
  qtyByUom: { '': qty },
});

async function readStack(productId: string) {
  try {
    return await warehouseService.getProductUomStack(productId);
  } catch (error) {
    console.warn('[ConsignmentFormScreen] Falling back to base UOM', error);
    return [];
  }
}

/** The product in its usual buying unit, at that unit's cost. The quantity stays. */
async function configureItemWithProduct(line: DeliveryLine, product: StockloomProduct): Promise<DeliveryLine> {
  const units = buyingUnitsOf(product, await readStack(product.id));
  const unit = defaultBuyingUnit(units);
  const uomId = unit?.uom_id ?? '';
  return { ...line, units, uomId, qtyByUom: { [uomId]: deliveryQty(line) }, cost: unitCostText(unit, units, product) };
}

export function useDeliveryForm() {
  const { locations, products, productsById, saveReceive } = useStockloom();
  const usual = useWarehouse().warehouse;
  const showsCosts = useCanViewCosts();
  const [typed, setTyped] = useState<DeliveryHeader>(() => ({
    supplierId: '',
    placeId: '',
    reference: '',
    expectedOn: calendarYmd(new Date()),
  }));
  const [lines, setLines] = useState(() => [emptyLine()]);
  const { isSaving, once } = useSingleSave();
  const attempt = useAttempt();
  const warehouses = locations.filter((place) => place.locationType === 'warehouse');
  const usualId = warehouses.find(({ id }) => id === usual?.id)?.id ?? '';
  const header = { ...typed, placeId: typed.placeId || usualId };

  const change = (key: string, edit: (line: DeliveryLine) => DeliveryLine) =>
    setLines((all) => all.map((line) => (line.key === key ? edit(line) : line)));

  const chooseProduct = async (line: DeliveryLine, productId: string) => {
    const product = productsById.get(productId);
    if (!product) return;
    const bare = { ...emptyLine(deliveryQty(line)), key: line.key, productId };
    change(line.key, () => bare);
    const whole = await configureItemWithProduct(bare, product);
    // What was typed or chosen meanwhile stays.
    change(line.key, (now) =>
      now.productId !== productId || now.uomId
        ? now
        : { ...whole, qtyByUom: { [whole.uomId]: deliveryQty(now) }, cost: now.cost || whole.cost },
    );
  };

  const scan = (code: string) => {
    const product = products.find(({ barcode, sku }) => barcode === code || sku === code);
    if (!product) return showError('Not Found', `Product with barcode ${code} not found.`);
    const line = emptyLine(1);
    setLines((all) => [...all.filter(({ productId }) => productId), line]);
    void chooseProduct(line, product.id);
  };

  const save = async () => {
    const delivery = { supplierId: header.supplierId, placeId: header.placeId, lines };
    const problem = firstDeliveryError(delivery);
    if (problem) return showError('Error', problem);
    const flat = flattenDelivery(delivery, showsCosts);
    const entry = {
      referenceNumber: header.reference.trim() || `PO - ${Date.now()}`,
      receivedAt: receivedAtFromDate(header.expectedOn, new Date()),
      lines: flat,
    };
    const result = await attempt((idempotencyKey) => saveReceive({ ...entry, idempotencyKey }));
    if (!result.ok) return showError('Failed to save receive stock entry', result.reason);
    showSuccessToast('The delivery is in the warehouse.');
    router.dismissTo(DELIVERIES_ROUTE);
  };

  return {
    header,
    changeHeader: (edit: Partial<DeliveryHeader>) => setTyped((before) => ({ ...before, ...edit })),
    warehouses,
    lines,
    addLine: () => setLines((all) => [...all, { ...emptyLine(), isNext: true }]),
    removeLine: (key: string) =>
      setLines((all) => (all.length > 1 ? all.filter((line) => line.key !== key) : [emptyLine()])),
    changeLine: (line: DeliveryLine) => change(line.key, () => line),
    chooseProduct,
    scan,
    showsCosts,
    isSaving,
    save: () => once(save),
  };
}
