/*
 * Frames a single decision in a sheet: a note, the caller's choices, and a footer to cancel or
 * confirm. It keeps no state and is visible whenever it is mounted, so the caller opens and closes
 * it by drawing it or not.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button, Sheet } from '@/components/kit';
import { OrderText } from './OrderText';

export interface ConfirmSheetProps {
  title: string;
  subtitle: string;
  confirmLabel: string;
  /**
   * While true, Cancel is disabled and the sheet's own closing is ignored.
   */
  busy: boolean;
  /**
   * Holds back only the confirm button; the way out stays open.
   */
  disabled?: boolean;
  onConfirm(): void;
  onClose(): void;
  children: ReactNode;
}

/** One step on some orders: what it will do, what there is to choose, and the way on or out. */
export function ConfirmSheet({
  title,
  subtitle,
  confirmLabel,
  busy,
  disabled,
  onConfirm,
  onClose,
  children,
}: ConfirmSheetProps) {
  const buttons = (
    <View style={styles.buttons}>
      <Button title="Cancel" variant="secondary" disabled={busy} onPress={onClose} />
      <Button title={confirmLabel} loading={busy} disabled={disabled} onPress={onConfirm} style={styles.grow} />
    </View>
  );
  return (
    <Sheet visible scroll title={title} onClose={() => busy || onClose()} footer={buttons}>
      <View style={styles.body}>
        <OrderText as="note">{subtitle}</OrderText>
        {children}
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  body: { gap: 12, paddingBottom: 12 },
  buttons: { flexDirection: 'row', gap: 8 },
  grow: { flex: 1 },
});
