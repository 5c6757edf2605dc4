/*
 * Compares, for a chosen partner and up to 30 picked products, what its members pay with what
 * everybody else pays at the open outlet. The screen holds the chosen partner and the picked
 * products; the picker edits that list through a callback, and the price table receives only ids
 * and loads the prices for them. A change of partner therefore keeps the products and asks for new
 * prices. Each of the three loads has its own key: partners by outlet and right to read books,
 * products by outlet and search text, prices by outlet, partner and products.
 */
import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { CrmQueueRow } from '@/components/crm';
import { Loaded, useServerData } from '@/components/data';
import { useSettled } from '@/components/data/use-settled';
import { Card, DataTable, EmptyState, FilterChip } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { RowText } from '@/components/kit/LongList';
import { Hint, Label } from '@/components/kit/Words';
import { SearchField } from '@/components/report';
import { formatPartnerMoney } from '@/lib/customers/partners/amounts';
import { partnerBookSummary } from '@/lib/customers/partners/books';
import { sortPartnersForList } from '@/lib/customers/partners/record';
import { gridToPreviewRows, type TillPreviewRow } from '@/lib/customers/partners/till-preview';
import { sumCents } from '@/lib/sales/cents';
import { findTillProducts, getPartnerTillPrices, listPartners, type TillProduct } from '@/services/customers/partners';
import { useResponsive } from '@/theme/responsive';
import { PartnersPage } from './frame/PartnersPage';
import { useOpenScope } from './frame/scope';
import { readBookNames } from './PartnersListScreen';
import { partnerStatus } from './texts';

/**
 * Reaching this hides the search results, so nothing more can be added. The chips stay, and
 * removing one brings the results back if there is still a search text.
 */
const MOST_PICKED = 30;

/** What a member pays at an outlet's till, beside everybody else. */
export function TillPreviewScreen() {
  const { partnerId: asked } = useLocalSearchParams<{ partnerId?: string }>();
  const { storeId, storeName, canReadBooks } = useOpenScope();
  // The route's partnerId only seeds the state on the first render; from then on the selection in
  // the form decides.
  const [chosenId, setChosenId] = useState(asked);
  // Held here and not in the picker because the price table needs the same list.
  const [picked, setPicked] = useState<readonly TillProduct[]>([]);
  // No parentId is passed, unlike on the partner list, so this request is not narrowed to 'root'.
  const reading = useServerData(`preview-partners:${storeId}:${canReadBooks}`, async () => {
    const [partners, names] = await Promise.all([
      listPartners(storeId, { includeInactive: true }),
      readBookNames(storeId, canReadBooks),
    ]);
    return { partners: sortPartnersForList(partners), names };
  });
  return (
    <PartnersPage
      title="Till preview"
      subtitle={`What members pay at the till of ${storeName ?? 'this outlet'}, beside everybody else`}
    >
      <Loaded from={reading} what="the partners">
        {({ partners, names }) => {
          if (partners.length === 0)
            return <EmptyState icon="ribbon-outline" title="No partners yet. Create one first." />;
          // A chosen id must match exactly and may belong to an inactive partner. With none
          // chosen, the first active partner in sorted order is taken. If neither search finds
          // one, the select reads "Choose one" and no prices are requested.
          const partner = partners.find(({ id, is_active }) => (chosenId ? id === chosenId : is_active));
          return (
            <View style={styles.page}>
              <Card style={styles.card}>
                <FilterSelect
                  label="Partner"
                  fill
                  value={partner?.id ?? 'Choose one'}
                  options={partners.map(({ id, name }) => ({ value: id, label: name }))}
                  onChange={setChosenId}
                />
                {partner ? <Hint>{partnerBookSummary(partner, names)}</Hint> : null}
                {partner && partnerStatus(partner).label !== 'Active' ? (
                  <Hint>Switched off here: members pay what everybody pays.</Hint>
                ) : null}
                <ProductPicker picked={picked} onChange={setPicked} />
              </Card>
              {partner ? <Prices partnerId={partner.id} productIds={picked.map(({ id }) => id)} /> : null}
            </View>
          );
        }}
      </Loaded>
    </PartnersPage>
  );
}

interface ProductPickerProps {
  picked: readonly TillProduct[];
  /**
   * Receives the whole new list, not the one product added or removed.
   */
  onChange(products: readonly TillProduct[]): void;
}

