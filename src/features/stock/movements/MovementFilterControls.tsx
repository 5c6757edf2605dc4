/*
 * Draws the controls that change the movement filters: a bar with the type and removable chips,
 * and a sheet for product, place, direction and person. Neither holds choices of its own. Both
 * read the shared choices and send a partial change to choose, so a pick in the sheet takes effect
 * at once and appears as a chip in the bar.
 */
import { StyleSheet, View } from 'react-native';
import { useLocalData } from '@/components/data';
import { FilterChip, FiltersSheet } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { TRANSFER_TITLES } from '@/lib/stock/history/texts';
import {
  MOVEMENT_TYPE_FILTERS,
  type MovementTypeFilter,
  PLACE_SIDES,
  type PlaceSide,
  TRANSFER_KINDS,
} from '@/lib/stock/history/types';
import { loadCountPeople } from '@/services/stock/count';
import { Field, productOptions, SearchableSelect, SelectDropdown, useStockloom } from '../workspace';
import type { MovementFilters } from './use-movement-filters';

const TYPE_LABELS: Record<MovementTypeFilter, string> = {
  all: 'All',
  transfers: 'Transfers',
  received: 'Received',
  sold: 'Sold',
  adjustments: 'Adjustments',
  counts: 'Counts',
  settlements: 'Settlements',
};
/**
 * The last two entries come after the spread, so they win if the transfer titles have the same
 * keys.
 */
const KIND_LABELS = { ...TRANSFER_TITLES, all: 'All', other: 'Other' };
const SIDE_LABELS: Record<PlaceSide, string> = { either: 'From or to', from: 'From there', to: 'To there' };
/**
 * The dropdown's id for no filter. It is turned back into undefined before it reaches the choices.
 */
const ANY = 'any';

/**
 * The Record type makes the compiler ask for a label for every value, so a new filter value can't
 * appear unnamed.
 */
const optionsOf = <Value extends string>(values: readonly Value[], labels: Record<Value, string>) =>
  values.map((value) => ({ value, label: labels[value] }));

/** The kind of movement, and a chip for each filter of the sheet that is set. */
export function MovementFilterBar({ choices, choose }: MovementFilters) {
  const { productsById, locations } = useStockloom();
  // Unset type and kind are read as "all", the value for which the selects aren't marked active.
  const { type = 'all', transferKind = 'all', productId, placeId, personId } = choices;
  // A chip is drawn only for a filter that is set, so pressing it can only clear that one filter.
  const chip = (label: string, onPress: () => void) => (
    <FilterChip
      selected
      iconName="close"
      label={label}
      accessibilityLabel={`Remove filter ${label}`}
      onPress={onPress}
      style={styles.chip}
    />
  );
  // The kind is offered for transfers only. Changing the type leaves transferKind in the choices,
  // so it is back when transfers are picked again. A product or place that can't be found by id
  // still gets a chip with a general name, so its filter can be removed.
  return (
    <>
      <FilterSelect
        label="Type"
        value={type}
        options={optionsOf(MOVEMENT_TYPE_FILTERS, TYPE_LABELS)}
        active={type !== 'all'}
        onChange={(next) => choose({ type: next })}
      />
      {type === 'transfers' ? (
        <FilterSelect
          label="Kind"
          value={transferKind}
          options={optionsOf(['all', ...TRANSFER_KINDS] as const, KIND_LABELS)}
          active={transferKind !== 'all'}
          onChange={(next) => choose({ transferKind: next })}
        />
      ) : null}
      {productId
        ? chip(productsById.get(productId)?.name ?? 'One product', () => choose({ productId: undefined }))
        : null}
      {placeId
        ? chip(locations.find(({ id }) => id === placeId)?.name ?? 'One place', () => choose({ placeId: undefined }))
        : null}
      {personId ? chip('One person', () => choose({ personId: undefined })) : null}
    </>
  );
}

export function MovementFilterSheet({ choices, choose, onClose }: MovementFilters & { onClose(): void }) {
  const { storeId, products, locations } = useStockloom();
  // Until the people are read the list is empty, and the person dropdown offers only "Anybody".
  const people = useLocalData(storeId, ['store_members', 'users'], () => loadCountPeople(storeId)).data ?? [];
  // Serves both place and person, with key naming the choice to change. Picking the first option
  // under "Place" calls choose with placeId undefined, which lifts that filter.
  const dropdown = (
    key: 'placeId' | 'personId',
    label: string,
    any: string,
    all: readonly { id: string; name: string }[],
  ) => (
    <SelectDropdown
      infieldLabel={label}
      accessibilityLabel={label}
      value={choices[key] ?? ANY}
      options={[{ id: ANY, label: any }, ...all.map(({ id, name }) => ({ id, label: name }))]}
      onChange={(id) => choose({ [key]: id === ANY ? undefined : id })}
    />
  );
  // Direction means something only relative to a place, so it is hidden until one is chosen. With
  // no side picked yet, "either" is shown as selected.
  return (
    <FiltersSheet onClose={onClose}>
      <SearchableSelect
        infieldLabel="Product"
        accessibilityLabel="Product"
        placeholder="Any product"
        searchPlaceholder="Search product, SKU, or barcode"
        value={choices.productId}
        options={productOptions(products)}
        onChange={(productId) => choose({ productId })}
      />
      {dropdown('placeId', 'Place', 'Any place', locations)}
      {choices.placeId ? (
        <Field label="Direction">
          <View style={styles.chips}>
            {PLACE_SIDES.map((placeSide) => (
              <FilterChip
                key={placeSide}
                label={SIDE_LABELS[placeSide]}
                selected={placeSide === (choices.placeSide ?? 'either')}
                onPress={() => choose({ placeSide })}
              />
            ))}
          </View>
        </Field>
      ) : null}
      {dropdown('personId', 'Person', 'Anybody', people)}
    </FiltersSheet>
  );
}

/**
 * The maxWidth keeps a chip with a long product name inside its row.
 */
const styles = StyleSheet.create({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  chip: { maxWidth: '100%' },
});
