import type { ReactNode } from 'react';
import { AppText } from '@/components/base/Text';
import { useThemeColor } from '@/theme/theme-store';

/** A quiet line of explanation. Nothing without words. */
export function Note({ children }: { children: ReactNode }) {
  const colors = useThemeColor();
  return children ? (
    <AppText variant="sm" style={{ color: colors.neutral }}>
      {children}
    </AppText>
  ) : null;
}
