import { showErrorToast } from '@/components/overlays/toast';
import { useScan } from '@/components/shortcuts';
import type { StockloomProduct } from '@/lib/stock/workspace';
import { useStockloom } from '../StockloomProvider';

/** A counter's scanner names the next product of a document. Gives the same for a camera. */
export function useScannedProduct(take: (product: StockloomProduct) => void) {
  const { products } = useStockloom();
  const scan = (code: string, tellUnknown: (text: string) => void) => {
    const found = products.find(({ barcode, sku }) => barcode === code || sku === code);
    if (found) take(found);
    else tellUnknown(`No product found for barcode: ${code}`);
  };
  // An alert would have to be tapped away before the next article.
  useScan((code) => scan(code, showErrorToast));
  return scan;
}
