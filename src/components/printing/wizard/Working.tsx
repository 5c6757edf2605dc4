/*
 * Shows a spinner beside a line of text while something runs, marked as a status, with the spinner
 * itself hidden from screen readers.
 */
import { ActivityIndicator, View } from 'react-native';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout } from '../parts';

export function Working({ children }: { children: string }) {
  return (
    <View role="status" style={[layout.row, { minHeight: TOUCH_TARGET }]}>
      <ActivityIndicator aria-hidden color={useThemeColor().primary} />
      <Hint>{children}</Hint>
    </View>
  );
}
