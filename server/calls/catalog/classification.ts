/*
 * Suggests taxonomy categories for products by comparing their words with the leaves of the
 * outlet's channel. One route takes a typed name or a list of stored products and runs each
 * through the same suggestion, which weighs the name alone against name and shelf together. The
 * other returns the best leaf for a single name as it is found, without the shelf and without a
 * lower limit.
 */
import { CERTAIN_MATCH } from '../../../src/lib/catalog/taxonomy/matching';
import { atNamedOutlet, findOwnRow } from '../../auth/access';
import { bestLeaf } from '../../books/catalog/taxonomy';
import type { StoreRow } from '../../data/rows';
import { badRequest } from '../../http/errors';
import { optionalName, requiredName, textList } from '../../http/input';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

/** Each is held against every category, and nobody else is answered meanwhile. */
const MOST_AT_ONCE = 50;

/** A weaker guess is more often wrong than right. */
const LEAST_CONFIDENCE = 0.3;

const RIGHTS = ['products:update', 'products:create'];

/** Which category a product belongs in, by its name and by the shelf that the outlet gave it. */
export function classificationCalls(routes: Router, services: Services): void {
  const { store } = services;

  function suggestion(outlet: StoreRow, name: string, shelf?: string) {
    const channel = outlet.platform_channel_id;
    const byName = bestLeaf(name, channel);
    // The second search is spared when the name alone is already certain, or when there is no
    // shelf.
    const byShelf = shelf && (byName?.confidence ?? 0) < CERTAIN_MATCH ? bestLeaf(`${name} ${shelf}`, channel) : null;
    // The shelf has to do strictly better: 0.4 by name and 0.6 with the shelf takes the shelf's
    // leaf, but at 0.4 each the name's leaf stays.
    const best = (byShelf?.confidence ?? 0) > (byName?.confidence ?? 0) ? byShelf : byName;
    // A best of 0.25 counts as no match, so the ids are null, the confidence 0 and the reason
    // empty.
    const match = best && best.confidence >= LEAST_CONFIDENCE ? best : null;
    return {
      suggested_taxonomy_leaf_id: match?.leafId ?? null,
      suggested_subcategory_id: match?.leafId ?? null,
      confidence: Number((match?.confidence ?? 0).toFixed(3)),
      reason: match ? `Looks like ${match.leaf.name}` : '',
    };
  }

  routes.post('/stores/:storeId/products/classification-suggestions', (call) => {
    const { outlet } = atNamedOutlet(services, call, RIGHTS);
    const name = optionalName(call.body, 'product_name');
    // A typed name wins over product_ids, which aren't read then.
    if (name) return { suggestions: [suggestion(outlet, name)] };
    const ids = textList(call.body, 'product_ids');
    if (ids.length > MOST_AT_ONCE) throw badRequest(`Ask for ${MOST_AT_ONCE} products at most.`);
    // Products that aren't found are left out, so the answer can be shorter than the list; callers
    // must pair by product_id, not by position.
    const products = ids.map((id) => findOwnRow(store, outlet, 'products', id)).filter((row) => row !== undefined);
    return {
      suggestions: products.map(({ id, name, shelf_label_id }) => {
        const shelf = store.get('product_categories', String(shelf_label_id))?.name;
        return { product_id: id, ...suggestion(outlet, String(name), shelf ? String(shelf) : undefined) };
      }),
    };
  });

  routes.post('/stores/:storeId/products/taxonomy-match', (call) => {
    const { outlet } = atNamedOutlet(services, call, RIGHTS);
    const match = bestLeaf(requiredName(call.body, 'product_name'), outlet.platform_channel_id);
    return { match: match && { taxonomy_leaf_id: match.leafId, confidence: match.confidence } };
  });
}
