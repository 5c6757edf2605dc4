/*
 * Shows an outlet's categories with their product counts and, where adding is allowed, a field for
 * creating another. The list is drawn from the reading passed in as a prop, and nothing is
 * appended to it here. A new category therefore goes to the service first, and then onCreated
 * tells the parent, whose reading has to change before the category appears. Local state covers
 * just the typed name, the request in flight and whether the list is unfolded.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Loaded } from '@/components/data';
import type { ServerData } from '@/components/data/use-server-data';
import { DemoCard, DemoInput, DemoSectionHeader, demoHub } from '@/components/organisation/form';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { OUTLET_CATEGORY_PREVIEW_NOTE } from '@/lib/organisation/catalog-preview';
import { productCountLabel } from '@/lib/organisation/product-reset';
import { messageOr } from '@/lib/values/error-message';
import { createMerchantShelfLabel, type MerchantShelfLabel } from '@/services/catalog/business-api-service';
import { Hint, QuietButton } from '../fields';

/**
 * Limits what can be typed, outer spaces included. They are trimmed on saving, so the stored name
 * can be shorter than the typed one.
 */
const LONGEST_NAME = 80;
/** The products below them are what most people come for. */
const FIRST_SHOWN = 6;

interface OutletCategoriesSectionProps {
  merchantId: string;
  storeId: string;
  categories: ServerData<readonly MerchantShelfLabel[]>;
  isPreview: boolean;
  canAdd: boolean;
  /**
   * Called after the service has accepted the category, and not when the request failed.
   */
  onCreated: () => void;
}

export function OutletCategoriesSection(props: OutletCategoriesSectionProps) {
  const { merchantId, storeId, categories, isPreview, canAdd, onCreated } = props;
  const [name, setName] = useState('');
  const [adding, setAdding] = useState(false);
  // With 9 categories the first 6 are drawn under a button reading "Show all 9". With exactly 6
  // there is no button, as nothing is hidden.
  const [showsAll, setShowsAll] = useState(false);
  const add = async () => {
    const wanted = name.trim();
    // The keyboard's done key calls this too, without passing through the button's disabled state,
    // so blank names and a second submit during a request are turned away here.
    if (!wanted || adding) return;
    setAdding(true);
    try {
      await createMerchantShelfLabel(merchantId, { name: wanted, store_id: storeId });
      // Cleared only after success, so a name that failed to save stays in the field for another
      // try.
      setName('');
      showSuccessToast(`Added category “${wanted}”`);
      onCreated();
    } catch (error) {
      showErrorToast(messageOr(error, 'Could not add category'));
    }
    // Reached after success and failure alike, because the catch above doesn't rethrow.
    setAdding(false);
  };
  return (
    <DemoCard>
      <DemoSectionHeader
        icon="file-tray-stacked-outline"
        title="Categories"
        subtitle={isPreview ? OUTLET_CATEGORY_PREVIEW_NOTE : 'How products are grouped at this outlet’s tills.'}
      />
      <View style={styles.rows}>
        <Loaded from={categories} what="the categories">
          {(all) => (
            <>
              {all.length === 0 ? <Hint>No categories yet. Add one such as Drugs or Cosmetics.</Hint> : null}
              {(showsAll ? all : all.slice(0, FIRST_SHOWN)).map((category) => (
                <View key={category.id} style={styles.line}>
                  <Text numberOfLines={1} style={styles.name}>
                    {category.name}
                  </Text>
                  <Hint>{productCountLabel(category.product_count)}</Hint>
                </View>
              ))}
              {all.length > FIRST_SHOWN ? (
                <QuietButton
                  label={showsAll ? 'Show fewer' : `Show all ${all.length}`}
                  onPress={() => setShowsAll(!showsAll)}
                />
              ) : null}
            </>
          )}
        </Loaded>
        {canAdd ? (
          <View style={styles.line}>
            <DemoInput
              accessibilityLabel="New category"
              placeholder="New category, e.g. Drugs"
              maxLength={LONGEST_NAME}
              editable={!adding}
              returnKeyType="done"
              onSubmitEditing={() => void add()}
              value={name}
              onChangeText={setName}
              style={styles.input}
            />
            <QuietButton
              label={adding ? 'Adding…' : 'Add'}
              disabled={adding || !name.trim()}
              onPress={() => void add()}
            />
          </View>
        ) : null}
      </View>
    </DemoCard>
  );
}

const styles = StyleSheet.create({
  rows: { gap: 8 },
  line: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12 },
  name: { flex: 1, minWidth: 0, fontSize: 13, fontWeight: '600', color: demoHub.slate800 },
  input: { flex: 1, minWidth: 0 },
});
