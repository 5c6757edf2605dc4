/*
 * Shows a card with one checkbox for the customer display, taking state and wording from the hook,
 * or nothing where the hook reports no support.
 */
import { Card } from '@/components/kit';
import { Heading, layout } from '@/components/printing/parts';
import { useCustomerDisplaySwitch } from '@/components/printing/use-customer-display-switch';
import { OptionRow } from './OptionRow';

export function CustomerDisplayCard() {
  const { isSupported, isEnabled, label, hint, turn } = useCustomerDisplaySwitch();
  if (!isSupported) return null;
  // turn takes the wanted state, hence the negation.
  return (
    <Card style={layout.stack}>
      <Heading>Customer display</Heading>
      <OptionRow kind="checkbox" label={label} hint={hint} selected={isEnabled} onPress={() => turn(!isEnabled)} />
    </Card>
  );
}
