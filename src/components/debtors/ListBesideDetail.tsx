/*
 * Shows a list with the detail of its selection, beside each other where the window is wide enough
 * to split. Otherwise the same detail node is also placed in an overlay that has its own back
 * button. Nothing here remembers the selection: the caller passes a detail or null, and everything
 * follows from that.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppSafeAreaView } from '@/components/base/AppSafeAreaView';
import { useIsInFront } from '@/components/data';
import { EmptyState } from '@/components/kit';
import { BackButton } from '@/components/navigation/BackButton';
import { Overlay } from '@/components/overlays/Overlay';
import { MasterDetailShell, useMasterDetailSplit } from '@/components/split/MasterDetailShell';
import { useThemeColor } from '@/theme/theme-store';

interface ListBesideDetailProps {
  list: ReactNode;
  /** Null without a selection. */
  detail: ReactNode;
  /** What the detail is, to be spoken. */
  label: string;
  emptyText: string;
  /**
   * Has to make the caller pass a null `detail`, since the overlay stays for as long as there is
   * one.
   */
  onCloseDetail(): void;
}

/** On a narrow window the detail opens over the list, which keeps its place. */
export function ListBesideDetail({ list, detail, label, emptyText, onCloseDetail }: ListBesideDetailProps) {
  const colors = useThemeColor();
  // The overlay is drawn only while this screen is in front, so a selection that is kept behind
  // another screen doesn't cover that one.
  const isInFront = useIsInFront();
  const isSplit = useMasterDetailSplit();
  return (
    <>
      <MasterDetailShell
        includeTopSafeArea={false}
        master={list}
        hasSelection={Boolean(detail)}
        detail={
          <AppSafeAreaView edges={['top']} style={styles.fill}>
            {detail}
          </AppSafeAreaView>
        }
        emptyDetail={<EmptyState icon="reader-outline" title={emptyText} style={styles.empty} />}
      />
      {detail && !isSplit && isInFront ? (
        <Overlay label={label} onDismiss={onCloseDetail} style={{ backgroundColor: colors.backgroundSoft }}>
          <AppSafeAreaView edges={['top']} style={styles.fill}>
            <View style={styles.bar}>
              <BackButton onPress={onCloseDetail} />
            </View>
            {detail}
          </AppSafeAreaView>
        </Overlay>
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  empty: { flex: 1, justifyContent: 'center' },
  bar: { flexDirection: 'row', paddingHorizontal: 16, paddingTop: 12 },
});
