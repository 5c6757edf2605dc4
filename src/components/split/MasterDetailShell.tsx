import { type ReactNode, use, useEffect, useRef, useState } from 'react';
import { type StyleProp, StyleSheet, useWindowDimensions, View, type ViewStyle } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { AppSafeAreaView } from '@/components/base/AppSafeAreaView';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { useIsInFront } from '@/components/data/in-front';
import { ClearOfTabBarContext, useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { LayerContext } from '@/components/overlays/layer-context';
import { Overlay } from '@/components/overlays/Overlay';
import { PageHead } from '@/components/report/PageHead';
import { joinPanes } from '@/platform/screen/focus';
import { keyValueStore } from '@/platform/storage/key-value';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useIsLowWindow } from '@/theme/responsive';
import { topSafePadding } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { MasterDetailResizeHandle } from './MasterDetailResizeHandle';
import {
  clampMasterShare,
  DEFAULT_SPLIT_MIN,
  resolveDefaultMasterShare,
  resolvePaneStyles,
  shouldSplitMasterDetail,
} from './split-share';

const PAGE_EDGES = ['top', 'left', 'right'] as const;

/** One position for every split screen of the device. */
export const MASTER_DETAIL_SPLIT_STORAGE_KEY = 'pos:master-detail-share';

export interface MasterDetailShellProps {
  master: ReactNode;
  detail?: ReactNode;
  /** Stands in the detail pane without a selection. */
  emptyDetail?: ReactNode;
  hasSelection?: boolean;
  /** Without a selection the list has the whole row. */
  collapseWhenEmpty?: boolean;
  splitMinWidth?: number;
  /** Counts only for a split that can't be resized. */
  masterFixedWidth?: number;
  detailMaxWidth?: number;
  masterShare?: number;
  /** Shows the divider, and remembers where it was left. */
  resizable?: boolean;
  includeTopSafeArea?: boolean;
  /** Under the head of a page: with a border around both, and no inset of its own. */
  framed?: boolean;
  /** A narrow window shows the selection as a page over the list, which keeps its place. */
  page?: DetailPageHead;
  style?: StyleProp<ViewStyle>;
  masterStyle?: StyleProp<ViewStyle>;
  detailStyle?: StyleProp<ViewStyle>;
}

interface DetailPageHead {
  title: string;
  /** Spoken for the way back to the list. */
  backLabel?: string;
  onClose(): void;
}

export function useMasterDetailSplit(minWidth = DEFAULT_SPLIT_MIN): boolean {
  return shouldSplitMasterDetail(useWindowDimensions().width, minWidth);
}

async function readShare(): Promise<number | null> {
  const share = Number(await keyValueStore.getItem(MASTER_DETAIL_SPLIT_STORAGE_KEY));
  return share > 0 && share < 1 ? share : null;
}

function useRememberedShare(start: number | undefined, isRemembered: boolean) {
  const [share, setShare] = useState(() => resolveDefaultMasterShare(start));
  useEffect(() => {
    if (!isRemembered) return;
    let isGone = false;
    readShare().then(
      (stored) => {
        if (stored !== null && !isGone) setShare(stored);
      },
      () => {},
    );
    return () => {
      isGone = true;
    };
  }, [isRemembered]);
  const keepShare = (kept: number) => {
    keyValueStore.setItem(MASTER_DETAIL_SPLIT_STORAGE_KEY, String(kept)).catch(() => {});
  };
  return { share, setShare, keepShare };
}

