import type { ReactNode } from 'react';
import { AppText } from '@/components/base/Text';
import { useThemeColor } from '@/theme/theme-store';

interface SectionHeadingProps {
  children: ReactNode;
  /** Inside the card that it names; without, it stands over one. */
  inCard?: boolean;
  level?: 2 | 3;
}

/** What a part of a page is about. */
export function SectionHeading({ children, inCard = false, level = 2 }: SectionHeadingProps) {
  const colors = useThemeColor();
  return (
    <AppText
      role="heading"
      aria-level={level}
      variant={inCard ? 'md' : 'sm'}
      weight={inCard ? 'bold' : 'semiBold'}
      uppercase={!inCard}
      style={{ color: inCard ? colors.neutralStrong : colors.neutral }}
    >
      {children}
    </AppText>
  );
}
