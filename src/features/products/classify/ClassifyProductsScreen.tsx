/*
 * Lets a person go through an outlet's products that lack a category and give them one.
 * ClassifyProductsScreen first settles which outlet is meant, whether one is open on the device
 * and whether the person may update products in both, then mounts Classify. There a local read
 * fills the list, the chosen channel decides which leaves are loaded, and a card asks for its
 * suggestion when it is drawn. A choice is kept in Classify's state and returns to its card as
 * chosenId; the card itself saves it.
 */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Loaded, useLocalData, useServerData } from '@/components/data';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Banner, Button, EmptyState } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { MerchantOutletPickerChips } from '@/components/organisation/chrome/MerchantOutletPickerChips';
import { type OutletOption, useMerchantOutletPicker } from '@/components/organisation/use-merchant-outlet-picker';
import { showError } from '@/components/overlays/alerts';
import { ReportScreenLayout, type ReportScreenLayoutProps } from '@/components/report';
import { GLOBAL_CHANNEL } from '@/lib/catalog/taxonomy/tree';
import { resolvePlatformChannelId } from '@/lib/settings/platform-channel';
import { messageOr } from '@/lib/values/error-message';
import { categoryOnboardingService, type OutletToClassify } from '@/services/settings/category-onboarding';
import { finishOwnerWizardProductsAndAdvance } from '@/services/settings/owner-wizard-steps';
import { fetchPlatformChannels } from '@/services/settings/platform-catalog';
import { useAuthStore } from '@/stores/auth-store';
import { layout, Strong } from '../parts';
import { ProductCard } from './ProductCard';
import { SimpleListDropdown } from './SimpleListDropdown';
import { useLeaves } from './use-leaves';
import { useSuggestions } from './use-suggestions';

const TABLES = ['products', 'store_products', 'stores', 'app_state'];

/**
 * Has to be used as a component and not called like a function: it runs a hook, and the screen
 * returns it from several branches, so a plain call would change the order of the screen's hooks.
 */
const Page = (page: Omit<ReportScreenLayoutProps, 'title' | 'onBack'>) => (
  <ReportScreenLayout title="Classify" onBack={useSafeBackHandler()} {...page} />
);

/** Sorts an outlet's products into the categories of the marketplace. */
export function ClassifyProductsScreen() {
  const { outlets, storeId, selectedOutlet, setManagedStoreId, loading, merchantId } = useMerchantOutletPicker();
  const { can, loading: isAsking } = usePermission(storeId);
  // A category is sent in the name of the outlet that is open.
  const openId = useAuthStore(({ selectedStore }) => selectedStore?.id ?? null);
  // The outlet being sorted and the open one can differ, so the right to update products is asked
  // for both, and one refusal is enough to lock the page.
  const here = usePermission(openId);
  // A permission that is still loading holds the page back only if there is an outlet to ask
  // about. Without an id the code goes on to the empty states below instead of waiting.
  if (loading || (isAsking && storeId) || (here.loading && openId)) return <Page loading />;
  if (!storeId) {
    return (
      <Page>
        <EmptyState icon="storefront-outline" title="No outlets for this organisation yet." />
      </Page>
    );
  }
  if (!openId) {
    return (
      <Page>
        <EmptyState
          icon="storefront-outline"
          title="Open an outlet to sort the products"
          description="Their categories are sent through the outlet that is open on this device."
        />
      </Page>
    );
  }
  // Built before the permission check because the locked page shows it too: a person who may not
  // sort this outlet can still switch to another.
  const outletChoice = (
    <MerchantOutletPickerChips outlets={outlets} selectedId={storeId} onSelect={setManagedStoreId} />
  );
  if (!can('products', 'update') || !here.can('products', 'update')) {
    return (
      <Page subtitle={selectedOutlet?.name} headerExtension={outletChoice}>
        <EmptyState icon="lock-closed-outline" title="Ask a manager to sort the products into categories." />
      </Page>
    );
  }
  // An id can be known before its outlet is found in the list. The work then starts with an empty
  // name, as the reads need no more than the id.
  const outlet = selectedOutlet ?? { id: storeId, name: '' };
  // The key remounts Classify when the organisation or outlet changes. Without it the choices, the
  // selected channel and the record of products already asked about would carry over to the next
  // outlet.
  return <Classify key={`${merchantId}:${storeId}`} outlet={outlet} outletChoice={outletChoice} />;
}

/**
 * The verb follows the total, not the number left: 1 of 12 gives "1 of 12 products have no
 * category", while 1 of 1 gives "1 of 1 product has no category".
 */
const countLine = ({ products, total }: OutletToClassify) =>
  `${products.length} of ${total} ${total === 1 ? 'product has' : 'products have'} no category`;

