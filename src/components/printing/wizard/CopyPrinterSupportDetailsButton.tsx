/*
 * Copies the printer diagnostics for support and shows the outcome in the button's own label for a
 * few seconds. One state picks the label, the icon and the color, and a second one marks a copy in
 * progress. The compact and the card variant share all of this and differ in their looks.
 */
import { useEffect, useState } from 'react';
import { ActivityIndicator, type StyleProp, View, type ViewStyle } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Button, Card } from '@/components/kit';
import { copyPrinterDiagForSupport } from '@/services/printing/printers/diagnostics';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, Label, layout } from '../parts';

const LABELS = {
  idle: 'Copy details for support',
  copied: 'Copied — paste to support',
  empty: 'Copied (try setup first for more detail)',
  error: 'Could not copy — try again',
};
const SPOKEN = 'Copy printer details for support';
/**
 * In milliseconds, so an answer stays for 3.5 seconds.
 */
const ANSWER_SHOWN_MS = 3500;

export function CopyPrinterSupportDetailsButton({
  variant = 'card',
  style,
}: {
  variant?: 'card' | 'compact';
  style?: StyleProp<ViewStyle>;
}) {
  const colors = useThemeColor();
  const [state, setState] = useState<keyof typeof LABELS>('idle');
  const [busy, setBusy] = useState(false);
  useEffect(() => {
    // Idle needs no timer; without this the timer would be set again for nothing after each return
    // to idle.
    if (state === 'idle') return;
    const timer = setTimeout(() => setState('idle'), ANSWER_SHOWN_MS);
    // Clears the timer when the answer changes or the button goes away, so an old timer cannot cut
    // a newer answer short.
    return () => clearTimeout(timer);
  }, [state]);

  const copy = async () => {
    // The card stays pressable while it shows its spinner, so a second press is dropped here.
    if (busy) return;
    setBusy(true);
    const { ok, empty } = await copyPrinterDiagForSupport();
    // An empty copy still counts as done, but gets a label that advises trying the setup first.
    setState(ok ? (empty ? 'empty' : 'copied') : 'error');
    setBusy(false);
  };

  const color = state === 'copied' ? colors.success : state === 'error' ? colors.danger : colors.neutral;
  const icon = <Icon name={state === 'copied' ? 'checkmark' : 'copy-outline'} size={20} color={color} />;
  if (variant === 'compact') {
    return (
      <Button variant="ghost" accessibilityLabel={SPOKEN} icon={icon} loading={busy} onPress={copy} style={style}>
        <Label color={color}>{LABELS[state]}</Label>
      </Button>
    );
  }
  return (
    <Card accessibilityLabel={SPOKEN} onPress={copy} style={[layout.row, style]}>
      {busy ? <ActivityIndicator color={colors.primary} /> : icon}
      <View style={layout.fill}>
        <Label>{LABELS[state]}</Label>
        <Hint>Copies a short technical summary (no receipt data) you can paste in WhatsApp or email.</Hint>
      </View>
    </Card>
  );
}
