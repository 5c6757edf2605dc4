/*
 * Lets the user pick at most one kind of shelf-life date and type the date itself. Both values
 * live with the caller, and each has its own callback.
 */
import { View } from 'react-native';
import { FilterChip, TextField } from '@/components/kit';
import { EXPIRY_KIND_LABELS, EXPIRY_KINDS, type ExpiryKind } from '@/lib/catalog/expiry';
import { Hint, layout, Strong } from '../parts';

interface ProductExpiryFieldsProps {
  kind: ExpiryKind | null;
  /**
   * Passed on exactly as typed, half-written dates included, so checking it is up to the caller,
   * who returns the message as error.
   */
  expiresOn: string;
  onKindChange(kind: ExpiryKind | null): void;
  onExpiresOnChange(text: string): void;
  disabled?: boolean;
  error?: string;
}

export function ProductExpiryFields({
  kind,
  expiresOn,
  onKindChange,
  onExpiresOnChange,
  disabled = false,
  error,
}: ProductExpiryFieldsProps) {
  // Pressing the selected chip again reports null, the only way here to clear the kind. The date
  // text is not touched by that.
  return (
    <View style={layout.tight}>
      <Strong>Shelf life (optional)</Strong>
      <View style={layout.wrap}>
        {EXPIRY_KINDS.map((each) => (
          <FilterChip
            key={each}
            label={EXPIRY_KIND_LABELS[each]}
            selected={each === kind}
            disabled={disabled}
            onPress={() => onKindChange(each === kind ? null : each)}
          />
        ))}
      </View>
      <TextField
        accessibilityLabel="Shelf-life date"
        placeholder="YYYY-MM-DD (optional)"
        autoCapitalize="none"
        editable={!disabled}
        error={error}
        value={expiresOn}
        onChangeText={onExpiresOnChange}
      />
      <Hint>Leave blank if this product has no sell-by, best-before, expiry, or use-by date.</Hint>
    </View>
  );
}
