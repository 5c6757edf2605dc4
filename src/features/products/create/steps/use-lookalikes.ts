import { useEffect, useState } from 'react';
import { useLocalData } from '@/components/data';
import { productService } from '@/services/catalog/product-service';
import type { CodeScope } from '@/services/catalog/product-service/identifiers';
import type { ProductForm } from '../product-form';

/** The search for similar names reads every product, so it waits for a pause in the typing. */
const PAUSE_MS = 350;

/** The products that have the typed codes already, and those with a similar name. */
export function useLookalikes({ name, sku, barcode }: ProductForm, scope: CodeScope) {
  const [asked, setAsked] = useState({ name, sku, barcode });
  useEffect(() => {
    const timer = setTimeout(() => setAsked({ name, sku, barcode }), PAUSE_MS);
    return () => clearTimeout(timer);
  }, [name, sku, barcode]);
  const key = (text: string) => JSON.stringify([text, scope]);
  return {
    similar:
      useLocalData(key(asked.name), [], () =>
        productService.findSimilarStoreProducts({ ...scope, query: asked.name, limit: 3 }),
      ).data ?? [],
    withSku: useLocalData(key(asked.sku), [], () => productService.findProductBySku({ ...scope, sku: asked.sku })).data,
    withBarcode: useLocalData(key(asked.barcode), [], () =>
      productService.findProductByBarcode({ ...scope, barcode: asked.barcode }),
    ).data,
  };
}
