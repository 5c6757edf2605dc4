import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useIsInFront } from '@/components/data';
import { EmptyState, Sheet } from '@/components/kit';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { PATTERN_B_SPLIT_MIN, useMasterDetailSplit } from '@/components/split';
import { useThemeColor } from '@/theme/theme-store';

interface OrderPanesProps {
  list: ReactNode;
  /** By default the two share the width. */
  listWidth?: number;
  /** Null while nothing is chosen. */
  detail: ReactNode;
  /** Stands in its place then. */
  prompt: string;
  /** Of the sheet in which a narrow window shows the detail. */
  title: string;
  onClose(): void;
}

/** A tablet has room for both. */
export const useOrderPanesSplit = () => useMasterDetailSplit(PATTERN_B_SPLIT_MIN);

export function OrderPanes({ list, listWidth, detail, prompt, title, onClose }: OrderPanesProps) {
  const colors = useThemeColor();
  const isSplit = useOrderPanesSplit();
  const isInFront = useIsInFront();
  const paddingBottom = useTabBarSafePadding(16);
  const card = [styles.card, { backgroundColor: colors.surface, borderColor: colors.surfaceBorder }];
  return (
    <View style={styles.panes}>
      <View style={[card, isSplit && { maxWidth: listWidth }]}>{list}</View>
      {isSplit ? (
        <View style={card}>
          <ScrollView tabIndex={0} contentContainerStyle={[styles.detail, { paddingBottom }]}>
            {detail || <EmptyState icon="reader-outline" title={prompt} />}
          </ScrollView>
        </View>
      ) : null}
      {detail && !isSplit && isInFront ? (
        <Sheet visible scroll title={title} onClose={onClose}>
          {detail}
        </Sheet>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  panes: { flex: 1, flexDirection: 'row', gap: 12 },
  card: {
    flex: 1,
    minWidth: 0,
    borderWidth: 1,
    borderBottomWidth: 0,
    borderTopLeftRadius: 12,
    borderTopRightRadius: 12,
    overflow: 'hidden',
  },
  detail: { padding: 16 },
});
