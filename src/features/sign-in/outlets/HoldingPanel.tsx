import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';
import type { IconName } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { Banner, Button } from '@/components/kit';
import { signOutAndLeave } from '@/services/session/unauthenticated-landing';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { CentredPanel } from './CentredPanel';
import type { RepeatedCheck } from './use-repeated-check';

interface HoldingPanelProps {
  icon: IconName;
  title: string;
  text: string;
  wait: RepeatedCheck;
  children?: ReactNode;
}

const CHECK_FAILED = 'That could not be checked. Is this device online?';

/** For somebody who has to wait for another person. It looks again by itself, and nobody is locked in. */
export function HoldingPanel({ icon, title, text, wait, children }: HoldingPanelProps) {
  const colors = useThemeColor();
  return (
    <CentredPanel icon={icon} title={title}>
      <Text style={[styles.text, { color: colors.neutral }]}>{text}</Text>
      {wait.hasFailed ? <Banner tone="warning">{CHECK_FAILED}</Banner> : null}
      <Button size="lg" title="Check again" loading={wait.isChecking} onPress={wait.check} style={styles.check} />
      {children}
      <Button variant="ghost" title="Sign out" onPress={() => void signOutAndLeave()} />
    </CentredPanel>
  );
}

const styles = StyleSheet.create({
  text: { fontSize: FONT_SIZE.md, fontWeight: '400', lineHeight: 24, textAlign: 'center' },
  check: { minWidth: 220, marginTop: 12 },
});
