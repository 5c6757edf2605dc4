/*
 * Draws a bar with one line of text on the left and the caller's buttons on the right. It decides
 * nothing about the buttons: the page passes them as children, along with the words to show.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { demoHub } from '@/components/organisation/form';
import { useToastAbove } from '@/components/overlays/use-toast-above';
import { useResolvedBottomSafeInset } from '@/theme/safe-area';

interface FootBarProps {
  /** How things stand. */
  state?: string | null;
  /** What keeps somebody from going on. */
  problem?: string | null;
  maxWidth?: number;
  children: ReactNode;
}

/** Stays in view under a page about an outlet, with its buttons. */
export function FootBar({ state, problem, maxWidth = demoHub.maxWidth, children }: FootBarProps) {
  const bar = useToastAbove();
  const paddingBottom = useResolvedBottomSafeInset();
  // The inset replaces the usual padding instead of adding to it: an inset of 0 gives 12, one of
  // 34 gives 34. A problem takes the place of the state and is announced as an alert; a null or
  // empty problem falls back to the state.
  return (
    <View ref={bar} style={[styles.bar, { paddingBottom: Math.max(12, paddingBottom) }]}>
      <View style={[styles.content, { maxWidth }]}>
        <Text role={problem ? 'alert' : undefined} style={[styles.state, problem && styles.problem]}>
          {problem || state}
        </Text>
        {children}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { borderTopWidth: 1, borderColor: demoHub.slate200, backgroundColor: demoHub.white, paddingTop: 12 },
  content: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    width: '100%',
    alignSelf: 'center',
    paddingHorizontal: 16,
  },
  state: { flex: 1, fontSize: 13, fontWeight: '500', color: demoHub.slate600 },
  problem: { fontWeight: '600', color: demoHub.amber800 },
});
