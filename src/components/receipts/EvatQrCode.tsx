/*
 * Draws a payload as a QR code in a white frame. With `onPress` the frame is a button, without it
 * a plain image for screen readers.
 */
import { StyleSheet, View } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { Pressable } from '@/components/base/Pressable';
import { qrDrawing } from '@/lib/printing/qr-image';

/** Black on white in every theme, or cameras can't read it. */
const INK = '#000000';
const PAPER = '#FFFFFF';
const LABEL = 'EVAT QR';

interface EvatQrCodeProps {
  payload: string;
  size?: number;
  onPress?: () => void;
  accessibilityHint?: string;
}

export function EvatQrCode({ payload, size = 140, onPress, accessibilityHint }: EvatQrCodeProps) {
  // The path is measured in modules and the `viewBox` scales it: 25 modules at size 140 are 5.6
  // units each, whatever the payload's length.
  const { modules, path } = qrDrawing(payload);
  const code = (
    <Svg width={size} height={size} viewBox={`0 0 ${modules} ${modules}`}>
      <Path d={path} fill={INK} />
    </Svg>
  );
  return onPress ? (
    <Pressable
      role="button"
      accessibilityLabel={LABEL}
      accessibilityHint={accessibilityHint}
      onPress={onPress}
      style={styles.frame}
    >
      {code}
    </Pressable>
  ) : (
    <View accessible role="img" accessibilityLabel={LABEL} style={styles.frame}>
      {code}
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { alignSelf: 'center', marginTop: 8, padding: 12, borderRadius: 8, backgroundColor: PAPER },
});
