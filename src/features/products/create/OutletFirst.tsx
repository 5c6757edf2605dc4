/*
 * Asks at which outlet a new product is to be created, then opens that outlet on the right create
 * page. The merchant's catalogs are loaded and flattened into one list of outlets, each entry
 * carrying the id of its catalog. Choosing an entry builds the target address from the route's
 * parameters, the product context and that entry, and hands it to `openAtOutlet`. The parent is
 * told through `onEntering` when the switch begins and when it has ended.
 */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { StyleSheet } from 'react-native';
import { useProductContext } from '@/components/catalog/use-product-context';
import { Loaded, useServerData } from '@/components/data';
import { Card, EmptyState, FormScreenLayout } from '@/components/kit';
import { openAtOutlet } from '@/components/organisation/enter-outlet';
import { OutletList } from '@/components/organisation/OutletList';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import type { OutletOption } from '@/lib/organisation/outlet-options';
import { listMerchantCatalogs } from '@/services/catalog/business-api-service/catalogs';
import { addProductMasterHref, FROM_MENU, STORE_TILL_CREATE_PRODUCT_HREF } from '@/services/catalog/catalog-routes';

interface OutletFirstProps {
  onBack(): void;
  /**
   * Called with true just before the outlet is opened, and with false once the awaited opening has
   * resolved.
   */
  onEntering(isEntering: boolean): void;
}

/** A new product is written into an open outlet's database, also one of a catalog that another outlet sells from. */
export function OutletFirst({ onBack, onEntering }: OutletFirstProps) {
  const router = useRouter();
  const context = useProductContext();
  const { from, storeId } = useLocalSearchParams<{ from?: string; storeId?: string }>();
  const { merchantId } = useActiveMerchantId();
  // The merchant id is part of the key, so the outlets of one merchant aren't kept under the key
  // of another.
  const reading = useServerData(merchantId && `outlets-of-catalogs:${merchantId}`, async () => {
    // Catalogs without outlets are dropped before the count below. With two catalogs of which one
    // has no outlet, a single catalog remains and the "Sells from" line is left out.
    const catalogs = (await listMerchantCatalogs(merchantId ?? '')).filter((one) => one.assigned_stores.length > 0);
    // An outlet assigned to two catalogs yields two entries with the same id but different catalog
    // ids.
    return catalogs.flatMap(({ id: catalogId, name: catalog, assigned_stores }) =>
      assigned_stores.map(({ id, name }) => ({
        ...{ id, name, catalogId },
        ...(catalogs.length > 1 && { about: `Sells from ${catalog}` }),
      })),
    );
  });

  async function open(outlet: OutletOption & { catalogId: string }) {
    // The menu names the main catalog only because nobody chose one.
    const chosenId = context?.kind === 'catalog' && from !== FROM_MENU ? context.catalogId : null;
    // A catalog chosen earlier wins over the outlet's own, and a `storeId` in the route wins over
    // the id of the tapped outlet.
    const { pathname, params } = addProductMasterHref(
      chosenId ?? outlet.catalogId,
      merchantId ?? '',
      storeId ?? outlet.id,
    );
    // Joined into one string, so both possible destinations are passed on in the same form.
    const ofCatalog = `${pathname}?${new URLSearchParams(params)}`;
    onEntering(true);
    // Without a product context the catalog address is not used, and the outlet opens on the
    // till's own create page.
    await openAtOutlet(outlet, context ? ofCatalog : STORE_TILL_CREATE_PRODUCT_HREF, router);
    onEntering(false);
  }

  return (
    <FormScreenLayout title="Create Product" subtitle="At which outlet?" onBack={onBack}>
      <Loaded from={reading} what="your outlets">
        {(outlets) =>
          outlets.length > 0 ? (
            <Card padded={false} style={styles.outlets}>
              <OutletList outlets={outlets} onChoose={(outlet) => void open(outlet)} />
            </Card>
          ) : (
            <EmptyState
              icon="storefront-outline"
              title="No outlet sells from a catalog yet."
              actionLabel="Open outlets"
              onAction={() => router.push('/merchant/outlets')}
            />
          )
        }
      </Loaded>
    </FormScreenLayout>
  );
}

const styles = StyleSheet.create({ outlets: { padding: 4 } });
