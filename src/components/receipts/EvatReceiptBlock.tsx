/*
 * Shows the fiscal stamp of a receipt: its lines and QR code, or a notice that it is pending. A
 * view with a preview toggle can be flipped between both looks, by pressing the code or the hint
 * below it. The chosen look is local state of `Panel`, and the key given by `EvatReceiptBlock`
 * resets it when the stamp changes.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import {
  EVAT_PREVIEW_PENDING_HINT,
  EVAT_PREVIEW_QR_HINT,
  type EvatReceiptView,
  nextSimulatorPreviewDisplay,
  type SimulatorPreviewDisplay,
  splitEvatLine,
} from '@/lib/fiscal/receipt-view';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { EvatQrCode } from './EvatQrCode';

export function EvatReceiptBlock({ view }: { view: EvatReceiptView }) {
  if (view.kind === 'off') return null;
  // Another stamp starts on its QR look again.
  return <Panel key={`${view.kind} ${view.previewToggle} ${view.qrPayload}`} view={view} />;
}

function Panel({ view }: { view: EvatReceiptView }) {
  const colors = useThemeColor();
  const [display, setDisplay] = useState<SimulatorPreviewDisplay>('qr');
  // The function is passed as a state updater, so it receives the current look and returns the
  // next. Without a toggle `flip` is undefined, which also turns the QR code from a button into an
  // image.
  const flip = view.previewToggle ? () => setDisplay(nextSimulatorPreviewDisplay) : undefined;
  // A view that is pending itself stays so however often it is flipped; only for other views does
  // `display` decide.
  const isPending = view.kind === 'pending' || display === 'pending';
  const hint = isPending ? EVAT_PREVIEW_PENDING_HINT : EVAT_PREVIEW_QR_HINT;
  const banner = (text: string | null) =>
    text && <Text style={[styles.banner, { color: colors.warningStrong }]}>{text}</Text>;
  // Pending hides both the lines and the code. The pending banner then moves into the flip button,
  // so that it can be pressed and is read out together with the hint. Without a toggle it stands
  // alone, in whatever look, if the view has one.
  return (
    <View style={[styles.panel, { borderColor: colors.surfaceBorder, backgroundColor: colors.surfaceMuted }]}>
      {banner(view.simulatorBanner)}
      {isPending ? null : <StampLines lines={view.blockLines} />}
      {!isPending && view.qrPayload ? (
        <EvatQrCode payload={view.qrPayload} onPress={flip} accessibilityHint={hint} />
      ) : null}
      {flip ? (
        <Pressable
          role="button"
          accessibilityLabel={isPending ? `${view.pendingBanner}. ${hint}` : hint}
          onPress={flip}
          style={styles.flip}
        >
          {isPending ? banner(view.pendingBanner) : null}
          <Text style={[styles.hint, { color: colors.neutral }]}>{hint}</Text>
        </Pressable>
      ) : (
        banner(view.pendingBanner)
      )}
    </View>
  );
}

/** A value that doesn't fit beside its label moves under it whole. */
function StampLines({ lines }: { lines: readonly string[] }) {
  const colors = useThemeColor();
  // A line without a value is taken as a title and centred. The label serves as the key, so the
  // labels within one stamp have to differ.
  return lines.map(splitEvatLine).map(([label, value]) => (
    <View key={label} style={[styles.line, !value && styles.title]}>
      <Text style={[styles.fixed, { color: colors.neutral }]}>{label}</Text>
      {value ? (
        <Text selectable style={[styles.fixed, styles.value, { color: colors.neutralStrong }]}>
          {value}
        </Text>
      ) : null}
    </View>
  ));
}

const styles = StyleSheet.create({
  panel: { gap: 4, padding: 12, borderRadius: 10, borderWidth: StyleSheet.hairlineWidth },
  banner: { fontSize: FONT_SIZE.sm, fontWeight: '700', textAlign: 'center' },
  flip: { justifyContent: 'center', gap: 4, minHeight: 44 },
  hint: { fontSize: FONT_SIZE.sm, fontWeight: '600', textAlign: 'center' },
  line: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 12 },
  title: { justifyContent: 'center', paddingVertical: 4 },
  fixed: { fontFamily: 'Courier New', fontSize: FONT_SIZE.sm, lineHeight: 16 },
  value: { flexGrow: 1, flexShrink: 1, textAlign: 'right' },
});
