/*
 * Wraps the kit's Button twice, passing `label` as its title and `fill` as full width; while
 * loading, the primary one is read out as "Saving…" though its title stays.
 */
import { Button } from '@/components/kit';

interface Props {
  label: string;
  onPress(): void;
  disabled?: boolean;
  fill?: boolean;
}

export function PrimaryButton({ label, fill, loading, ...button }: Props & { loading?: boolean }) {
  return (
    <Button
      {...button}
      title={label}
      size="lg"
      fullWidth={fill}
      loading={loading}
      accessibilityLabel={loading ? 'Saving…' : label}
    />
  );
}

export function GhostButton({ label, fill, ...button }: Props) {
  return <Button {...button} title={label} variant="outline" fullWidth={fill} />;
}
