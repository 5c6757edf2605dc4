/*
 * Offers a real account, a demo or a way back in one sheet. It keeps no state: each choice is
 * passed straight to a handler from the caller, which also owns `visible`.
 */
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Button, Sheet } from '@/components/kit';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/**
 * None of the handlers is followed by a close in here, so the caller has to set `visible` to false
 * after a choice.
 */
interface DemoSignupModalProps {
  visible: boolean;
  onEnterDemo: () => void;
  onNormalSignup: () => void;
  onCancel: () => void;
}

/**
 * Closing the sheet and pressing Cancel both end in onCancel, so the caller has one way out to
 * handle.
 */
export function DemoSignupModal({ visible, onEnterDemo, onNormalSignup, onCancel }: DemoSignupModalProps) {
  const colors = useThemeColor();
  return (
    <Sheet visible={visible} onClose={onCancel} title="Create an account">
      <View style={styles.choices}>
        <Text style={[styles.text, { color: colors.neutral }]}>
          Set up your own business, or look at each step first with made-up answers.
        </Text>
        <Button fullWidth size="lg" title="Create my account" onPress={onNormalSignup} />
        <Button fullWidth size="lg" variant="secondary" title="Look around with a demo" onPress={onEnterDemo} />
        <Button fullWidth variant="ghost" title="Cancel" onPress={onCancel} />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  choices: { gap: 12 },
  text: { fontSize: FONT_SIZE.md, fontWeight: '400', lineHeight: 22, marginBottom: 4 },
});
