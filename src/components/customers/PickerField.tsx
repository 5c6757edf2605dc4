import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { KIT_CONTROL_HEIGHT, KIT_RADIUS } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

interface FieldProps {
  label: string;
  helperText?: string | null;
  onOpen(): void;
}

/** A field whose value is chosen from a list. */
export function PickerField({
  label,
  value,
  placeholder,
  helperText,
  onOpen,
}: FieldProps & { value?: string | null; placeholder: string }) {
  const colors = useThemeColor();
  return (
    <View style={styles.field}>
      <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
        {label}
      </AppText>
      <Pressable
        role="button"
        accessibilityLabel={`${label}: ${value || placeholder}`}
        onPress={onOpen}
        style={({ pressed, hovered }) => [
          styles.box,
          { borderColor: colors.surfaceBorder },
          (pressed || hovered) && rowHighlight(colors),
        ]}
      >
        <AppText style={[styles.value, { color: value ? colors.neutralStrong : colors.neutralSubtle }]}>
          {value || placeholder}
        </AppText>
        <Icon name="chevron-forward" size={18} color={colors.neutral} />
      </Pressable>
      {helperText ? <Hint>{helperText}</Hint> : null}
    </View>
  );
}

export const NO_OWNER_LABEL = 'Store pool (no owner)';

interface SalesRepPickerFieldProps extends FieldProps {
  selected: { displayName: string } | null;
  placeholder?: string;
  allowNone?: boolean;
  noneLabel?: string;
}

export function SalesRepPickerField({
  selected,
  placeholder = 'Select Sales Rep',
  allowNone,
  noneLabel = NO_OWNER_LABEL,
  ...field
}: SalesRepPickerFieldProps) {
  return (
    <PickerField
      {...field}
      value={selected?.displayName}
      placeholder={allowNone && !selected ? noneLabel : placeholder}
    />
  );
}

const styles = StyleSheet.create({
  field: { gap: 6 },
  box: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: KIT_CONTROL_HEIGHT.md,
    paddingHorizontal: 12,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  value: { flex: 1 },
});
