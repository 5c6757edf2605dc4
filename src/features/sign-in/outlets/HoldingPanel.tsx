import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';
import { leaveSession } from '@/components/account/sign-out';
import type { IconName } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { Banner, Button } from '@/components/kit';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { CentredPanel } from './CentredPanel';
import type { RepeatedCheck } from './use-repeated-check';

interface HoldingPanelProps {
  icon: IconName;
  title: string;
  text: string;
  wait: RepeatedCheck;
  /** What the person can do meanwhile. */
  next?: { title: string; onPress(): void };
  children?: ReactNode;
}

const CHECK_FAILED = 'That could not be checked. Is this device online?';

/** For somebody who has to wait for another person. It looks again by itself, and nobody is locked in. */
export function HoldingPanel({ icon, title, text, wait, next, children }: HoldingPanelProps) {
  const colors = useThemeColor();
  return (
    <CentredPanel icon={icon} title={title}>
      <Text style={[styles.text, { color: colors.neutral }]}>{text}</Text>
      {wait.hasFailed ? <Banner tone="warning">{CHECK_FAILED}</Banner> : null}
      {next ? <Button size="lg" {...next} style={styles.action} /> : null}
      <Button
        size="lg"
        variant={next ? 'outline' : 'primary'}
        title="Check again"
        loading={wait.isChecking}
        onPress={wait.check}
        style={styles.action}
      />
      {children}
      <Button variant="ghost" title="Sign out" onPress={() => void leaveSession()} />
    </CentredPanel>
  );
}

const styles = StyleSheet.create({
  text: { fontSize: FONT_SIZE.md, fontWeight: '400', lineHeight: 24, textAlign: 'center' },
  action: { minWidth: 220, marginTop: 12 },
});
