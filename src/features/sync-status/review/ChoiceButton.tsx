/*
 * Draws one way out of a review as a two-line button, its label over a hint on what follows. The
 * caller settles which choice it stands for and what a press does; here the flags only set the
 * look and the loading state.
 */
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { useThemeColor } from '@/theme/theme-store';
import type { ReviewChoice } from './explain';

interface ChoiceButtonProps {
  choice: ReviewChoice;
  isPrimary: boolean;
  isBusy: boolean;
  onPress(): void;
}

/** A way out, over what it leads to. */
export function ChoiceButton({ choice: { label, hint }, isPrimary, isBusy, onPress }: ChoiceButtonProps) {
  const colors = useThemeColor();
  // The ink turns on the same flag as the button's variant, so the two have to change together.
  const ink = { color: isPrimary ? colors.primaryOnSurface : colors.neutralStrong };
  return (
    <Button
      variant={isPrimary ? 'primary' : 'secondary'}
      accessibilityLabel={`${label}. ${hint}`}
      loading={isBusy}
      onPress={onPress}
      style={styles.button}
    >
      <View style={styles.words}>
        <AppText weight="semiBold" style={[styles.text, ink]}>
          {label}
        </AppText>
        <AppText variant="sm" style={[styles.text, ink]}>
          {hint}
        </AppText>
      </View>
    </Button>
  );
}

/**
 * In a wrapping row each button asks for 240 and grows to fill its line. With the gap of 8 that
 * ReviewCard sets, two stand side by side from a width of 488 and stack below it.
 */
const styles = StyleSheet.create({
  button: { flexGrow: 1, flexShrink: 1, flexBasis: 240 },
  words: { flexShrink: 1, paddingVertical: 4 },
  text: { textAlign: 'center' },
});
