import { useEffect, useState } from 'react';
import { Card } from '@/components/kit';
import { showWarningToast } from '@/components/overlays/toast';
import { Heading, layout } from '@/components/printing/parts';
import { messageOr } from '@/lib/values/error-message';
import {
  disableCustomerDisplay,
  enableCustomerDisplay,
  isCustomerDisplayEnabled,
  isCustomerDisplaySupported,
  subscribeCustomerDisplayEnabled,
} from '@/services/printing/printers';
import { OptionRow } from './OptionRow';

async function turnOn(): Promise<void> {
  const { error } = await enableCustomerDisplay().catch((thrown) => ({
    error: messageOr(thrown, 'Could not open the customer display.'),
  }));
  if (error) showWarningToast(error);
}

export function CustomerDisplayCard() {
  const [isEnabled, setIsEnabled] = useState(false);
  useEffect(() => {
    void isCustomerDisplayEnabled().then(setIsEnabled);
    return subscribeCustomerDisplayEnabled(setIsEnabled);
  }, []);
  if (!isCustomerDisplaySupported()) return null;
  return (
    <Card style={layout.stack}>
      <Heading>Customer display</Heading>
      <OptionRow
        kind="checkbox"
        label="Enable dual monitor"
        hint="Show store welcome on the customer screen when the cart is empty, and the cart when selling"
        selected={isEnabled}
        onPress={isEnabled ? disableCustomerDisplay : turnOn}
      />
    </Card>
  );
}
