import { StyleSheet, View } from 'react-native';
import { FilterChip } from '@/components/kit';
import { MEDIA_FILTERS, type useMediaList } from './use-media-list';

/** Narrows a list of pictures to those that products show, or to the others. */
export const MediaFilters = ({ list }: { list: ReturnType<typeof useMediaList> }) => (
  <View role="group" aria-label="Show" style={styles.chips}>
    {MEDIA_FILTERS.map(({ value, label }) => (
      <FilterChip key={value} label={label} selected={value === list.status} onPress={() => list.setStatus(value)} />
    ))}
  </View>
);

const styles = StyleSheet.create({ chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 } });
