import { type BarcodeType, CameraView, useCameraPermissions } from 'expo-camera';
import { useRef, useState } from 'react';
import { Linking, Platform, StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Banner, Button, KIT_RADIUS, Sheet } from '@/components/kit';
import { cartGroupTotalCents, cartItemCountLabel } from '@/lib/cart/groups';
import { formatCurrency } from '@/lib/money';
import { prepareBarcodeDecoder } from '@/platform/barcode-decoder';
import { useCartStore } from '@/stores/cart';
import { useThemeColor } from '@/theme/theme-store';

prepareBarcodeDecoder();

const SETTINGS: { barcodeTypes: BarcodeType[] } = {
  barcodeTypes: ['ean13', 'ean8', 'upc_a', 'upc_e', 'code128', 'code39', 'itf14', 'qr'],
};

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
  const [permission] = useCameraPermissions({ request: true });
  const [hasFailed, setHasFailed] = useState(false);
  const [outcome, setOutcome] = useState<ScanOutcome | null>(null);
  const lastSeen = useRef(new Map<string, number>());

  function see({ data: code }: { data: string }) {
    const now = Date.now();
    const isNew = now - (lastSeen.current.get(code) ?? 0) > OUT_OF_SIGHT_MS;
    lastSeen.current.set(code, now);
    if (isNew) setOutcome(onScan(code));
  }

  const isRefused = permission?.status === 'denied';
  const total = formatCurrency(cartGroupTotalCents({ lines }), currencyCode);
  return (
    <Sheet visible scroll title="Scan barcode" onClose={onClose}>
      <View style={styles.body}>
        {isRefused || hasFailed ? (
          <>
            <Banner tone="warning" title="The camera can’t be used">
              Check that this device has a camera and that Vesk POS is allowed to use it. Or type the code into the
              search field and press Enter.
            </Banner>
            {isRefused && Platform.OS !== 'web' ? (
              <Button variant="outline" title="Open settings" onPress={() => void Linking.openSettings()} />
            ) : null}
          </>
        ) : (
          <>
            <View style={[styles.finder, { backgroundColor: colors.neutralSubtle }]}>
              {permission?.granted ? (
                <CameraView
                  facing="back"
                  barcodeScannerSettings={SETTINGS}
                  onBarcodeScanned={see}
                  onMountError={() => setHasFailed(true)}
                  style={StyleSheet.absoluteFill}
                />
              ) : null}
              <View style={[styles.frame, { borderColor: colors.primaryOnSurface }]} />
            </View>
            <View role="status">
              <Banner tone={outcome ? (outcome.isAdded ? 'success' : 'warning') : 'info'}>
                {outcome?.message ?? 'Hold a barcode inside the frame.'}
              </Banner>
            </View>
            <AppText weight="semiBold" style={[styles.total, { color: colors.neutralStrong }]}>
              {`${cartItemCountLabel(lines)} · ${total}`}
            </AppText>
          </>
        )}
        <Button size="lg" title="Done" accessibilityLabel="Close scanner" onPress={onClose} />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  body: { gap: 12 },
  finder: {
    height: 260,
    borderRadius: KIT_RADIUS.card,
    overflow: 'hidden',
    alignItems: 'center',
    justifyContent: 'center',
  },
  frame: { width: '80%', height: '55%', borderWidth: 2, borderRadius: KIT_RADIUS.control, pointerEvents: 'none' },
  total: { textAlign: 'center' },
});
