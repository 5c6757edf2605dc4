/*
 * Reads an organisation's outlets together with the library they share, then decides which one to
 * show and whether it opens in the setup wizard or on its configuration page. The address, a
 * choice made on the page and the store selected in the auth store all have a say in that. Both
 * children get the same retry as their way of reporting a change, so the list is read again from
 * here.
 */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useServerData } from '@/components/data';
import { Button, EmptyState } from '@/components/kit';
import { useMerchantPageHeader } from '@/components/organisation/shell/context';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { loadMerchantOutlets, loadOutletLibrary } from '@/services/organisation/outlets';
import { useAuthStore } from '@/stores/auth-store';
import { OutletPage } from './OutletPage';
import { OutletSetupWizard } from './wizard/OutletSetupWizard';

const ADD_OUTLET = '/merchant/outlets/create';

/**
 * A route parameter can be missing or repeated, which makes it an array; both count as not given,
 * as does an empty one.
 */
const text = (value: unknown) => (typeof value === 'string' && value ? value : null);

/** "Outlets": everything that is set for one outlet, on one page. */
export function OutletConfigScreen() {
  const router = useRouter();
  const { merchantId, loading } = useActiveMerchantId();
  const params = useLocalSearchParams();
  // An outlet just created goes before the one the address names otherwise.
  const asked = text(params.createdStoreId) ?? text(params.storeId);
  const openId = useAuthStore(({ selectedStore }) => selectedStore?.id ?? null);
  // Of an address: another one chooses anew.
  const [chosen, setChosen] = useState<{ asked: string | null; storeId: string; tab: string } | null>(null);

  // The two reads run side by side, and if either fails the whole read fails.
  const read = async () => {
    const [{ outlets }, library] = await Promise.all([
      loadMerchantOutlets(merchantId),
      loadOutletLibrary(merchantId ?? ''),
    ]);
    return { outlets, library };
  };
  // The key holds the organisation, so one organisation's outlets aren't taken for another's. It
  // is falsy as long as no organisation is known.
  const loaded = useServerData(merchantId && `outlets:${merchantId}`, read, ['stores']);

  // One outlet with either role is enough. It is undefined until the list is there, so the button
  // stays away while loading.
  const mayAdd = loaded.data?.outlets.some(({ role, orgRole }) => role === 'owner' || orgRole === 'admin');
  // Memoised so that the header context gets a new object only when the button may have changed,
  // not on each render.
  const header = useMemo(
    () => ({
      title: 'Outlets',
      right: mayAdd ? (
        <Button title="Add outlet" variant="secondary" size="sm" onPress={() => router.push(ADD_OUTLET)} />
      ) : undefined,
    }),
    [router, mayAdd],
  );
  useMerchantPageHeader(header);

  // A list that can't be read once more takes nobody's unsaved changes away.
  const shown = loaded.data ? { ...loaded, status: 'ready' as const, data: loaded.data, error: null } : loaded;

  const none = (
    <EmptyState
      icon="storefront-outline"
      title="No outlets yet"
      actionLabel="Add outlet"
      onAction={() => router.push(ADD_OUTLET)}
    />
  );
  // Nothing would ever be read for somebody without an organisation.
  if (!merchantId && !loading) return none;
  return (
    <View style={styles.page}>
      <Loaded from={shown} what="the outlets">
        {({ outlets, library }) => {
          // In order of precedence. A choice counts only under the address it was made at, so
          // following a link to another outlet overrides it.
          const wanted = [chosen?.asked === asked ? chosen.storeId : null, asked, openId];
          // Ids that are null or not in the list drop out, and the first outlet is the last
          // resort. With outlets a and c, an address asking for b and c selected in the store, c
          // is shown.
          const outlet = wanted.flatMap((id) => outlets.find((one) => one.id === id) ?? [])[0] ?? outlets[0];
          if (!merchantId || !outlet) return none;
          // The wizard opens only for the very outlet the address names. If that one isn't in the
          // list, the fallback outlet gets its ordinary page instead.
          if (params.wizard === '1' && outlet.id === params.storeId) {
            return (
              <OutletSetupWizard
                key={outlet.id}
                merchantId={merchantId}
                outlet={outlet}
                library={library}
                onLibraryChanged={loaded.retry}
                onClose={() => router.replace({ pathname: '/merchant/outlets', params: { storeId: outlet.id } })}
              />
            );
          }
          // The key gives each outlet a fresh page, with no state left from the one before. That
          // is why the tab travels along in the choice and comes back as firstTab.
          return (
            <OutletPage
              key={outlet.id}
              merchantId={merchantId}
              outlet={outlet}
              outlets={outlets}
              library={library}
              firstTab={chosen?.asked === asked ? chosen.tab : text(params.tab)}
              onSelect={(storeId, tab) => setChosen({ asked, storeId, tab })}
              onListChanged={loaded.retry}
            />
          );
        }}
      </Loaded>
    </View>
  );
}

const styles = StyleSheet.create({ page: { flex: 1 } });
