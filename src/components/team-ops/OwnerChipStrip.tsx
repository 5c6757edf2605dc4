/*
 * Draws one filter chip per entry, marks the one whose key equals selectedKey and hands the whole
 * chip, not just its key, to onSelect.
 */
import { FilterChip } from '@/components/kit/FilterChip';
import { ReportDomainChipStrip } from '@/components/report/ReportDomainChipStrip';

interface OwnerChipStripProps<Chip> {
  chips: readonly Chip[];
  selectedKey: string;
  onSelect(chip: Chip): void;
  accessibilityLabel?: string;
}

/** Whose customers are shown. */
export function OwnerChipStrip<Chip extends { key: string; label: string }>({
  chips,
  selectedKey,
  onSelect,
  accessibilityLabel = 'My Customers filters',
}: OwnerChipStripProps<Chip>) {
  // Without chips the strip goes too, so no empty row with a spoken label is left behind.
  if (chips.length === 0) return null;
  return (
    <ReportDomainChipStrip accessibilityLabel={accessibilityLabel}>
      {chips.map((chip) => (
        <FilterChip
          key={chip.key}
          label={chip.label}
          selected={chip.key === selectedKey}
          onPress={() => onSelect(chip)}
        />
      ))}
    </ReportDomainChipStrip>
  );
}
