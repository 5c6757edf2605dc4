import { StyleSheet, View } from 'react-native';
import { Button, type ButtonProps } from './Button';

/** The foot of a sheet: the way out, and beside it what the sheet is for. Neither is pressed while that is at work. */
export function SheetActions({ onCancel, ...action }: ButtonProps & { onCancel(): void }) {
  return (
    <View style={styles.row}>
      <Button title="Cancel" variant="outline" disabled={action.loading} onPress={onCancel} style={styles.half} />
      <Button {...action} style={styles.half} />
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 12, marginTop: 16 },
  half: { flexGrow: 1, flexBasis: 120 },
});
