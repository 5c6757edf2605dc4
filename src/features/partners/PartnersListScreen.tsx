/*
 * Lists the partners of the open outlet, filtered by the text typed above them, and offers
 * creation to those who may create. One load fetches partners and price book names together;
 * typing then filters the loaded rows without asking the server again. The names travel down to
 * each row for its subtitle. The helper that reads them is exported because other screens run the
 * same pair of requests.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useServerData } from '@/components/data';
import { Banner, EmptyState } from '@/components/kit';
import { LongList } from '@/components/kit/LongList';
import { MerchantOutletPickerChips } from '@/components/organisation/chrome/MerchantOutletPickerChips';
import { filterPartnersByName, partnerErrorMessage, sortPartnersForList } from '@/lib/customers/partners/record';
import { listPriceBooks } from '@/services/catalog/price-books';
import { listPartners } from '@/services/customers/partners';
import { PartnersPage } from './frame/PartnersPage';
import { useOpenScope } from './frame/scope';
import { PartnerRow } from './PartnerRow';
import type { BookNames } from './texts';

/** Their names only; without them a book is "Price book". */
export async function readBookNames(storeId: string, mayRead: boolean): Promise<BookNames> {
  // Only words hang on them.
  const books = mayRead ? await listPriceBooks(storeId).catch(() => []) : [];
  // Without the right to read books, or when the request fails, this is an empty map, so a caller
  // that waits for it together with the partners still gets its partners.
  return new Map(books.map(({ id, name }) => [id, name]));
}

export function PartnersListScreen() {
  const { storeId, storeName, choices, chooseOutlet, canCreate, canReadBooks } = useOpenScope();
  const [query, setQuery] = useState('');
  // The key names both values the loader depends on. Without canReadBooks in it, a result loaded
  // without book names could stand in for one that has them.
  const reading = useServerData(`partners:${storeId}:${canReadBooks}`, async () => {
    const [partners, names] = await Promise.all([
      listPartners(storeId, { includeInactive: true, parentId: 'root' }),
      readBookNames(storeId, canReadBooks),
    ]);
    // Sorted once per load; the search only narrows this order.
    return { partners: sortPartnersForList(partners), names };
  });
  // Both can be set at once: then a warning stands above the rows already loaded. An error without
  // data is left to Loaded. With an error, an empty list shows no text, since "No partners yet"
  // might be untrue.
  const { data, error } = reading;
  const create = {
    key: 'create',
    label: 'New partner',
    icon: 'add' as const,
    primary: true,
    onPress: () => router.push({ pathname: '/partners/create', params: { storeId } }),
  };
  return (
    <PartnersPage
      title="Partners"
      subtitle={storeName ?? undefined}
      actions={canCreate ? [create] : []}
      searchQuery={query}
      onSearchChange={setQuery}
      searchPlaceholder="Search partners"
      scrollable={false}
      headerExtension={<MerchantOutletPickerChips outlets={choices} selectedId={storeId} onSelect={chooseOutlet} />}
    >
      {error && data ? (
        <View style={styles.notice}>
          <Banner tone="warning" title="Could not load partners">
            {partnerErrorMessage(error, 'Could not load partners.')}
          </Banner>
        </View>
      ) : null}
      {data ? (
        <LongList
          rows={filterPartnersByName(data.partners, query)}
          keyOf={({ id }) => id}
          renderRow={(partner) => <PartnerRow partner={partner} names={data.names} />}
          empty={
            error ? undefined : (
              <EmptyState
                icon="ribbon-outline"
                title={
                  data.partners.length > 0
                    ? 'No partners match your search.'
                    : 'No partners yet. A customer who belongs to a partner gets that partner’s price book at the till.'
                }
              />
            )
          }
        />
      ) : (
        <Loaded from={reading} what="the partners">
          {() => null}
        </Loaded>
      )}
    </PartnersPage>
  );
}

const styles = StyleSheet.create({ notice: { marginBottom: 12 } });
