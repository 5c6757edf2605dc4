/*
 * Notes goods that come back from a customer or go with a supplier's name, without touching stock,
 * and lists the notes saved on the device. The form stays mounted behind that list, so a look at
 * older notes costs no typing. Quantities are collected by product and unit while the user
 * searches through the products, then flattened into lines and saved as one note. The save is
 * wrapped by a hook that also tells the button when it is busy.
 */
import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { TextField } from '@/components/kit';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { showErrorToast } from '@/components/overlays/toast';
import { SearchField, useReportScreenStyles } from '@/components/report';
import { NeedsStockRight } from '@/components/stock/NeedsStockRight';
import { findStockProducts, flattenCatalogQtyByUom, placeById, type QtyByUom } from '@/lib/stock/workspace';
import { type ReturnKind, saveReturn } from '@/services/stock/return-notes';
import {
  Chip,
  PrimaryButton,
  ProductUomQtyFields,
  placeOptions,
  SelectRow,
  StockloomScreen,
  toastStockSaved,
  useStockloom,
  useStockloomStyles,
} from '../workspace';
import { useSingleSave } from '../workspace/document/hooks';
import { useIsWide } from '../workspace/document/parts';
import { SavedReturns } from './SavedReturns';

const TITLE = 'Returns';
/**
 * Keyed by the return kind, so one lookup serves the chips, the field label and the placeholder:
 * 'supplier' gives "Supplier" and "Supplier name".
 */
const KINDS = { customer: 'Customer', supplier: 'Supplier' };

export function ReturnsScreen() {
  return (
    <NeedsStockRight
      title={TITLE}
      anyOf={['inventory:adjust', 'inventory:update']}
      refusal="You do not have permission to note returns."
    >
      <Returns />
    </NeedsStockRight>
  );
}

/**
 * The two views are treated differently: the saved list is mounted only while it is chosen, the
 * form is mounted throughout and merely hidden. Mounting the form on demand would reset its state
 * with every switch.
 */
function Returns() {
  const shared = useStockloomStyles();
  const [showsSaved, setShowsSaved] = useState(false);
  return (
    <StockloomScreen
      title={TITLE}
      subtitle="This screen does not change stock. Customer returns go through Inventory → Returns."
      scrollable={false}
      bodyStyle={shared.document}
    >
      <View style={shared.chipLine}>
        <Chip label="New return" selected={!showsSaved} onPress={() => setShowsSaved(false)} />
        <Chip label="Saved on this device" selected={showsSaved} onPress={() => setShowsSaved(true)} />
      </View>
      {showsSaved ? <SavedReturns /> : null}
      {/* Out of sight only, so that what was typed stays. */}
      <View style={[styles.form, showsSaved && styles.hidden]}>
        <ReturnForm />
      </View>
    </StockloomScreen>
  );
}

function ReturnForm() {
  const shared = useStockloomStyles();
  const report = useReportScreenStyles();
  const { snapshot, products, locations, floor } = useStockloom();
  const paddingBottom = useTabBarSafePadding(12);
  const [returnKind, setKind] = useState<ReturnKind>('customer');
  const [party, setParty] = useState('');
  // Holds only what the user picked and stays empty until then; the place in use is worked out
  // below.
  const [chosenPlaceId, setPlaceId] = useState('');
  const [query, setQuery] = useState('');
  // Product id first, then unit. Because it does not depend on the search, a quantity typed for
  // one product stays when the next search hides its row.
  const [quantities, setQuantities] = useState<Record<string, QtyByUom>>({});
  const { isSaving, once } = useSingleSave();
  const isWide = useIsWide();
  // Tried in order: the picked place, the floor, the first location, and '' when there is none.
  // Working it out on each render means that a picked place which is no longer among the locations
  // gives way to the floor by itself.
  const placeId = (placeById(locations, chosenPlaceId) ?? floor ?? locations[0])?.id ?? '';

  // Flattens over all products rather than the ones found, so that quantities outside the current
  // search are saved too.
  const save = async () => {
    const lines = flattenCatalogQtyByUom(products, quantities);
    const result = await saveReturn(snapshot, { returnKind, party, placeId, lines });
    // Leaves before anything is cleared, so a refused note can be corrected and saved again
    // without retyping.
    if (!result.ok) return showErrorToast(result.reason);
    // Only the quantities go. Kind, name and place stay for a further note from the same party.
    setQuantities({});
    toastStockSaved(result.id);
  };

  // An element, not a component defined in here. A component function would be a new type on every
  // render, and React would remount the fields and lose the focus after each typed letter.
  const head = (
    <View style={styles.head}>
      <View style={shared.chipLine}>
        <Chip label={KINDS.customer} selected={returnKind === 'customer'} onPress={() => setKind('customer')} />
        <Chip label={KINDS.supplier} selected={returnKind === 'supplier'} onPress={() => setKind('supplier')} />
      </View>
      <TextField
        label={KINDS[returnKind]}
        placeholder={`${KINDS[returnKind]} name`}
        value={party}
        onChangeText={setParty}
      />
      <SelectRow label="Into" value={placeId} options={placeOptions(locations)} onChange={setPlaceId} />
      <SearchField value={query} onChangeText={setQuery} placeholder="Search product, SKU, or barcode" />
    </View>
  );
  // The save button stands outside the list, so it stays in reach however far the products scroll.
  // Each quantity change builds on the newest state, so two changes in quick succession both
  // survive.
  return (
    <>
      <View style={[report.tableShell, shared.fill]}>
        <FlatList
          data={findStockProducts(products, query, (product) => product)}
          keyExtractor={({ id }) => id}
          ListHeaderComponent={head}
          keyboardShouldPersistTaps="handled"
          initialNumToRender={6}
          windowSize={3}
          contentContainerStyle={styles.list}
          renderItem={({ item: product }) => (
            <View style={[shared.productRow, isWide && shared.row]}>
              <Text style={[shared.name, isWide && styles.name]}>{product.name}</Text>
              <ProductUomQtyFields
                blankWhenZero
                product={product}
                qtyByUom={quantities[product.id] ?? {}}
                onChange={(qtyByUom) => setQuantities((now) => ({ ...now, [product.id]: qtyByUom }))}
                accessibilityPrefix="Return"
              />
            </View>
          )}
        />
      </View>
      <View style={[isWide && styles.end, { paddingBottom }]}>
        <PrimaryButton fill={!isWide} label="Save return" loading={isSaving} onPress={() => once(save)} />
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  name: { width: '40%' },
  form: { flex: 1, gap: 12 },
  end: { flexDirection: 'row', justifyContent: 'flex-end' },
  hidden: { display: 'none' },
  list: { paddingHorizontal: 16 },
  head: { gap: 12, paddingVertical: 16 },
});
