/*
 * Draws the footer of a sheet: a Cancel button and, when a confirm title is given, a button of
 * equal width beside it.
 */
import { StyleSheet, View } from 'react-native';
import { Button } from '@/components/kit';

interface SheetButtonsProps {
  /** Without it there is only the way out. */
  confirm?: string;
  accessibilityLabel?: string;
  variant?: 'primary' | 'secondary' | 'danger';
  busy?: boolean;
  disabled?: boolean;
  onCancel(): void;
  onConfirm(): void;
}

/**
 * The props left in `button` reach the confirm button only, so `disabled` never blocks Cancel;
 * `busy` does.
 */
export function SheetButtons({ confirm, busy, onCancel, onConfirm, ...button }: SheetButtonsProps) {
  return (
    <View style={styles.row}>
      <Button title="Cancel" variant="secondary" disabled={busy} onPress={onCancel} style={styles.button} />
      {confirm ? <Button {...button} title={confirm} loading={busy} onPress={onConfirm} style={styles.button} /> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: 8, marginTop: 16 },
  button: { flex: 1 },
});
