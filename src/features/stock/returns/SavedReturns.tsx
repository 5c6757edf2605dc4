/*
 * Lists the return notes saved on this device for the current store. The notes are read through
 * the local data hook and handed to the list once loaded, with a message when there are none. It
 * only reads; notes are written by the return form.
 */
import { FlatList, StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Loaded, useLocalData } from '@/components/data';
import { EmptyState } from '@/components/kit';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { documentTime } from '@/lib/stock/workspace';
import { listReturnNotes } from '@/services/stock/return-notes';
import { useStockloom, useStockloomStyles } from '../workspace';

export function SavedReturns() {
  const shared = useStockloomStyles();
  const { storeId } = useStockloom();
  // Goes on the list's content and not around the list, so rows scroll behind the tab bar while
  // the last one can still be brought clear of it.
  const paddingBottom = useTabBarSafePadding(12);
  // The store id is part of the key, so that notes read for one store are not taken for those of
  // another.
  const notes = useLocalData(`return-notes:${storeId}`, [], () => listReturnNotes(storeId));
  return (
    <Loaded from={notes} what="the saved returns">
      {(data) => (
        <FlatList
          data={data}
          keyboardShouldPersistTaps="handled"
          keyExtractor={({ id }) => id}
          contentContainerStyle={[styles.list, { paddingBottom }]}
          ListEmptyComponent={<EmptyState icon="return-down-back-outline" title="No return is saved on this device." />}
          renderItem={({ item: note }) => (
            <View style={[shared.card, styles.note]}>
              <Text style={shared.name}>
                {note.id} · {note.party}
              </Text>
              <Text style={shared.meta}>
                {note.returnKind === 'supplier' ? 'Supplier' : 'Customer'} · {note.placeName} · {note.actor} ·{' '}
                {documentTime(note.at)}
              </Text>
              <Text style={shared.label}>{note.goods}</Text>
            </View>
          )}
        />
      )}
    </Loaded>
  );
}

const styles = StyleSheet.create({ list: { gap: 8 }, note: { gap: 4 } });
