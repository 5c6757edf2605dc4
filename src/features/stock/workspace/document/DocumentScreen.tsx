import { type ReactNode, useEffect, useRef } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Banner, EmptyState } from '@/components/kit';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useToastAbove } from '@/components/overlays/use-toast-above';
import type { PageHeaderAction } from '@/components/report';
import { useNetworkStatus } from '@/components/status/use-network-status';
import type { Can } from '@/services/stock/workspace';
import { useIsLowWindow } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { StockloomScreen } from '../StockloomScreen';
import { DOCUMENT_WIDTH } from '../styles';

interface Props {
  title: string;
  subtitle?: string;
  actions?: readonly PageHeaderAction[];
  headerActionsEnd?: ReactNode;
  isAllowed(can: Can): boolean;
  deniedText: string;
  /** Said before anything is typed. */
  offlineText?: string;
  /** Names what is said at the top of the document, which then comes into view. */
  news?: string;
  /** What is typed during a save would be neither sent nor kept. */
  isSaving?: boolean;
  /** What was typed before is still being read. */
  isLoading?: boolean;
  /** What is typed goes with the page. */
  isLost?: boolean;
  banner?: ReactNode;
  /** Only while there is something to discard. */
  onDiscard?: (() => void) | false;
  /** Stays in view under the document, where there is room for both. */
  footer?: ReactNode;
  /** In place of children, for a document that grows long. It ends with what it is given. */
  list?: (end: ReactNode) => ReactNode;
  children?: ReactNode;
}

/** The frame of a document that the server posts. */
export function DocumentScreen({
  isAllowed,
  deniedText,
  offlineText,
  news,
  isSaving,
  isLoading,
  isLost,
  banner,
  onDiscard,
  actions = [],
  footer,
  list,
  children,
  ...head
}: Props) {
  const colors = useThemeColor();
  const { can, loading } = usePermission();
  const { isOnline } = useNetworkStatus();
  const paddingBottom = useTabBarSafePadding(12);
  const bar = useToastAbove();
  const isLow = useIsLowWindow();
  const scroller = useRef<ScrollView>(null);
  useEffect(() => {
    if (news) scroller.current?.scrollTo({ y: 0, animated: false });
  }, [news]);
  if (!isAllowed(can)) {
    return (
      <StockloomScreen title={head.title} loading={loading}>
        <EmptyState icon="lock-closed-outline" title={deniedText} description="Ask a manager for access." />
      </StockloomScreen>
    );
  }
  const offline = (
    <Banner tone="warning" title={offlineText}>
      {isLost ? 'You are offline.' : 'You are offline. What you type here stays until you can post it.'}
    </Banner>
  );
  const end = isLow && footer ? <View style={{ paddingBottom }}>{footer}</View> : null;
  const discard = { key: 'discard', label: 'Discard', icon: 'trash-outline', disabled: isSaving } as const;
  return (
    <StockloomScreen
      {...head}
      actions={onDiscard ? [...actions, { ...discard, onPress: onDiscard }] : actions}
      loading={isLoading || undefined}
      scrollable={false}
      banner={banner ?? (offlineText && !isOnline ? offline : null)}
      bodyStyle={styles.body}
    >
      {list?.(end) ?? (
        <ScrollView
          ref={scroller}
          keyboardShouldPersistTaps="handled"
          contentContainerStyle={DOCUMENT_CONTENT}
          style={isSaving && styles.untouchable}
        >
          {children}
          {end}
        </ScrollView>
      )}
      {footer && !isLow ? (
        <View
          ref={bar}
          style={[styles.footer, { paddingBottom, backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]}
        >
          <View style={styles.width}>{footer}</View>
        </View>
      ) : null}
    </StockloomScreen>
  );
}

export const DOCUMENT_CONTENT = {
  ...{ gap: 12, maxWidth: DOCUMENT_WIDTH + 32, paddingHorizontal: 16, paddingBottom: 16 },
} as const;

const styles = StyleSheet.create({
  body: { gap: 0, paddingHorizontal: 0 },
  footer: { paddingTop: 12, paddingHorizontal: 16, borderTopWidth: 1 },
  untouchable: { pointerEvents: 'none' },
  width: { maxWidth: DOCUMENT_WIDTH },
});
