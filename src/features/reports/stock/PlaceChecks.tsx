/*
 * Lists places as checkboxes and reports the whole new selection on each change, leaving the
 * parent to store it.
 */
import { View } from 'react-native';
import { CheckRow } from '@/components/kit/CheckRow';
import { RowText } from '@/components/kit/LongList';

interface PlaceChecksProps {
  places: readonly { id: string; name: string }[];
  selectedIds: readonly string[];
  onChange(ids: string[]): void;
}

/**
 * The array passed in is never altered. A newly ticked id goes last, so the ids follow the order
 * of ticking, not that of places.
 */
export function PlaceChecks({ places, selectedIds, onChange }: PlaceChecksProps) {
  if (places.length === 0) return null;
  return (
    <View>
      <RowText variant="md" weight="semiBold">
        Places
      </RowText>
      {places.map(({ id, name }) => (
        <CheckRow
          key={id}
          label={name}
          checked={selectedIds.includes(id)}
          onChange={(checked) => onChange(checked ? [...selectedIds, id] : selectedIds.filter((other) => other !== id))}
        />
      ))}
    </View>
  );
}