function Classify({
  outlet,
  outletChoice,
}: {
  outlet: Pick<OutletOption, 'id' | 'name'>;
  outletChoice: React.ReactNode;
}) {
  const router = useRouter();
  const isSetup = useLocalSearchParams<{ from?: string }>().from === 'setup';
  // The channel is worked out from the store record of the open outlet, so it holds for that
  // outlet alone. For another one null is passed on to the cards.
  const storeChannelId = useAuthStore(({ selectedStore }) =>
    selectedStore?.id === outlet.id ? resolvePlatformChannelId(selectedStore) : null,
  );
  const reading = useLocalData(`classify:${outlet.id}`, TABLES, () =>
    categoryOnboardingService.readToClassify(outlet.id),
  );
  const channels = useServerData('classify-channels', () => fetchPlatformChannels(true)).data ?? [];
  const [channelId, setChannelId] = useState(GLOBAL_CHANNEL.id);
  // An id that is not among the fetched channels, as before they arrive, gives null, and null
  // makes useLeaves load the leaves of all channels.
  const channel = channels.find(({ id }) => id === channelId) ?? null;
  const leaves = useLeaves(channel);
  const suggestions = useSuggestions(outlet.id);
  // Product id to leaf id. It is kept here and not in the cards because the list unmounts cards
  // far out of view, and a choice not yet saved would go with them.
  const [chosen, setChosen] = useState<Readonly<Record<string, string>>>({});
  const [isFinishing, run] = useOneAtATime();
  // A failure ends in an alert inside the run, so the button's handler can drop the promise.
  const goOn = () =>
    run(() =>
      finishOwnerWizardProductsAndAdvance(outlet.id, router).catch((error) =>
        showError('Could not go on', messageOr(error, 'Please try again.')),
      ),
    );

  // The header is built outside Loaded, so there may be no data yet. The count waits for it, and
  // also for isHere, since a count means nothing for products that are not on the device.
  const { data } = reading;
  const message = leaves.data?.message;
  const head = (
    <View style={layout.stack}>
      {outletChoice}
      <View style={styles.choices}>
        <SimpleListDropdown
          label="Categories from"
          placeholder={GLOBAL_CHANNEL.name}
          selectedId={channelId}
          options={[GLOBAL_CHANNEL, ...channels].map(({ id, name }) => ({ id, label: name }))}
          onSelect={setChannelId}
        />
        {data?.isHere ? (
          <Strong aria-live="polite" variant="lg" style={layout.figure}>
            {countLine(data)}
          </Strong>
        ) : null}
        {isSetup ? <Button title="Continue setup" loading={isFinishing} onPress={() => void goOn()} /> : null}
      </View>
      {message ? <Banner tone="warning">{message}</Banner> : null}
      {message ? (
        <Button size="sm" variant="secondary" title="Try again" onPress={leaves.retry} style={styles.retry} />
      ) : null}
    </View>
  );
  return (
    <Page subtitle={outlet.name} scrollable={false} bodyStyle={styles.page}>
      <Loaded from={reading} what="the products">
        {({ isHere, products, total }) => (
          <FlatList
            data={products}
            keyExtractor={({ id }) => id}
            initialNumToRender={8}
            windowSize={3}
            keyboardShouldPersistTaps="handled"
            contentContainerStyle={styles.list}
            ListHeaderComponent={head}
            ListEmptyComponent={<Nothing isHere={isHere} hasProducts={total > 0} />}
            renderItem={({ item }) => (
              <ProductCard
                product={item}
                suggestion={suggestions.found[item.id]}
                chosenId={chosen[item.id]}
                channelId={channelId}
                leaves={leaves.data}
                isLoadingLeaves={leaves.status === 'loading'}
                storeChannelId={storeChannelId}
                onShown={suggestions.want}
                onChoose={(leafId) => setChosen((last) => ({ ...last, [item.id]: leafId }))}
              />
            )}
          />
        )}
      </Loaded>
    </Page>
  );
}

function Nothing({ isHere, hasProducts }: { isHere: boolean; hasProducts: boolean }) {
  // This case comes first: with the products missing from the device, a total of 0 would otherwise
  // be taken for an outlet without products.
  if (!isHere) {
    return (
      <EmptyState
        icon="cloud-download-outline"
        title="This outlet’s products are not on this device. Open the outlet once, then come back."
      />
    );
  }
  // The list is empty whenever this is drawn, so the total tells the two cases apart: 0 left of 12
  // means that the sorting is done, 0 of 0 that there was nothing to sort.
  return hasProducts ? (
    <EmptyState icon="checkmark-circle-outline" title="Every product has its category." />
  ) : (
    <EmptyState icon="pricetags-outline" title="This outlet has no products yet." />
  );
}

const styles = StyleSheet.create({
  page: { width: '100%', maxWidth: 1120 },
  choices: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-end', justifyContent: 'space-between', gap: 12 },
  retry: { alignSelf: 'flex-start' },
  list: { gap: 8, paddingBottom: 24 },
});
