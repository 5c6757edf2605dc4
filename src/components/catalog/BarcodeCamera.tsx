/*
 * Shows the back camera in a finder and hands on the codes it reads. Permission is asked for on
 * mounting; the picture appears once it is granted, and a refusal or a camera that fails to start
 * puts a warning in its place. Codes go straight to onCode without any filter, so the parent has
 * to deal with repeats.
 */
import { type BarcodeType, CameraView, useCameraPermissions } from 'expo-camera';
import { type ReactNode, useState } from 'react';
import { Linking, Platform, StyleSheet, View } from 'react-native';
import { Banner, Button, KIT_RADIUS } from '@/components/kit';
import { prepareBarcodeDecoder } from '@/platform/camera/barcode-decoder';
import { useThemeColor } from '@/theme/theme-store';

// Runs once, when this module is first loaded, and not on each mount.
prepareBarcodeDecoder();

const SETTINGS: { barcodeTypes: BarcodeType[] } = {
  barcodeTypes: ['ean13', 'ean8', 'upc_a', 'upc_e', 'code128', 'code39', 'itf14', 'qr'],
};

interface BarcodeCameraProps {
  /** Called many times a second while a code is in sight. */
  onCode(code: string): void;
  /** What to do without a camera, as a sentence. */
  otherwise: string;
  /** Stands below the picture. */
  children?: ReactNode;
}

/** Brings the decoder along: load it by `import()`. */
export function BarcodeCamera({ onCode, otherwise, children }: BarcodeCameraProps) {
  const colors = useThemeColor();
  const [permission] = useCameraPermissions({ request: true });
  // Nothing sets this back, so after a failure the camera is tried again only on a new mount.
  const [hasFailed, setHasFailed] = useState(false);
  // A permission that is still unknown or unanswered isn't a refusal: the finder then stands empty
  // with its frame.
  const isRefused = permission?.status === 'denied';
  if (isRefused || hasFailed) {
    // The warning replaces the children too. The way to the settings is offered only after a
    // refusal, since a camera that failed to start isn't helped by a permission.
    return (
      <>
        <Banner tone="warning" title="The camera can’t be used">
          {`Check that this device has a camera and that Vesk POS is allowed to use it. ${otherwise}`}
        </Banner>
        {isRefused && Platform.OS !== 'web' ? (
          <Button variant="outline" title="Open settings" onPress={() => void Linking.openSettings()} />
        ) : null}
      </>
    );
  }
  return (
    <>
      <View style={[styles.finder, { backgroundColor: colors.neutralSubtle }]}>
        {permission?.granted ? (
          <CameraView
            facing="back"
            barcodeScannerSettings={SETTINGS}
            onBarcodeScanned={({ data }) => onCode(data)}
            onMountError={() => setHasFailed(true)}
            style={StyleSheet.absoluteFill}
          />
        ) : null}
        <View style={[styles.frame, { borderColor: colors.primaryOnSurface }]} />
      </View>
      {children}
    </>
  );
}

const styles = StyleSheet.create({
  finder: {
    height: 260,
    borderRadius: KIT_RADIUS.card,
    overflow: 'hidden',
    alignItems: 'center',
    justifyContent: 'center',
  },
  frame: { width: '80%', height: '55%', borderWidth: 2, borderRadius: KIT_RADIUS.control, pointerEvents: 'none' },
});
