/*
 * Draws one product of an outlet's catalog list, with a switch for whether the outlet lists it and
 * a sheet for moving it to another category. Both actions go through the shared listings object,
 * which writes them and patches the row, so the component itself holds only whether the sheet is
 * open. Because busy belongs to that object, a write started from one row disables the switches of
 * the other rows using it too.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Sheet } from '@/components/kit';
import { DemoToggleRow, demoHub } from '@/components/organisation/form';
import { Choice, ChoiceGroup, Hint, QuietButton } from '../fields';
import type { ListingRow, Listings } from './use-listings';

interface ListingRowViewProps {
  row: ListingRow;
  listings: Listings;
  canEdit: boolean;
}

export function ListingRowView({ row: { name, meta, listing }, listings, canEdit }: ListingRowViewProps) {
  const [isChoosing, setIsChoosing] = useState(false);
  // A row without a listing has nothing to switch or move, so it ends here as plain text.
  if (!listing) {
    return (
      <View style={styles.row}>
        <Text style={styles.name}>{name}</Text>
        <Hint>{meta}</Hint>
      </View>
    );
  }
  return (
    <View style={[styles.row, styles.beside]}>
      <View style={styles.words}>
        <DemoToggleRow
          title={name}
          hint={meta}
          value={listing.is_listed}
          disabled={!canEdit || listings.busy}
          onValueChange={(isListed) => void listings.setListed(listing.product_id, isListed)}
        />
      </View>
      {canEdit && listings.categories.length > 0 ? (
        <QuietButton label="Category" disabled={listings.busy} onPress={() => setIsChoosing(true)} />
      ) : null}
      {isChoosing ? (
        <Sheet visible scroll title={name} onClose={() => setIsChoosing(false)}>
          <ChoiceGroup label="Category">
            {[{ id: null, name: 'No category' }, ...listings.categories].map((category) => (
              <Choice
                key={category.id}
                title={category.name}
                checked={listing.shelf_label_id === category.id}
                onPress={() => {
                  // The sheet closes before the write starts, so the outcome shows in the row and
                  // as a toast. Picking the category already checked writes nothing, since moveTo
                  // returns early for it.
                  setIsChoosing(false);
                  void listings.moveTo(listing, category.id);
                }}
              />
            ))}
          </ChoiceGroup>
        </Sheet>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    paddingHorizontal: 16,
    paddingVertical: 10,
    borderBottomWidth: 1,
    borderColor: demoHub.slate100,
    backgroundColor: demoHub.white,
  },
  beside: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  words: { flex: 1, minWidth: 0 },
  name: { fontSize: 12, fontWeight: '700', color: demoHub.slate800 },
});
