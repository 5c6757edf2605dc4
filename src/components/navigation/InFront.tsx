import { useIsFocused } from 'expo-router';
import type { ReactNode } from 'react';
import { InFrontContext, useIsInFront } from '@/components/data/in-front';

function InFront({ children }: { children: ReactNode }) {
  const isNavigatorInFront = useIsInFront();
  const isFocused = useIsFocused();
  return <InFrontContext value={isNavigatorInFront && isFocused}>{children}</InFrontContext>;
}

/** A navigator's `screenLayout`: tells each screen whether it is the one in sight. */
export const withInFront = ({ children }: { children: ReactNode }) => <InFront>{children}</InFront>;
