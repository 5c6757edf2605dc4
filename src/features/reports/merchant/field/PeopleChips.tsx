import { ScrollView, StyleSheet } from 'react-native';
import { FilterChip } from '@/components/kit';

interface PeopleChipsProps {
  label: string;
  everybody: string;
  people: readonly { id: string; name: string }[];
  chosenId: string | null;
  onChoose(id: string | null): void;
}

/** Whose work a report shows. One person alone needs no choice. */
export function PeopleChips({ label, everybody, people, chosenId, onChoose }: PeopleChipsProps) {
  if (people.length < 2 && !chosenId) return null;
  const chip = (id: string | null, name: string) => (
    <FilterChip key={id ?? ''} label={name} selected={id === chosenId} onPress={() => onChoose(id)} />
  );
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      aria-label={label}
      style={styles.strip}
      contentContainerStyle={styles.chips}
    >
      {chip(null, everybody)}
      {people.map(({ id, name }) => chip(id, name))}
    </ScrollView>
  );
}

const styles = StyleSheet.create({ strip: { flexGrow: 0 }, chips: { gap: 8 } });
