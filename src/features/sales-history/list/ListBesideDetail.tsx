import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { EmptyState, Sheet } from '@/components/kit';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { PATTERN_B_SPLIT_MIN } from '@/components/split/split-share';
import { useMinWidth } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';

export const useIsSplit = (): boolean => useMinWidth(PATTERN_B_SPLIT_MIN);

interface ListBesideDetailProps {
  /** Stands above both. */
  summary: ReactNode;
  list: ReactNode;
  detail: ReactNode;
  /** The detail is a list that scrolls itself. */
  detailScrolls?: boolean;
  /** What the pane says while nothing is chosen. */
  prompt: string;
  /** With this, a narrow window shows the detail over the list. */
  sheet?: { title: string; onClose(): void };
}

export function ListBesideDetail({ summary, list, detail, detailScrolls, prompt, sheet }: ListBesideDetailProps) {
  const colors = useThemeColor();
  const isSplit = useIsSplit();
  const paddingBottom = useTabBarSafePadding(16);
  return (
    <View style={styles.page}>
      {summary}
      <View style={styles.panes}>
        {list}
        {isSplit ? (
          <View style={[styles.pane, { backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]}>
            {detail && detailScrolls ? (
              detail
            ) : (
              <ScrollView
                keyboardShouldPersistTaps="handled"
                contentContainerStyle={[styles.detail, { paddingBottom }]}
              >
                {detail || <EmptyState icon="reader-outline" title={prompt} />}
              </ScrollView>
            )}
          </View>
        ) : null}
      </View>
      {!isSplit && sheet && detail ? (
        <Sheet visible scroll={!detailScrolls} closeOnBrowserBack title={sheet.title} onClose={sheet.onClose}>
          {detail}
        </Sheet>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, gap: 12 },
  panes: { flex: 1, flexDirection: 'row', gap: 12 },
  pane: {
    flex: 1,
    minWidth: 0,
    borderWidth: 1,
    borderBottomWidth: 0,
    borderTopLeftRadius: 12,
    borderTopRightRadius: 12,
  },
  detail: { padding: 16 },
});
