import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Button, Sheet } from '@/components/kit';
import {
  STILL_AT_STOP_BODY,
  STILL_AT_STOP_CONTINUE,
  STILL_AT_STOP_END,
  STILL_AT_STOP_TITLE,
} from '@/lib/field/still-at-stop';
import { useThemeColor } from '@/theme/theme-store';

interface StillAtStopPromptProps {
  visible: boolean;
  onContinue(): void;
  onEndVisit(): void;
}

export function StillAtStopPrompt({ visible, onContinue, onEndVisit }: StillAtStopPromptProps) {
  const colors = useThemeColor();
  return (
    <Sheet visible={visible} title={STILL_AT_STOP_TITLE} onClose={onContinue}>
      <AppText style={{ color: colors.neutral }}>{STILL_AT_STOP_BODY}</AppText>
      <View style={styles.actions}>
        <Button title={STILL_AT_STOP_CONTINUE} onPress={onContinue} />
        <Button title={STILL_AT_STOP_END} variant="outline" onPress={onEndVisit} />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ actions: { gap: 8, marginTop: 16 } });
