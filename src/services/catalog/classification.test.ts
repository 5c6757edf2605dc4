/*
 * Exercises the way from a product name to a synced category: the name is matched to a leaf, the
 * leaf's details are prefilled from that name, the product is updated on the till, and a sync
 * cycle carries it to the server. Results are read back from the server's store, from a second
 * till, or with the network gone. The tests share one till and the sample products, and each
 * starts with the catalog memory forgotten and the owner signed in.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { parseSpecValues } from '@/lib/catalog/taxonomy/spec-form';
import { signInAt, withNewTill } from '@/services/session/outlet-entry/testing';
import { categoryOnboardingService } from '@/services/settings/category-onboarding';
import {
  fetchAllActiveLeaves,
  fetchPlatformChannels,
  forgetPlatformCatalogForTests,
  getGlobalTaxonomyIndex,
  resolveChannelIdForSubcategory,
} from '@/services/settings/platform-catalog';
import { createProduct } from '@/services/stock/new-product';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { TINY } from '../../../server/testing';
import { goOffline } from '../../../test/offline';
import { openTill } from '../../../test/tills';
import { touched } from '../../../test/touched';
import { buildSpecPrefillFromName, classifyProductName, suggestClassifications } from './classification';
import { productService } from './product-service';

const { storeId, owner, cashier } = TINY;
const [cocoa, sugar] = TINY.products;
const till = withNewTill();
// Returning the promise makes the runner wait for the sign-in before the test starts.
beforeEach(() => {
  forgetPlatformCatalogForTests();
  return signInAt(storeId, owner);
});

const COCOA_LEAF = 'provisions.hot-drinks.cocoa-drink';
const onServer = (id: string) => till.server.store.get('products', id);

/**
 * Runs the whole path for one product. A name that fits nothing gives '' as the category, which
 * then goes through the prefill and the update like any other.
 */
async function classify({ id, name }: { id: string; name: string }) {
  const match = await classifyProductName(name, { storeId });
  const subcategoryId = match?.leafId ?? '';
  const { specValues, schemaVersion } = await buildSpecPrefillFromName(subcategoryId, name);
  await productService.update(
    id,
    touched({ category: { subcategoryId, specValues, specSchemaVersion: schemaVersion } }),
  );
  return subcategoryId;
}

it('sorts a product that is there, with its details, and the open count falls', async () => {
  const before = await categoryOnboardingService.readToClassify(storeId);
  expect([before.total, before.products.length]).toEqual([3, 2]);
  expect(await classify(cocoa)).toBe(COCOA_LEAF);
  expect((await categoryOnboardingService.readToClassify(storeId)).products.map(({ id }) => id)).not.toContain(
    cocoa.id,
  );
  // The cycle has to run before the server's row is looked at, because the update above was made
  // on the till.
  await runSyncCycle('manual');
  expect(onServer(cocoa.id)).toMatchObject({
    name: cocoa.name,
    taxonomy_leaf_id: COCOA_LEAF,
    spec_values: { net_size: '400g', brand: 'Cocoa' },
    classification_source: 'manual',
  });

  // This update carries a name and no category, so the leaf stored by the first sync has to
  // survive it.
  await productService.update(cocoa.id, touched({ name: 'Cocoa 400 g' }));
  await runSyncCycle('manual');
  expect(onServer(cocoa.id)).toMatchObject({ name: 'Cocoa 400 g', taxonomy_leaf_id: COCOA_LEAF });
});

