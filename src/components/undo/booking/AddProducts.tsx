/*
 * Searches for products and adds them, in a chosen unit, to the lines of a booking. With an empty
 * field it lists the products passed in; a typed search is read through `find` once it has
 * settled, and its results are filtered here again. A product with one unit is added by a tap,
 * while others unfold their units first. The lines belong to the parent: `onAdd` reports a choice,
 * and the `lines` that come back decide what counts as added.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { type ServerData, useServerData } from '@/components/data';
import { useSettled } from '@/components/data/use-settled';
import { Button, TextField } from '@/components/kit';
import { findProducts, searchTextOf } from '@/lib/catalog/product-search';
import type { BookingEditContext, BookingOption } from '@/lib/orders/booking-edit';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, Label, layout } from '../parts';

const MOST_SHOWN = 8;

type Products = BookingEditContext['products'];

interface AddProductsProps {
  /** The first ones, shown until something is searched for. */
  products: Products;
  find(search: string): Promise<Products>;
  lines: readonly BookingOption[];
  money(cents: number): string;
  onAdd(option: BookingOption): void;
}

const emptyText = (status: ServerData<Products>['status']) =>
  status === 'loading' ? 'Searching…' : status === 'ready' ? 'No product matches.' : 'The products could not be read.';

const unitOf = (option: BookingOption) => option.selected_uom_abbreviation || option.selected_uom_name || 'Unit';

export function AddProducts({ products, find, lines, money, onAdd }: AddProductsProps) {
  const [query, setQuery] = useState('');
  // One product is unfolded at a time; a second tap on it folds it again.
  const [openId, setOpenId] = useState<string | null>(null);
  // Product and unit must both match, so a product booked by the carton can still be added by the
  // piece.
  const isAdded = (option: BookingOption) =>
    lines.some((line) => line.product_id === option.product_id && line.selected_uom_id === option.selected_uom_id);
  const search = useSettled(query);
  // The key holds the search text, so each search has a reading of its own. Nothing typed gives a
  // null key.
  const reading = useServerData(search ? `products-to-add:${search}` : null, () => find(search));
  // Goes by the live text and not the settled one: the first products vanish with the first
  // letter, and the list is empty until a reading has data.
  const known = query.trim() ? (reading.data ?? []) : products;
  // Drops products with no unit left to add, and those without units. The cut comes last, so
  // dropped ones take no place: of 10 matches with 3 fully added, 7 are shown.
  const found = findProducts(known, query, ({ productName, sku }) => searchTextOf({ name: productName, sku }))
    .filter(({ options }) => !options.every(isAdded))
    .slice(0, MOST_SHOWN);
  return (
    <View style={layout.stack}>
      <TextField label="Add a product" placeholder="Name or SKU" clearable value={query} onChangeText={setQuery} />
      {found.length === 0 && <Hint>{emptyText(reading.status)}</Hint>}
      {reading.error && <Button title="Try again" variant="outline" size="sm" onPress={reading.retry} />}
      {found.map(({ productId, productName, sku, options }) => {
        // Cannot be on the lines already, since the filter above would have dropped the product.
        const only = options.length === 1 ? options[0] : undefined;
        // Counts the units still free: with 3 units and one of them added, it says 2.
        const detail = only
          ? [sku, unitOf(only), `${money(only.unit_price_cents)} ea`]
          : [sku, `${options.filter((option) => !isAdded(option)).length} sell units available`];
        return (
          <View key={productId}>
            <Entry
              title={productName}
              detail={detail}
              label={only ? `Add ${productName}` : `Choose a unit for ${productName}`}
              icon={only ? 'add' : 'chevron-forward'}
              onPress={() => (only ? onAdd(only) : setOpenId(openId === productId ? null : productId))}
            />
            {openId === productId &&
              options.map((option) => {
                const [unit, added] = [unitOf(option), isAdded(option)];
                // A missing factor counts as 1, and the size is told only above that. A factor of
                // 12 for "ctn" reads "1 ctn = 12 base units".
                const factor = option.conversion_factor ?? 1;
                const size = factor > 1 && `1 ${unit} = ${factor} base units`;
                // An added unit stays in the list with a checkmark, but without a handler, which
                // disables its row.
                return (
                  <Entry
                    key={option.selected_uom_id ?? 'base'}
                    isNested
                    title={option.selected_uom_name ?? unit}
                    detail={[added && 'Added', `${money(option.unit_price_cents)} ea`, size]}
                    label={added ? `${unit}, already added` : `Add ${unit}`}
                    icon={added ? 'checkmark' : 'add'}
                    onPress={added ? undefined : () => onAdd(option)}
                  />
                );
              })}
          </View>
        );
      })}
    </View>
  );
}

interface EntryProps {
  title: string;
  /**
   * Parts that are false, null or empty are left out before joining, so no stray dots appear.
   */
  detail: readonly (string | false | null)[];
  label: string;
  icon: IconName;
  isNested?: boolean;
  onPress?(): void;
}

function Entry({ title, detail, label, icon, isNested, onPress }: EntryProps) {
  const colors = useThemeColor();
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      disabled={!onPress}
      onPress={onPress}
      style={[layout.row, { minHeight: 48, paddingLeft: isNested ? 24 : 0 }]}
    >
      <View style={layout.fill}>
        <Label>{title}</Label>
        <Hint>{detail.filter(Boolean).join(' · ')}</Hint>
      </View>
      <Icon name={icon} size={20} color={onPress ? colors.primary : colors.neutral} />
    </Pressable>
  );
}
