/*
 * Offers other readings of a row's pack size as buttons and hands the row with the pressed reading
 * to the caller, who does the applying.
 */
import { View } from 'react-native';
import { Text } from '@/components/base/Text';
import { suggestPackaging } from '@/lib/intake/evidence';
import type { PackagingSuggestion } from '@/lib/intake/packaging';
import type { BulkProductRow } from '@/lib/intake/row';
import type { WorkbenchStyles } from './styles';
import { WorkbenchButton } from './WorkbenchButton';

interface ReadingChipsProps {
  row: BulkProductRow;
  busy?: boolean;
  styles: Pick<WorkbenchStyles, 'wrap' | 'reading' | 'tag'>;
  onApply: (row: BulkProductRow, reading: PackagingSuggestion) => void;
}

/**
 * Confirmed packaging leaves nothing to offer. Otherwise the row's own alternatives come before
 * the suggestions.
 */
const readingsOf = (row: BulkProductRow): PackagingSuggestion[] =>
  row.packaging?.confirmed ? [] : [...(row.packaging?.alternatives ?? []), ...suggestPackaging(row)];

/** Other ways to read a pack size. */
export function ReadingChips({ row, busy = false, styles, onApply }: ReadingChipsProps) {
  // One button for each pair of source and label, which also keeps the React keys unique. Of two
  // readings with the same pair, the Map keeps the first one's place and the last one's value.
  const readings = new Map(readingsOf(row).map((reading) => [`${reading.source}:${reading.label}`, reading]));
  if (!readings.size) return null;
  return (
    <View style={styles.wrap}>
      {[...readings].map(([key, reading]) => (
        <WorkbenchButton
          key={key}
          variant="outline"
          disabled={busy}
          accessibilityLabel={`Use ${reading.label} for ${row.name.trim() || 'this product'}`}
          onPress={() => onApply(row, reading)}
          style={styles.reading}
        >
          <Text style={styles.tag}>{`Use ${reading.label}`}</Text>
        </WorkbenchButton>
      ))}
    </View>
  );
}
