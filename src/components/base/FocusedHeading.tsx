import { type ReactNode, useEffect, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { restoreDroppedFocus } from '@/platform/screen/focus';

/**
 * The heading of a step that takes another's place. The button that led here has gone, and the focus with it: unless a
 * field takes it, it comes here, and the heading is read out.
 */
export function FocusedHeading({ level = 2, children }: { level?: number; children: ReactNode }) {
  const heading = useRef<View>(null);
  useEffect(() => restoreDroppedFocus(heading.current), []);
  return (
    <View ref={heading} tabIndex={-1} role="heading" aria-level={level} style={styles.heading}>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({ heading: { outlineWidth: 0 } });
