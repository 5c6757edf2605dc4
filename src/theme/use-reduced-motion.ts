/*
 * Tells a component whether the system asks for reduced motion: false at first, then the queried
 * answer, then each change while mounted.
 */
import { useEffect, useState } from 'react';
import { AccessibilityInfo } from 'react-native';

export function usePrefersReducedMotion(): boolean {
  const [isReduced, setIsReduced] = useState(false);
  useEffect(() => {
    // The query cannot be cancelled, so this flag discards an answer that comes after unmounting.
    let isMounted = true;
    AccessibilityInfo.isReduceMotionEnabled().then(
      (answer) => {
        if (isMounted) setIsReduced(answer);
      },
      () => {
        // Unknown: motion is short.
      },
    );
    const subscription = AccessibilityInfo.addEventListener('reduceMotionChanged', setIsReduced);
    return () => {
      isMounted = false;
      subscription?.remove();
    };
  }, []);
  return isReduced;
}
