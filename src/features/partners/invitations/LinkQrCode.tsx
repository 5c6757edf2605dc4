/*
 * Draws a text as a QR code: a single SVG path on a padded white card.
 */
import { StyleSheet, View } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { qrDrawing } from '@/lib/printing/qr-image';

/** Black on white in every theme, or cameras can't read it. */
const INK = '#000000';
const PAPER = '#FFFFFF';

export function LinkQrCode({ value, size = 180 }: { value: string; size?: number }) {
  // The view box is `modules` units wide, so `size` merely scales the drawing: 25 modules at size
  // 220 make each 8.8 wide.
  const { modules, path } = qrDrawing(value);
  return (
    <View accessible role="img" accessibilityLabel="Invitation QR code" style={styles.paper}>
      <Svg width={size} height={size} viewBox={`0 0 ${modules} ${modules}`}>
        <Path d={path} fill={INK} />
      </Svg>
    </View>
  );
}

const styles = StyleSheet.create({
  paper: { alignSelf: 'center', padding: 8, borderRadius: 12, backgroundColor: PAPER },
});
