/*
 * Backs the switch for the customer display with its texts, its present value and a way to turn
 * it. The value is not set by the turning itself: it comes from the service, first by asking and
 * then through a subscription.
 */
import { useEffect, useState } from 'react';
import { showWarningToast } from '@/components/overlays/toast';
import { messageOr } from '@/lib/values/error-message';
import {
  disableCustomerDisplay,
  enableCustomerDisplay,
  isCustomerDisplayEnabled,
  isCustomerDisplaySupported,
  subscribeCustomerDisplayEnabled,
} from '@/services/printing/printers';

async function turnOn(): Promise<void> {
  // A thrown error is turned into the same shape as a returned one, so the line below can warn
  // about both.
  const { error } = await enableCustomerDisplay().catch((thrown) => ({
    error: messageOr(thrown, 'Could not open the customer display.'),
  }));
  if (error) showWarningToast(error);
}

export function useCustomerDisplaySwitch() {
  const [isEnabled, setIsEnabled] = useState(false);
  const [isSaving, setIsSaving] = useState(false);
  useEffect(() => {
    void isCustomerDisplayEnabled().then(setIsEnabled);
    return subscribeCustomerDisplayEnabled(setIsEnabled);
  }, []);
  const turn = (on: boolean) => {
    setIsSaving(true);
    // The saving mark is cleared after success and failure alike.
    void (on ? turnOn() : disableCustomerDisplay()).finally(() => setIsSaving(false));
  };
  return {
    label: 'Enable dual monitor',
    hint: 'Show store welcome on the customer screen when the cart is empty, and the cart when selling',
    isSupported: isCustomerDisplaySupported(),
    isEnabled,
    isSaving,
    turn,
  };
}
