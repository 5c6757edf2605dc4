/*
 * Building blocks for the activity forms of a visit: a titled frame in an overlay, a foot with the
 * main button, and two kinds of body. FormBody and VanBagTickList both fill the height that is
 * left and scroll by themselves, so a form takes one or the other as its body. None of them keeps
 * state: what is typed, searched or ticked comes in by props and goes back through callbacks.
 * ActivityFrame puts a question before closing when there is something to lose.
 */
import type { ReactNode } from 'react';
import { ActivityIndicator, FlatList, ScrollView, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { AppSafeAreaView } from '@/components/base/AppSafeAreaView';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { Hint, Label } from '@/components/kit/Words';
import { askToDrop } from '@/components/navigation/use-leave-question';
import { Overlay } from '@/components/overlays/Overlay';
import { SearchField } from '@/components/report';
import { filterVanBagItems } from '@/lib/field/activities';
import type { BagStockLine } from '@/services/stock/agent-bag-service';
import { bottomSafePadding } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';

/**
 * useRecord takes this whole object: it sends the three ids along with the payload and calls
 * onClose once the activity is recorded.
 */
export interface ActivityFormProps {
  storeId: string;
  visitId: string;
  agentUserId: string;
  online: boolean;
  /**
   * Closes without asking. ActivityFrame puts its question first, while useRecord calls this
   * directly, since by then nothing can be lost.
   */
  onClose(): void;
}

interface ActivityFrameProps {
  title: string;
  hint: string;
  /** Something would be lost. */
  isTyped: boolean;
  onClose(): void;
  children: ReactNode;
}

/** Over the stop hub, which keeps its place. */
export function ActivityFrame({ title, hint, isTyped, onClose, children }: ActivityFrameProps) {
  const colors = useThemeColor();
  // Both ways out, the overlay's own dismissal and the button in the header, come through here.
  // With isTyped false the form closes at once; with it true, onClose runs only if the question is
  // answered with yes.
  const close = async () => {
    if (!isTyped || (await askToDrop('This isn’t recorded on the visit yet.'))) onClose();
  };
  return (
    <Overlay onDismiss={() => void close()} label="Visit activity">
      <AppSafeAreaView
        edges={['top', 'left', 'right']}
        style={[styles.fill, { backgroundColor: colors.backgroundSoft }]}
      >
        <View style={styles.page}>
          <View style={styles.header}>
            <Pressable
              role="button"
              accessibilityLabel="Stop hub"
              hitSlop={8}
              onPress={() => void close()}
              style={styles.back}
            >
              <Icon name="arrow-back" size={20} color={colors.primary} />
              <Label style={{ color: colors.primary }}>Stop hub</Label>
            </Pressable>
            <AppText role="heading" aria-level={1} variant="xl" weight="bold" style={{ color: colors.neutralStrong }}>
              {title}
            </AppText>
            <Hint>{hint}</Hint>
          </View>
          {children}
        </View>
      </AppSafeAreaView>
    </Overlay>
  );
}

interface StickyCtaProps {
  label: string;
  disabled?: boolean;
  busy?: boolean;
  /**
   * Takes the place of the safe-area padding, even when it is 0, because ?? gives way only to null
   * and undefined.
   */
  bottomPad?: number;
  onPress(): void;
}

export function StickyCta({ label, disabled, busy, bottomPad, onPress }: StickyCtaProps) {
  const colors = useThemeColor();
  const { bottom } = useSafeAreaInsets();
  const place = { backgroundColor: colors.surface, borderColor: colors.surfaceBorder };
  return (
    <View style={[styles.foot, place, { paddingBottom: bottomPad ?? bottomSafePadding(bottom, 16) }]}>
      <Button title={label} size="lg" disabled={disabled} loading={busy} onPress={onPress} />
    </View>
  );
}

interface VanBagTickListProps {
  items: readonly BagStockLine[];
  query: string;
  loading: boolean;
  /**
   * Shown only when loading is over and items itself is empty. When there are items but the query
   * matches none of them, a fixed sentence stands there instead.
   */
  emptyLabel: string;
  /**
   * Holds product ids. Hand over a new set for each change: the list compares extraData by
   * identity, so a set changed in place would leave the rows as they were.
   */
  selected: ReadonlySet<string>;
  onQuery(query: string): void;
  onToggle(productId: string): void;
  /** Scrolls away above the search. */
  children?: ReactNode;
}

/** Products of the van, to tick. It is the body of its form. */
export function VanBagTickList(props: VanBagTickListProps) {
  // While loading, the list gets no rows even if items has some, so that the empty slot can show
  // the spinner. The header isn't part of the data, so the search field stays when nothing
  // matches. It is passed as an element: an inline component would be a new type at each render,
  // and the field would be remounted and lose focus while typing.
  const { items, query, onQuery, loading, emptyLabel, selected, onToggle, children } = props;
  const colors = useThemeColor();
  return (
    <FlatList
      data={loading ? [] : filterVanBagItems(items, query)}
      extraData={selected}
      keyExtractor={(item) => item.product_id}
      keyboardShouldPersistTaps="handled"
      style={styles.fill}
      contentContainerStyle={styles.list}
      ListHeaderComponent={
        <View style={styles.above}>
          {children}
          <SearchField value={query} onChangeText={onQuery} placeholder="Search Van Inventory" />
        </View>
      }
      ListEmptyComponent={
        loading ? (
          <ActivityIndicator accessibilityLabel="Loading Van Inventory" color={colors.primary} />
        ) : (
          <Hint>{items.length === 0 ? emptyLabel : 'No matching Van Inventory SKUs.'}</Hint>
        )
      }
      renderItem={({ item }) => (
        <CheckRow
          label={item.product_name || 'Product'}
          hint={item.sku || undefined}
          checked={selected.has(item.product_id)}
          onChange={() => onToggle(item.product_id)}
        />
      )}
    />
  );
}

/**
 * For forms without a long list; it renders all its children at once. Taps are "handled" so that a
 * button pressed while the keyboard is open reacts to that first tap. Don't put VanBagTickList in
 * here: a FlatList inside a ScrollView of the same direction can't limit itself to the visible
 * rows.
 */
export function FormBody({ children }: { children: ReactNode }) {
  return (
    <ScrollView style={styles.fill} contentContainerStyle={styles.body} keyboardShouldPersistTaps="handled">
      {children}
    </ScrollView>
  );
}

/**
 * The page is capped and centred: in a window 1024 wide, 720 go to the form and 152 stay free on
 * either side.
 */
const styles = StyleSheet.create({
  page: { flex: 1, width: '100%', maxWidth: 720, alignSelf: 'center' },
  header: { gap: 4, paddingHorizontal: 16, paddingBottom: 12 },
  back: { flexDirection: 'row', alignItems: 'center', alignSelf: 'flex-start', gap: 6, minHeight: 44 },
  fill: { flex: 1 },
  body: { gap: 16, padding: 16, paddingTop: 4 },
  foot: { padding: 16, borderTopWidth: 1 },
  list: { paddingHorizontal: 16, paddingBottom: 16 },
  above: { gap: 12, paddingTop: 4, paddingBottom: 8 },
});
