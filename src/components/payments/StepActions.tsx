import type { Ref } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Button, type ButtonVariant } from '@/components/kit';
import { useThemeColor } from '@/theme/theme-store';

interface StepActionsProps {
  title: string;
  onPress(): void;
  onBack(): void;
  isBusy: boolean;
  /** Also while it is busy, where leaving breaks nothing off. */
  canGoBack?: boolean;
  disabled?: boolean;
  variant?: ButtonVariant;
  /** Reaches the main button. */
  ref?: Ref<View>;
}

/** The foot of a payment step: a small way back, and the one thing to do. */
export function StepActions({ title, onPress, onBack, isBusy, disabled, variant, ref, ...props }: StepActionsProps) {
  const { canGoBack = !isBusy } = props;
  const colors = useThemeColor();
  return (
    <View style={styles.row}>
      <Button
        variant="secondary"
        size="lg"
        accessibilityLabel="Back"
        disabled={!canGoBack}
        onPress={onBack}
        icon={<Icon name="arrow-back" size={22} color={colors.neutralStrong} />}
        style={styles.back}
      />
      <Button
        ref={ref}
        variant={variant}
        size="lg"
        title={title}
        loading={isBusy}
        disabled={disabled}
        onPress={onPress}
        style={styles.main}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: 12 },
  back: { width: 52, paddingHorizontal: 0 },
  main: { flex: 1, paddingHorizontal: 8 },
});
