import { useEffect, useEffectEvent, useRef } from 'react';
import { showErrorToast } from '@/components/overlays/toast';
import { useScan } from '@/components/shortcuts';
import type { StockloomProduct } from '@/lib/stock/workspace';
import { useStockloom } from '../StockloomProvider';

/** A counter's scanner names the next product of a document. Gives the same for a camera. */
export function useScannedProduct(take: (product: StockloomProduct) => void, isDocumentLoading = false) {
  const { products, hydrate } = useStockloom();
  const isReady = hydrate !== 'loading' && !isDocumentLoading;
  // Whoever scans doesn't look at the screen, which may still be opening.
  const early = useRef<string[]>([]);
  const scan = (code: string, tellUnknown: (text: string) => void) => {
    const found = products.find(({ barcode, sku }) => barcode === code || sku === code);
    if (found) take(found);
    else tellUnknown(`No product found for barcode: ${code}`);
  };
  // An alert would have to be tapped away before the next article.
  const hear = (code: string) => (isReady ? scan(code, showErrorToast) : void early.current.push(code));
  useScan(hear);
  const catchUp = useEffectEvent(() => early.current.splice(0).forEach(hear));
  useEffect(() => {
    if (isReady) catchUp();
  }, [isReady]);
  return scan;
}