/** A list and what is selected in it: side by side on wide windows, the list alone on narrow ones. */
export function MasterDetailShell({
  master,
  detail,
  emptyDetail,
  hasSelection = false,
  collapseWhenEmpty = false,
  splitMinWidth,
  masterFixedWidth,
  detailMaxWidth,
  masterShare,
  resizable = true,
  includeTopSafeArea = true,
  framed = false,
  page,
  style,
  masterStyle,
  detailStyle,
}: MasterDetailShellProps) {
  const colors = useThemeColor();
  const insets = useSafeAreaInsets();
  const isSplit = useMasterDetailSplit(splitMinWidth);
  const isInFront = useIsInFront();
  const [rowWidth, setRowWidth] = useState(0);
  const { share: chosenShare, setShare, keepShare } = useRememberedShare(masterShare, resizable);

  // Until the row is measured the panes stand where they will be, so that nothing jumps.
  const share = rowWidth ? clampMasterShare(chosenShare, rowWidth) : chosenShare;
  const panes = resolvePaneStyles({ resizable, share, masterShare, masterFixedWidth, detailMaxWidth, rowWidth });
  const selected = hasSelection ? detail : null;
  const showsDetail = isSplit && (hasSelection ? Boolean(detail) : !collapseWhenEmpty);
  const endsWithRows = framed && !showsDetail;
  const marginBottom = useTabBarSafePadding(12);
  // A low window has no room left above the tab bar: the rows pass behind it.
  const endsAboveBar = !useIsLowWindow() && endsWithRows;
  const layer = use(LayerContext);
  const list = useRef<View>(null);
  const pane = useRef<View>(null);
  useEffect(() => {
    if (showsDetail) return joinPanes(list.current, pane.current);
  }, [showsDetail]);
  return (
    <View
      onLayout={({ nativeEvent: { layout } }) => setRowWidth(Math.round(layout.width))}
      style={[
        endsWithRows ? styles.ending : styles.row,
        { backgroundColor: colors.backgroundSoft },
        includeTopSafeArea && !framed && { paddingTop: topSafePadding(insets.top) },
        framed && [styles.frame, { borderColor: colors.surfaceBorder }],
        endsWithRows && [styles.end, endsAboveBar && { marginBottom }],
        style,
      ]}
    >
      <View
        ref={list}
        style={[
          styles.pane,
          showsDetail ? panes.master : endsWithRows ? styles.ending : styles.whole,
          { backgroundColor: colors.backgroundStrong },
          showsDetail && !resizable && { borderRightWidth: 1, borderRightColor: colors.surfaceBorder },
          masterStyle,
        ]}
      >
        <ClearOfTabBarContext value={endsAboveBar ? layer : undefined}>{master}</ClearOfTabBarContext>
      </View>
      {showsDetail && resizable ? (
        <MasterDetailResizeHandle
          share={share}
          splitWidth={rowWidth}
          onShareChange={setShare}
          onShareCommit={keepShare}
        />
      ) : null}
      {showsDetail ? (
        <View
          ref={pane}
          tabIndex={-1}
          style={[styles.pane, styles.detail, panes.detail, { backgroundColor: colors.backgroundSoft }, detailStyle]}
        >
          {selected ?? <View style={styles.middle}>{emptyDetail ?? <NothingSelected />}</View>}
        </View>
      ) : null}
      {page && selected && !isSplit && isInFront ? <DetailPage {...page}>{selected}</DetailPage> : null}
    </View>
  );
}

function DetailPage({ children, ...page }: DetailPageHead & { children: ReactNode }) {
  const colors = useThemeColor();
  return (
    <Overlay label={page.title} onDismiss={page.onClose} style={{ backgroundColor: colors.backgroundSoft }}>
      <AppSafeAreaView edges={PAGE_EDGES} style={styles.whole}>
        <View style={styles.pageHead}>
          <PageHead title={page.title} backLabel={page.backLabel} onBack={page.onClose} />
        </View>
        {children}
      </AppSafeAreaView>
    </Overlay>
  );
}

function NothingSelected() {
  const colors = useThemeColor();
  return (
    <View style={styles.placeholder}>
      <View style={[styles.tile, { backgroundColor: colors.primarySoft }]}>
        <Icon name="apps-outline" size={22} color={colors.primary} />
      </View>
      <Text style={[styles.title, { color: colors.neutralStrong }]}>Select an item</Text>
      <Text style={[styles.text, { color: colors.neutral }]}>
        Choose a row from the list to view details and actions here.
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flex: 1, flexDirection: 'row' },
  // A list alone is a card as high as its rows, at most as the room left.
  ending: { flexShrink: 1 },
  // A pane may be narrower than what is in it would like.
  pane: { minWidth: 0 },
  detail: { outlineOffset: -2 },
  whole: { flex: 1 },
  // Beside a detail the panes go on to the window's end.
  frame: {
    borderWidth: 1,
    borderBottomWidth: 0,
    borderTopLeftRadius: KIT_RADIUS.card,
    borderTopRightRadius: KIT_RADIUS.card,
    overflow: 'hidden',
  },
  end: {
    marginBottom: 12,
    borderBottomWidth: 1,
    borderBottomLeftRadius: KIT_RADIUS.card,
    borderBottomRightRadius: KIT_RADIUS.card,
  },
  pageHead: { paddingHorizontal: 16, paddingVertical: 8 },
  middle: { flex: 1, justifyContent: 'center' },
  placeholder: { alignItems: 'center', justifyContent: 'center', gap: 8, padding: 24 },
  tile: { width: 44, height: 44, borderRadius: 12, alignItems: 'center', justifyContent: 'center' },
  title: { fontSize: FONT_SIZE.md, fontWeight: '700', textAlign: 'center' },
  text: { fontSize: FONT_SIZE.sm, fontWeight: '400', lineHeight: 19, textAlign: 'center', maxWidth: 280 },
});
