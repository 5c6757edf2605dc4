/*
 * Lays out the common frame of a wizard stage: a level-two heading with an optional hint close
 * beneath it, then the stage's own content.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Hint } from '@/components/kit/Words';
import { useThemeColor } from '@/theme/theme-store';

interface StagePageProps {
  title: string;
  /** What the stage is for, in a sentence. */
  hint?: string;
  children?: ReactNode;
}

/**
 * An empty hint counts as none, so no blank line is drawn under the title.
 */
export function StagePage({ title, hint, children }: StagePageProps) {
  const colors = useThemeColor();
  return (
    <View style={styles.page}>
      <View style={styles.head}>
        <AppText role="heading" aria-level={2} variant="lg" weight="bold" style={{ color: colors.neutralStrong }}>
          {title}
        </AppText>
        {hint ? <Hint>{hint}</Hint> : null}
      </View>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({ page: { gap: 16 }, head: { gap: 4 } });
