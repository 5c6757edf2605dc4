import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Button, Card, KIT_RADIUS } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { Overlay } from '@/components/overlays/Overlay';
import { copyText } from '@/platform/clipboard';
import { ELEVATION } from '@/theme/elevation';
import { useThemeColor } from '@/theme/theme-store';

const COPY_STATES = {
  idle: { text: 'Copy ticket', icon: 'copy-outline', color: 'primary' },
  copied: { text: 'Copied', icon: 'checkmark', color: 'success' },
  error: { text: 'Could not copy — try again', icon: 'copy-outline', color: 'danger' },
} as const;

function bodyOf(sent: boolean, ticket?: string): string {
  if (!sent) {
    return 'Saved on this device. We will send it when you are online. A ticket number will appear after it uploads.';
  }
  return ticket
    ? 'Give this ticket number to support if they ask. Keep a copy before you close this screen.'
    : 'Support received the diagnostics snapshot for this device and store.';
}

interface DiagnosticReportSuccessViewProps {
  outcome: { sent: boolean; ticket: string | null };
  onDone(): void;
}

/** A tap beside it doesn't close it: the ticket's number is shown only here. */
export function DiagnosticReportSuccessView({ outcome, onDone }: DiagnosticReportSuccessViewProps) {
  const colors = useThemeColor();
  const ticket = outcome.ticket?.trim();
  const title = outcome.sent ? 'Report sent' : 'Report saved';
  const body = bodyOf(outcome.sent, ticket);
  return (
    <Overlay
      onDismiss={onDone}
      label={`${title}. ${ticket || body}`}
      style={[styles.layer, { backgroundColor: colors.backdropOverlay }]}
    >
      <View style={[styles.card, { backgroundColor: colors.surface }]}>
        <View style={[styles.badge, { backgroundColor: colors.successSurface }]}>
          <Icon name="checkmark-circle" size={36} color={colors.success} />
        </View>
        <Label role="heading" variant="lg" weight="bold" style={styles.centred}>
          {title}
        </Label>
        <Hint style={styles.centred}>{body}</Hint>
        {ticket ? <Ticket ticket={ticket} /> : null}
        <Button title="Done" fullWidth onPress={onDone} />
      </View>
    </Overlay>
  );
}

function Ticket({ ticket }: { ticket: string }) {
  const colors = useThemeColor();
  const [state, setState] = useState<keyof typeof COPY_STATES>('idle');
  const copy = async () => setState((await copyText(ticket)) ? 'copied' : 'error');
  const { text, icon, color } = COPY_STATES[state];
  return (
    <>
      <Card accessibilityLabel={`Ticket ${ticket}. Tap to copy`} onPress={copy}>
        <Hint uppercase style={styles.centred}>
          Ticket
        </Hint>
        <Label selectable variant="xl" weight="bold" style={styles.centred}>
          {ticket}
        </Label>
      </Card>
      <Button
        variant="ghost"
        title={text}
        accessibilityLabel="Copy ticket number"
        icon={<Icon name={icon} size={18} color={colors[color]} />}
        onPress={copy}
      />
    </>
  );
}

const styles = StyleSheet.create({
  layer: { alignItems: 'center', justifyContent: 'center', padding: 16 },
  card: {
    width: '100%',
    maxWidth: 400,
    gap: 12,
    padding: 20,
    borderRadius: KIT_RADIUS.sheet,
    boxShadow: ELEVATION.dialog,
  },
  badge: { alignSelf: 'center', padding: 12, borderRadius: KIT_RADIUS.pill },
  centred: { textAlign: 'center' },
});
