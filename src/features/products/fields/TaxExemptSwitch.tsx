/*
 * Wraps the shared switch row with the title and hint for tax exemption and hands its props
 * straight through.
 */
import { View } from 'react-native';
import { SwitchRow } from '../units/editor/rows';

interface TaxExemptSwitchProps {
  value: boolean;
  disabled?: boolean;
  onValueChange(isExempt: boolean): void;
}

export const TaxExemptSwitch = (field: TaxExemptSwitchProps) => (
  <View>
    <SwitchRow title="Tax exempt" hint="No tax is charged on this product." {...field} />
  </View>
);
