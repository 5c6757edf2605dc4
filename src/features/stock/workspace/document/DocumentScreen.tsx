import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Banner, EmptyState } from '@/components/kit';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useNetworkStatus } from '@/components/status/use-network-status';
import type { Can } from '@/services/stock/workspace';
import { useThemeColor } from '@/theme/theme-store';
import { StockloomScreen } from '../StockloomScreen';

const WIDEST = 1100;

interface Props {
  title: string;
  subtitle?: string;
  headerActionsEnd?: ReactNode;
  isAllowed(can: Can): boolean;
  deniedText: string;
  /** Said before anything is typed. */
  offlineText?: string;
  /** Stays in view under the document. */
  footer: ReactNode;
  children: ReactNode;
}

/** The frame of a document that the server posts. */
export function DocumentScreen({ isAllowed, deniedText, offlineText, footer, children, ...head }: Props) {
  const colors = useThemeColor();
  const { can, loading } = usePermission();
  const { isOnline } = useNetworkStatus();
  const paddingBottom = useTabBarSafePadding(12);
  if (!isAllowed(can)) {
    return (
      <StockloomScreen title={head.title} loading={loading}>
        <EmptyState icon="lock-closed-outline" title={deniedText} description="Ask a manager for access." />
      </StockloomScreen>
    );
  }
  const offline = (
    <Banner tone="warning" title={offlineText}>
      You are offline. What you type here stays while this screen is open.
    </Banner>
  );
  return (
    <StockloomScreen
      {...head}
      scrollable={false}
      banner={offlineText && !isOnline ? offline : null}
      bodyStyle={styles.body}
    >
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.document}>
        {children}
      </ScrollView>
      <View
        style={[styles.footer, { paddingBottom, backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]}
      >
        <View style={styles.width}>{footer}</View>
      </View>
    </StockloomScreen>
  );
}

const styles = StyleSheet.create({
  body: { gap: 0, paddingHorizontal: 0 },
  document: { gap: 12, maxWidth: WIDEST + 32, paddingHorizontal: 16, paddingBottom: 16 },
  footer: { paddingTop: 12, paddingHorizontal: 16, borderTopWidth: 1 },
  width: { maxWidth: WIDEST },
});
