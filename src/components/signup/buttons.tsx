import { Button } from '@/components/kit';

interface SignupButtonProps {
  label: string;
  onPress?: () => void;
  disabled?: boolean;
}

interface SignupPrimaryButtonProps extends SignupButtonProps {
  loading?: boolean;
  variant?: 'primary' | 'secondary' | 'ghost';
}

export function SignupPrimaryButton({ label, variant = 'primary', ...button }: SignupPrimaryButtonProps) {
  return <Button fullWidth size={variant === 'primary' ? 'lg' : 'md'} variant={variant} title={label} {...button} />;
}

export function SignupLinkButton({ label, ...button }: SignupButtonProps) {
  return <Button variant="ghost" title={label} {...button} />;
}
