/*
 * Shows the catalog choice, the product reset, the categories and the controls over the product
 * list. Two kinds of change meet here: the choice of catalog goes into the editor's form and waits
 * for the page's save, while product switches act at once through listings. The page creates
 * listings and passes the same object to the rows below, so search, filter and progress set here
 * apply to them too.
 */
import { ActivityIndicator, ScrollView, StyleSheet, View } from 'react-native';
import { DemoCard, DemoInput, DemoSectionHeader, demoHub } from '@/components/organisation/form';
import { catalogPreviewNotice, EMPTY_CATALOG_PREVIEW } from '@/lib/organisation/catalog-preview';
import { formatCatalogProductCount } from '@/lib/organisation/product-counts';
import { canResetOutletProducts } from '@/lib/organisation/product-reset';
import { formatCount } from '@/lib/text/count';
import { FOCUS_ROOM } from '@/theme/interaction';
import type { OutletEditor } from '../editor';
import { CardGrid, Choice, ChoiceGroup, GridCell, Hint, HubChip, NotRead, QuietButton, SetupLink } from '../fields';
import { OutletCategoriesSection } from './OutletCategoriesSection';
import { OutletProductResetSection } from './OutletProductResetSection';
import type { Listings } from './use-listings';

/** Everything above the products, which the page itself lists. */
export function CatalogTab({ editor, listings }: { editor: OutletEditor; listings: Listings }) {
  const { form, saved, change, isRead, reload, library, merchantId, storeId, isDirty, rights } = editor;
  // Covers two gaps: the outlet's own assets weren't read, or the library came without catalogs.
  // An empty array gets past this and leads to the hint about creating one.
  if (!isRead('assets') || !library.catalogs) {
    return (
      <DemoCard>
        <DemoSectionHeader icon="bag-handle-outline" title="Catalog" />
        <NotRead onRetry={reload} />
      </DemoCard>
    );
  }
  // Inactive catalogs are left out unless the form has one chosen, so the current choice stays
  // visible. It follows the form, not the saved copy: if inactive A is saved and B is picked, A
  // leaves the list until the edit is discarded.
  const catalogs = library.catalogs.filter(({ id, is_active }) => is_active || id === form.catalogId);
  // From the saved copy, unlike the ticked choice above the list, because the notice is about the
  // saved catalog. It is undefined if no catalog matches.
  const savedName = library.catalogs.find(({ id }) => id === saved.form.catalogId)?.name;
  return (
    <View style={styles.tab}>
      <CardGrid>
        <GridCell>
          <View style={styles.column}>
            <DemoCard>
              <DemoSectionHeader
                icon="bag-handle-outline"
                title="Catalog"
                subtitle="What this outlet can sell. Create or edit catalogs in Setup."
              />
              <ChoiceGroup label="Catalog">
                {catalogs.map(({ id, name, product_count, is_default }) => (
                  <Choice
                    key={id}
                    title={name}
                    description={[formatCatalogProductCount(product_count), is_default && 'Default']
                      .filter(Boolean)
                      .join(' · ')}
                    checked={form.catalogId === id}
                    onPress={() => change({ catalogId: id })}
                  />
                ))}
              </ChoiceGroup>
              {catalogs.length === 0 ? <Hint>No catalogs yet. Create one in Setup, then choose it here.</Hint> : null}
              <SetupLink tab="catalog" />
            </DemoCard>
            {canResetOutletProducts(rights.gateRole) ? (
              <OutletProductResetSection
                merchantId={merchantId}
                storeId={storeId}
                dirty={isDirty}
                onApplied={() => {
                  // A reset touches what both hold, the product rows and the outlet's
                  // configuration, so each is read again.
                  listings.refresh();
                  reload();
                }}
              />
            ) : null}
          </View>
        </GridCell>
        <GridCell>
          <OutletCategoriesSection
            merchantId={merchantId}
            storeId={storeId}
            categories={listings.categoryReading}
            isPreview={listings.isPreview}
            canAdd={rights.canEditProducts}
            onCreated={listings.refresh}
          />
        </GridCell>
      </CardGrid>
      {listings.hasCatalog ? (
        <ListHead listings={listings} canEdit={rights.canEditProducts} notice={catalogPreviewNotice(savedName)} />
      ) : null}
    </View>
  );
}