function ProductPicker({ picked, onChange }: ProductPickerProps) {
  const { storeId } = useOpenScope();
  const [query, setQuery] = useState('');
  // Searching follows the settled text, while the field itself shows query at once.
  const wanted = useSettled(query);
  // With no text the key is null, and the results below are not drawn either.
  const found = useServerData(wanted ? `till-products:${storeId}:${wanted}` : null, () =>
    findTillProducts(storeId, wanted),
  );
  // Picked products go before the cut to six. If eight are found and three of the first six are
  // already picked, five are shown; cutting first would leave three. While nothing is loaded this
  // stays undefined, so the "no other product" hint needs a real, empty answer.
  const open = found.data?.filter(({ id }) => picked.every((product) => product.id !== id)).slice(0, 6);
  return (
    <>
      <SearchField value={query} onChangeText={setQuery} placeholder="Search products" />
      {picked.length >= MOST_PICKED ? <Hint>{`At most ${MOST_PICKED} products at a time.`}</Hint> : null}
      {picked.length < MOST_PICKED && wanted ? (
        <View>
          {open?.map((product) => (
            <CrmQueueRow
              key={product.id}
              title={product.name}
              subtitle={product.sku ?? undefined}
              avatarSeed={product.id}
              onPress={() => {
                // A new array, since the picked list is readonly state of the parent.
                onChange([...picked, product]);
                setQuery('');
              }}
            />
          ))}
          {open?.length === 0 ? <Hint>No other product of this outlet matches.</Hint> : null}
        </View>
      ) : null}
      {picked.length > 0 ? (
        <View style={styles.chips}>
          {picked.map((product) => (
            <FilterChip
              key={product.id}
              label={product.name}
              accessibilityLabel={`Remove ${product.name}`}
              iconName="close"
              onPress={() => onChange(picked.filter(({ id }) => id !== product.id))}
            />
          ))}
        </View>
      ) : null}
    </>
  );
}

/** While a product is on offer, the book may ask more of members than everybody else pays. */
function toneOf({ fromBook, publicCents, partnerCents }: TillPreviewRow) {
  // Colour marks only a difference the book makes: other rows and equal amounts keep the plain
  // tone.
  if (!fromBook || partnerCents === publicCents) return undefined;
  // With 1000 for everybody, a member price of 900 gives 'success' and 1200 gives 'danger'. A
  // missing price counts as 0 here.
  return (partnerCents ?? 0) > (publicCents ?? 0) ? 'danger' : 'success';
}

/**
 * Loads and tabulates both prices for the given products, then adds up each column as if one of
 * each were bought.
 */
function Prices({ partnerId, productIds }: { partnerId: string; productIds: readonly string[] }) {
  const { storeId } = useOpenScope();
  // "F CFA 17 500" has to fit.
  const width = useResponsive().isMobile ? 100 : 132;
  // The ids are joined in the order they were picked, so picking a then b gives another key than b
  // then a. No products means no key.
  const key = productIds.length > 0 ? `till-prices:${storeId}:${partnerId}:${productIds.join(',')}` : null;
  // This hook has to stand before the early return below: React needs the same hooks in the same
  // order on every render, with or without products.
  const reading = useServerData(key, () => getPartnerTillPrices(storeId, partnerId, productIds));
  if (!key) return <EmptyState icon="pricetags-outline" title="Pick products to compare their prices." />;
  return (
    <Loaded from={reading} what="the prices">
      {({ rows: units, currency_code }) => {
        const rows = gridToPreviewRows(units);
        // Binds the currency that came with the prices, so cells and totals are written alike.
        const money = (cents: number | null) => formatPartnerMoney(cents, currency_code);
        // A row without a price adds nothing: 500, null and 300 go in as 500, 0 and 300. The
        // members' sum below treats null the same way.
        const everybody = sumCents(rows, ({ publicCents }) => publicCents ?? 0);
        const members = sumCents(rows, ({ partnerCents }) => partnerCents ?? 0);
        return (
          <View style={styles.prices}>
            <DataTable<TillPreviewRow>
              rows={rows}
              keyExtractor={(row) => row.key}
              emptyTitle="This outlet no longer sells these products."
              columns={[
                {
                  key: 'name',
                  label: 'Product',
                  render: (row) => (
                    <View>
                      <Label>{row.name}</Label>
                      <Hint>{row.fromBook ? `${row.unitLabel} · from the price book` : row.unitLabel}</Hint>
                    </View>
                  ),
                },
                {
                  key: 'publicCents',
                  label: 'Everybody',
                  width,
                  align: 'right',
                  render: (row) => <RowText>{money(row.publicCents)}</RowText>,
                },
                {
                  key: 'partnerCents',
                  label: 'Members',
                  width,
                  align: 'right',
                  render: (row) => (
                    <RowText weight="semiBold" tone={toneOf(row)}>
                      {money(row.partnerCents)}
                    </RowText>
                  ),
                },
              ]}
            />
            <Hint style={styles.total}>
              {`One of each: ${money(members)} for members, ${money(everybody)} for everybody else`}
            </Hint>
          </View>
        );
      }}
    </Loaded>
  );
}

const styles = StyleSheet.create({
  page: { gap: 16, width: '100%', maxWidth: 960, alignSelf: 'center' },
  card: { gap: 12 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  prices: { gap: 8 },
  total: { textAlign: 'right', fontVariant: ['tabular-nums'] },
});
