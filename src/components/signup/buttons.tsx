/*
 * Puts the sign-up's look on the kit's Button: a full-width button, and a small centred ghost one
 * that reads like a link. Presses, disabled and loading are handed on as they come.
 */
import { StyleSheet } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { useThemeColor } from '@/theme/theme-store';

interface SignupButtonProps {
  label: string;
  onPress?: () => void;
  disabled?: boolean;
  loading?: boolean;
}

export function SignupPrimaryButton({
  label,
  variant = 'primary',
  ...button
}: SignupButtonProps & { variant?: 'primary' | 'secondary' | 'ghost' }) {
  // Only primary is large; secondary and ghost take the medium size.
  return <Button fullWidth size={variant === 'primary' ? 'lg' : 'md'} variant={variant} title={label} {...button} />;
}

/**
 * The words are a child, not a title, so they can shrink, wrap and stay centred.
 */
export function SignupLinkButton({ label, icon, ...button }: SignupButtonProps & { icon?: IconName }) {
  const colors = useThemeColor();
  return (
    <Button
      variant="ghost"
      size="sm"
      accessibilityLabel={label}
      icon={icon ? <Icon name={icon} size={16} color={colors.primary} /> : null}
      style={styles.link}
      {...button}
    >
      <AppText variant="sm" weight="semiBold" style={[styles.words, { color: colors.primary }]}>
        {label}
      </AppText>
    </Button>
  );
}

const styles = StyleSheet.create({
  link: { alignSelf: 'center', paddingHorizontal: 4 },
  words: { flexShrink: 1, textAlign: 'center' },
});