/**
 * The controls over the product rows, drawn only if there is a catalog. In a preview they shrink
 * to the search: the category chips and the two bulk buttons are left out.
 */
function ListHead({ listings, canEdit, notice }: { listings: Listings; canEdit: boolean; notice: string }) {
  const { isPreview, categories, categoryId, setCategoryId, page, progress, busy } = listings;
  // Also 0 before the first page arrives, so a total of 0 means "none" only once loading has
  // ended.
  const total = page?.total ?? 0;
  // While a bulk change runs, its progress and a stop button replace the count and the bulk
  // buttons, so a second run can't be started from here. At the bottom, a failure goes before the
  // hint about an empty list, which would otherwise claim that nothing matches. An empty preview
  // gets its own words only without a search; with one, it is the search that found nothing.
  return (
    <DemoCard>
      <DemoSectionHeader
        icon="list-outline"
        title={isPreview ? 'Products on that catalog' : 'Products at this outlet'}
        subtitle={isPreview ? notice : 'Turn off what this outlet doesn’t sell. Each change is saved at once.'}
      />
      <View style={styles.rows}>
        <DemoInput
          accessibilityLabel="Search products"
          placeholder="Search products…"
          autoCorrect={false}
          autoCapitalize="none"
          value={listings.search}
          onChangeText={listings.setSearch}
        />
        {!isPreview && categories.length > 0 ? (
          <ScrollView
            keyboardShouldPersistTaps="handled"
            horizontal
            showsHorizontalScrollIndicator={false}
            style={styles.strip}
            contentContainerStyle={styles.chips}
          >
            <HubChip label="All" selected={categoryId === null} onPress={() => setCategoryId(null)} />
            {categories.map(({ id, name }) => (
              <HubChip key={id} label={name} selected={categoryId === id} onPress={() => setCategoryId(id)} />
            ))}
          </ScrollView>
        ) : null}
        {progress ? (
          <View style={styles.actions}>
            <ActivityIndicator color={demoHub.brand600} accessibilityLabel="Saving" />
            <Hint>{`${formatCount(progress.done)} of ${formatCatalogProductCount(progress.total)}`}</Hint>
            <QuietButton label="Stop" onPress={listings.stop} />
          </View>
        ) : (
          <View style={styles.actions}>
            <Hint>{listings.isLoading ? 'Loading products…' : formatCatalogProductCount(total)}</Hint>
            {canEdit && !isPreview && total > 0 ? (
              <>
                <QuietButton
                  label="Turn all on"
                  disabled={busy || listings.isLoading}
                  onPress={() => void listings.setAllListed(true)}
                />
                <QuietButton
                  label="Turn all off"
                  disabled={busy || listings.isLoading}
                  onPress={() => void listings.setAllListed(false)}
                />
              </>
            ) : null}
          </View>
        )}
        {page?.failure ? (
          <View style={styles.actions}>
            <Hint>{page.failure}</Hint>
            <QuietButton label="Try again" onPress={listings.refresh} />
          </View>
        ) : total === 0 && !listings.isLoading ? (
          <Hint>{isPreview && !listings.search ? EMPTY_CATALOG_PREVIEW : 'No products match.'}</Hint>
        ) : null}
      </View>
    </DemoCard>
  );
}

/**
 * The negative margin on strip and the padding in chips have to stay equal: they give focus
 * outlines room inside the scrolling row without moving the chips out of line.
 */
const styles = StyleSheet.create({
  tab: { gap: 16 },
  column: { gap: 16 },
  rows: { gap: 12 },
  strip: { flexGrow: 0, margin: -FOCUS_ROOM },
  chips: { gap: 8, padding: FOCUS_ROOM },
  actions: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12 },
});
