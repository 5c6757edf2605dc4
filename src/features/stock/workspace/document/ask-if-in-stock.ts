import { confirm } from '@/components/overlays/alerts';

/** A delivery that is entered later: what was counted meanwhile would be added a second time. Whoever closes it adds them. */
export const askIfInStock = (names: readonly string[]): Promise<boolean> =>
  confirm('Are these goods in the stock already?', `Counted since the receiving date: ${names.join(', ')}.`, {
    confirmText: "Yes, don't add them again",
    cancelText: 'No, add them',
  });
