/*
 * Draws a sideways scrolling strip with a chip for everybody and one per person. It keeps no
 * choice itself: a tap goes out through onChoose and comes back as chosenId.
 */
import { ScrollView, StyleSheet, View } from 'react-native';
import { FilterChip } from '@/components/kit';

interface PeopleChipsProps {
  label: string;
  everybody: string;
  /** The colour is that of this person's marks on the screen. */
  people: readonly { id: string; name: string; color?: string }[];
  /**
   * null means everybody, here as well as in onChoose.
   */
  chosenId: string | null;
  onChoose(id: string | null): void;
}

/** Whose work a report shows. One person alone needs no choice. */
export function PeopleChips({ label, everybody, people, chosenId, onChoose }: PeopleChipsProps) {
  // Once somebody is chosen the strip stays, even with one person or none in the list, because its
  // first chip is the way back to everybody.
  if (people.length < 2 && !chosenId) return null;
  // The chip for everybody has no id, so its key is ''. If the chosen person is not in the list,
  // no chip is selected.
  const chip = (id: string | null, name: string, color?: string) => (
    <FilterChip
      key={id ?? ''}
      label={name}
      icon={color && <View style={[styles.dot, { backgroundColor: color }]} />}
      selected={id === chosenId}
      onPress={() => onChoose(id)}
    />
  );
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      horizontal
      showsHorizontalScrollIndicator={false}
      aria-label={label}
      style={styles.strip}
      contentContainerStyle={styles.chips}
    >
      {chip(null, everybody)}
      {people.map(({ id, name, color }) => chip(id, name, color))}
    </ScrollView>
  );
}

/**
 * Without flexGrow 0 a ScrollView would grow to fill the free height of its parent.
 */
const styles = StyleSheet.create({
  strip: { flexGrow: 0 },
  chips: { gap: 8 },
  dot: { width: 10, height: 10, borderRadius: 5 },
});