it('has its category and details on a second till, a new product too, and both count the same', async () => {
  const other = await openTill(till.server, 'other', cashier);
  const own = await openTill(till.server, 'own', owner);
  // A function rather than a value, because it runs once inside each till's callback and has to
  // read what that till knows at that moment.
  const open = () => categoryOnboardingService.readToClassify(storeId);
  const made = await own(async () => {
    await classify(cocoa);
    const category = { subcategoryId: 'provisions.milk-and-dairy.evaporated-milk', specValues: { net_size: '160g' } };
    const { id } = await createProduct({ storeId, name: 'Akoma milk 160 g', priceCents: 900, ...category });
    await runSyncCycle('manual');
    return { id, open: await open() };
  });
  // The total goes from 3 to 4 with the new milk, while the open list shrinks from 2 to sugar
  // alone: cocoa has just been classified, and the milk was created with its category.
  expect(made.open).toMatchObject({ total: 4, products: [{ id: sugar.id }] });
  const seen = await other(async () => {
    await runSyncCycle('manual');
    const products = [await productService.getById(cocoa.id, storeId), await productService.getById(made.id, storeId)];
    return { open: await open(), categories: products.map((one) => [one?.taxonomy_leaf_id, one?.spec_values]) };
  });
  expect(seen.open).toEqual(made.open);
  expect(seen.categories.map(([leaf, details]) => [leaf, parseSpecValues(details)])).toEqual([
    [COCOA_LEAF, { net_size: '400g', brand: 'Cocoa' }],
    ['provisions.milk-and-dairy.evaporated-milk', { net_size: '160g' }],
  ]);
});

it('keeps a product whose category is no longer on offer, and leaves it open', async () => {
  const { id } = await createProduct({
    storeId,
    name: 'Rice',
    priceCents: 900,
    subcategoryId: 'gone',
    specValues: { a: 1 },
  });
  await runSyncCycle('manual');
  // The unknown category 'gone' must not make the server lose the product: the name arrives, the
  // leaf is null and the details that belonged to that category are empty.
  expect(onServer(id)).toMatchObject({ name: 'Rice', taxonomy_leaf_id: null, spec_values: {} });
});

it('works from what it knows when the network is gone, also after a browser was closed', async () => {
  vi.stubGlobal('document', {});
  // These three reads happen while the network is still there. They leave behind what the offline
  // half of the test works from, so they must come before goOffline.
  await fetchPlatformChannels();
  await getGlobalTaxonomyIndex();
  await buildSpecPrefillFromName(COCOA_LEAF, cocoa.name);
  goOffline();
  // Forgetting after the network is gone means that the answers below can't come from memory, as
  // after a browser was closed and opened again.
  forgetPlatformCatalogForTests();
  expect((await classifyProductName(cocoa.name, { storeId }))?.leafId).toBe(COCOA_LEAF);
  expect((await buildSpecPrefillFromName(COCOA_LEAF, cocoa.name)).fields).not.toEqual([]);
  // A forced read has to fail here. That proves the network is really gone and that the other
  // answers came from what was kept.
  await expect(fetchAllActiveLeaves(true)).rejects.toThrow();
  expect((await getGlobalTaxonomyIndex())?.leaves.length).toBeGreaterThan(50);
  vi.unstubAllGlobals();
});

it('takes the channels from the older address, and finds the one of a leaf', async () => {
  // The fault answers the next request whose path ends in this address with a 404, and the list of
  // channels still has to arrive.
  till.server.faults.next(/platform-catalog\/channels$/, { kind: 'status', status: 404 });
  expect((await fetchPlatformChannels()).map(({ id }) => id)).toContain('provisions');
  expect(await resolveChannelIdForSubcategory('food.soft-drinks.malt')).toBe('food');
});

it('asks the server only where a name leaves it unsure, and a cashier is refused', async () => {
  const [suggested] = await suggestClassifications(storeId, [sugar.id]);
  expect(suggested).toMatchObject({ productId: sugar.id, subcategoryId: 'provisions.sugar-salt-and-honey.sugar' });
  // Replaces the owner from beforeEach. suggestClassifications catches nothing, so the 403 reaches
  // its caller, whereas classifyProductName would fall back to its local match.
  await signInAt(storeId, cashier);
  await expect(suggestClassifications(storeId, [sugar.id])).rejects.toMatchObject({ statusCode: 403 });
});
