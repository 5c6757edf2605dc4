/*
 * Keeps a camera sheet open for scanning several products in a row. Each code the camera reports
 * goes through a time filter, and one that counts is handed to the caller, whose outcome becomes
 * the banner's text and tone. The item count and total below come from the live cart, so they
 * follow what the caller adds.
 */
import { useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { BarcodeCamera } from '@/components/catalog/BarcodeCamera';
import { Banner, Button, Sheet } from '@/components/kit';
import { cartGroupTotalCents, cartItemCountLabel } from '@/lib/cart/groups';
import { formatCurrency } from '@/lib/money';
import { useCartStore } from '@/stores/cart';
import { useThemeColor } from '@/theme/theme-store';

/** The camera reports a code many times a second. It counts again once it has been out of sight this long. */
const OUT_OF_SIGHT_MS = 1500;

export interface ScanOutcome {
  isAdded: boolean;
  message: string;
}

interface BarcodeScannerModalProps {
  currencyCode: string;
  onScan: (code: string) => ScanOutcome;
  onClose: () => void;
}

/** Stays open from one product to the next. */
export function BarcodeScannerModal({ currencyCode, onScan, onClose }: BarcodeScannerModalProps) {
  const colors = useThemeColor();
  const lines = useCartStore((cart) => cart.items);
  const [outcome, setOutcome] = useState<ScanOutcome | null>(null);
  // Kept in a ref because it changes with every report of the camera and nothing on the screen
  // depends on it.
  const lastSeen = useRef(new Map<string, number>());

  function see(code: string) {
    const now = Date.now();
    // A code not seen before falls back to 0, which is long ago, so it counts at once. Each code
    // has its own time, so two different products can follow each other without a wait.
    const isNew = now - (lastSeen.current.get(code) ?? 0) > OUT_OF_SIGHT_MS;
    // Noted for repeats too, so the wait runs from the last sighting and not from the last count.
    // Seen at 0, 500 and 1900 ms, a code counts once, as the gaps are 500 and 1400. Seen again at
    // 3500, after 1600, it counts a second time.
    lastSeen.current.set(code, now);
    if (isNew) setOutcome(onScan(code));
  }

  const total = formatCurrency(cartGroupTotalCents({ lines }, currencyCode), currencyCode);
  return (
    <Sheet visible scroll title="Scan barcode" onClose={onClose}>
      <View style={styles.body}>
        <BarcodeCamera onCode={see} otherwise="Or type the code into the search field and press Enter.">
          <View role="status">
            <Banner tone={outcome ? (outcome.isAdded ? 'success' : 'warning') : 'info'}>
              {outcome?.message ?? 'Hold a barcode inside the frame.'}
            </Banner>
          </View>
          <AppText weight="semiBold" style={[styles.total, { color: colors.neutralStrong }]}>
            {`${cartItemCountLabel(lines)} · ${total}`}
          </AppText>
        </BarcodeCamera>
        <Button size="lg" title="Done" accessibilityLabel="Close scanner" onPress={onClose} />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  body: { gap: 12 },
  total: { textAlign: 'center' },
});
