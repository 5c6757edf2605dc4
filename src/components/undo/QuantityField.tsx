/*
 * Draws an amount field between two step buttons for one named line. It keeps no state: the text
 * comes from the parent, and edits and steps go back through the callbacks. Without `onChangeText`
 * the field is read-only and both buttons are gone; without a step callback its button stays but
 * is disabled.
 */
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Button, TextField } from '@/components/kit';
import { useThemeColor } from '@/theme/theme-store';

interface QuantityFieldProps {
  name: string;
  text: string;
  /**
   * Chooses the keyboard and nothing else; the text is passed on as typed.
   */
  takesFractions: boolean;
  /** What is left out is switched off. */
  onChangeText?(text: string): void;
  /**
   * Runs for the trash button too. `removes` changes the icon, colour and label, so taking the
   * line away is up to the parent.
   */
  onDecrease?(): void;
  onIncrease?(): void;
  /** The minus takes the line away. */
  removes?: boolean;
}

export function QuantityField({
  name,
  text,
  takesFractions,
  onChangeText,
  onDecrease,
  onIncrease,
  removes,
}: QuantityFieldProps) {
  const colors = useThemeColor();
  const step = (label: string, icon: IconName, color: string, onPress?: () => void) =>
    onChangeText && (
      <Button
        variant="secondary"
        accessibilityLabel={`${label} ${name}`}
        icon={<Icon name={icon} size={20} color={color} />}
        disabled={!onPress}
        onPress={onPress}
        style={styles.step}
      />
    );
  return (
    <View style={styles.row}>
      {removes
        ? step('Remove', 'trash-outline', colors.danger, onDecrease)
        : step('Decrease', 'remove', colors.neutralStrong, onDecrease)}
      <TextField
        accessibilityLabel={`Quantity for ${name}`}
        placeholder="0"
        keyboardType={takesFractions ? 'decimal-pad' : 'number-pad'}
        selectTextOnFocus
        editable={Boolean(onChangeText)}
        value={text}
        onChangeText={onChangeText}
        containerStyle={styles.field}
        inputStyle={styles.figure}
      />
      {step('Increase', 'add', colors.neutralStrong, onIncrease)}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  step: { width: 44, paddingHorizontal: 0 },
  field: { width: 72 },
  figure: { textAlign: 'center', minWidth: 0 },
});
