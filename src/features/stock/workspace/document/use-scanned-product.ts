import { useEffect, useEffectEvent, useRef } from 'react';
import { showErrorToast } from '@/components/overlays/toast';
import { useScan } from '@/components/shortcuts';
import { articlesBySku, severalHaveCode } from '@/lib/catalog/product-search';
import { findByBarcode } from '@/lib/intake/library';
import type { DraftLine, StockloomProduct } from '@/lib/stock/workspace';
import { useStockloom } from '../StockloomProvider';

interface Lines {
  lines: readonly DraftLine[];
}

interface ScannedDocument {
  isLoading: boolean;
  isSaving: boolean;
  now(): Lines;
  change(edit: (now: Lines) => Lines): void;
}

/** A counter's scanner names the next product of a document. Gives the same for a camera. */
export function useScannedProduct(
  { isLoading, isSaving, now, change }: ScannedDocument,
  take: (product: StockloomProduct, hasWaited: boolean) => void,
) {
  const { products, hydrate } = useStockloom();
  const isReady = hydrate !== 'loading' && !isLoading && !isSaving;
  // Whoever scans doesn't look at the screen, which may still be opening, or saving what was there before.
  const early = useRef<string[]>([]);
  const scan = (code: string, tellUnknown: (text: string) => void, hasWaited = false) => {
    const [only, another] = articlesBySku(products, code);
    const found =
      products.find(({ barcode }) => barcode === code) ??
      (another ? undefined : only) ??
      products.find(({ barcode }) => barcode.toLowerCase() === code.toLowerCase()) ??
      findByBarcode(products, code);
    if (found) take(found, hasWaited);
    else tellUnknown(another ? severalHaveCode(code) : `No product found for barcode: ${code}`);
  };
  // An alert would have to be tapped away before the next article.
  const hear = (code: string) => (isReady ? scan(code, showErrorToast) : void early.current.push(code));
  // A code goes into the quantity that has the focus, and is typed by nobody: the scans before it stay a proposal.
  const untyped = useRef(new Map<string, DraftLine>());
  const keepLines = () => {
    untyped.current = new Map(isReady ? now().lines.map((line) => [line.key, line]) : []);
  };
  const begin = () => {
    keepLines();
    return () => change(({ lines }) => ({ lines: lines.map((line) => untyped.current.get(line.key) ?? line) }));
  };
  useScan(hear, { begin });
  const catchUp = useEffectEvent(() => {
    for (const code of early.current.splice(0)) scan(code, showErrorToast, true);
    // The next code may be on its way already.
    keepLines();
  });
  useEffect(() => {
    if (isReady) catchUp();
  }, [isReady]);
  return scan;
}
