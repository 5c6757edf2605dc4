/*
 * Reads the van's stock with its units of measure and keeps the search text and the ticked product
 * ids beside it. The list part of the result matches the props of VanBagTickList, while ticked and
 * uomsOf serve the rest of the form.
 */
import { useState } from 'react';
import { useLocalData } from '@/components/data';
import { loadCountUomsForProducts } from '@/services/field';
import { listLocalBagStock } from '@/services/stock/agent-bag-service';

const TABLES = ['inventory_balances', 'inventory_locations', 'products', 'product_uom_stacks'];

async function readVan(storeId: string, userId: string) {
  const items = await listLocalBagStock(storeId, userId);
  // The units are looked up by the ids just read, so the two reads can't run side by side.
  return { items, uoms: await loadCountUomsForProducts(items.map((item) => item.product_id)) };
}

/** The van's products, and those that the rep has ticked. */
export function useTickedProducts({ storeId, agentUserId }: { storeId: string; agentUserId: string }) {
  const van = useLocalData(`${storeId} ${agentUserId}`, TABLES, () => readVan(storeId, agentUserId));
  const [query, onQuery] = useState('');
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set());
  const items = van.data?.items ?? [];

  function onToggle(productId: string) {
    // A copy, because React skips a state that is the same object. delete answers false when the
    // id wasn't there, and only then is it added.
    const next = new Set(selected);
    if (!next.delete(productId)) next.add(productId);
    setSelected(next);
  }

  // ticked follows the order of the van, not that of ticking, and ignores the search, so a ticked
  // product stays in it when the query hides its row. An id that is no longer among the items
  // drops out.
  return {
    list: { items, query, onQuery, loading: van.status === 'loading', selected, onToggle },
    ticked: items.filter((item) => selected.has(item.product_id)),
    uomsOf: (productId: string) => van.data?.uoms.get(productId) ?? [],
  };
}
