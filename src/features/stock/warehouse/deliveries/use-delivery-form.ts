import { router } from 'expo-router';
import { useRef, useState } from 'react';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { useAttempt } from '@/components/data/use-attempt';
import { useNow } from '@/components/dates/use-now';
import { useLeaveQuestion } from '@/components/navigation/use-leave-question';
import { showError } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { calendarYmd } from '@/lib/dates/calendar-date';
import {
  buyingUnitsOf,
  type DeliveryLine,
  defaultBuyingUnit,
  deliveryQty,
  deliveryUnit,
  factorOf,
  firstDeliveryError,
  flattenDelivery,
  receivedAtFromDate,
  unitCostText,
  usableDeliveryLines,
} from '@/lib/stock/receive';
import { emptyDraftLine, type FlatLine, type PostedGoods, type StockloomProduct } from '@/lib/stock/workspace';
import { warehouseService } from '@/services/stock/warehouse-service';
import { useStockloom } from '../../workspace';
import { useSingleSave } from '../../workspace/document/hooks';
import { type PostedBefore, splitFromPosted } from '../../workspace/document/PostedNotice';
import { useScannedProduct } from '../../workspace/document/use-scanned-product';
import { DELIVERIES_ROUTE } from '../paths';
import { useWarehouse } from '../use-warehouse';

export interface DeliveryHeader {
  supplierId: string;
  placeId: string;
  reference: string;
  /** "YYYY-MM-DD"; empty until somebody chooses another day than today. */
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
  const { locations, productsById, saveReceive } = useStockloom();
  const usual = useWarehouse().warehouse;
  const showsCosts = useCanViewCosts();
  const [typed, setTyped] = useState<DeliveryHeader>(() => ({
    supplierId: '',
    placeId: '',
    reference: '',
    expectedOn: '',
  }));
  const [lines, setLines] = useState(() => [emptyLine()]);
  const [posted, setPosted] = useState<PostedBefore | null>(null);
  const firstSent = useRef<readonly FlatLine[]>(undefined);
  const today = calendarYmd(new Date(useNow(60_000)));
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
    const bare = { ...emptyLine(deliveryQty(line)), key: line.key, isNext: line.isNext, productId };
    change(line.key, () => bare);
    const whole = await configureItemWithProduct(bare, product);
    // What was typed or chosen meanwhile stays.
    change(line.key, (now) =>
      now.productId !== productId || now.uomId
        ? now
        : { ...whole, qtyByUom: { [whole.uomId]: deliveryQty(now) }, cost: now.cost || whole.cost },
    );
  };

  const scan = useScannedProduct((product) => {
    const isNext = Date.now();
    const others = lines.filter(({ productId }) => productId && productId !== product.id);
    const rest = others.map((line) => ({ ...line, isNext: undefined }));
    const there = lines.find(({ productId }) => productId === product.id);
    if (there) return setLines([...rest, { ...there, isNext, qtyByUom: { [there.uomId]: deliveryQty(there) + 1 } }]);
    const line = { ...emptyLine(1), isNext };
    setLines([...rest, line]);
    void chooseProduct(line, product.id);
  });
  useLeaveQuestion({
    isAsked: usableDeliveryLines(lines).length > 0,
    message: 'This delivery hasn’t been saved.',
  });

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
    const result = await attempt((idempotencyKey) =>
      saveReceive({ ...entry, idempotencyKey, firstSent: firstSent.current }),
    );
    if (!result.ok) {
      if (result.posted) return leaveTheRest(flat, result.posted);
      if (result.stage) firstSent.current ??= flat;
      return showError('Failed to save receive stock entry', result.reason);
    }
    setLines([emptyLine()]);
    showSuccessToast('The delivery is in the warehouse.');
    router.dismissTo(DELIVERIES_ROUTE);
  };

  /** What was posted before isn't received again. */
  const leaveTheRest = (flat: readonly FlatLine[], goods: PostedGoods) => {
    const { more, before } = splitFromPosted(flat, goods, productsById);
    const rest = more.flatMap(([id, quantity]) => {
      const line = lines.find(({ productId }) => productId === id);
      return line ? { ...line, qtyByUom: { [line.uomId]: quantity / factorOf(deliveryUnit(line)) } } : [];
    });
    firstSent.current = undefined;
    setPosted(before);
    setLines(rest.length > 0 ? rest : [emptyLine()]);
  };

  return {
    header: { ...header, expectedOn: header.expectedOn || today },
    posted,
    dismissPosted: () => setPosted(null),
    changeHeader: (edit: Partial<DeliveryHeader>) => setTyped((before) => ({ ...before, ...edit })),
    warehouses,
    lines,
    addLine: () => setLines((all) => [...all, { ...emptyLine(), isNext: 1 }]),
    removeLine: (key: string) =>
      setLines((all) => (all.length > 1 ? all.filter((line) => line.key !== key) : [emptyLine()])),
    changeLine: (line: DeliveryLine) => change(line.key, () => line),
    chooseProduct,
    scan: (code: string) => scan(code, (text) => showError('Not Found', text)),
    showsCosts,
    isSaving,
    save: () => once(save),
  };
}
