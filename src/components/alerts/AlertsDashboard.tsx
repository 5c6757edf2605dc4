/*
 * Draws a tile for each card of the model and opens the details of the one that is pressed. The
 * chosen id is the only selection kept: the card itself is looked up again in the current cards on
 * each render, so details always show fresh items or issues. The details are built once per render
 * and then placed either right after the chosen tile or below the whole grid, depending on the
 * measured width. Cards with items become links, while cards with issues hand over to ReviewIssues
 * together with the report they were found in.
 */
import { router } from 'expo-router';
import { Fragment, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { KIT_RADIUS } from '@/components/kit';
import { LinkRow } from '@/components/kit/LinkRow';
import { Hint } from '@/components/kit/Words';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { OPACITY } from '@/theme/interaction';
import type { ColorKey } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import type { DashboardCard } from './alert-cards';
import { ReviewIssues } from './reconciliation/ReviewIssues';
import type { AlertsDashboardModel } from './use-alerts-dashboard-model';

/**
 * These are names in the palette, not colours. AlertTile looks them up in the current theme on
 * render, so a change of theme needs nothing here.
 */
const WARNING = { color: 'warningStrong', surface: 'warningSurface' } as const;
const PLAIN = { color: 'primary', surface: 'primarySoft' } as const;

/**
 * Keyed by the id of a card, so an id added to DashboardCard without a tone here fails the type
 * check instead of leaving AlertTile without colours.
 */
const TONES: Record<DashboardCard['id'], { color: ColorKey; surface: ColorKey; icon: IconName }> = {
  phone: { ...WARNING, icon: 'phone-portrait-outline' },
  orders: { ...WARNING, icon: 'reader-outline' },
  shelf: { color: 'danger', surface: 'dangerSurface', icon: 'alert-circle-outline' },
  setup: { ...PLAIN, icon: 'construct-outline' },
  messages: { ...PLAIN, icon: 'chatbubble-outline' },
  stock: { ...WARNING, icon: 'cube-outline' },
  money: { color: 'danger', surface: 'dangerSurface', icon: 'cash-outline' },
  devices: { ...WARNING, icon: 'phone-portrait-outline' },
  sales: { color: 'success', surface: 'successSurface', icon: 'receipt-outline' },
  customers: { ...PLAIN, icon: 'people-outline' },
  data: { ...PLAIN, icon: 'document-text-outline' },
};

/** A card for each kind of thing that needs a person. The chosen one lists its things, each with the way to it. */
export function AlertsDashboard({ model }: { model: AlertsDashboardModel }) {
  const { cards, review } = model;
  const screenExists = useScreenExists();
  // The id stays when its card leaves the list. Nothing is open then, and the same card opens
  // again if it comes back.
  const [selectedId, setSelectedId] = useState<string | null>(null);
  // Holds until the grid has been measured. Two tiles need 2 * 240 + 8 = 488 wide, so a grid of
  // 487 counts as one column and one of 488 doesn't.
  const [hasOneColumn, setHasOneColumn] = useState(true);
  const selected = cards.find((card) => card.id === selectedId);
  // An item whose screen doesn't exist keeps its line but gets no press handler. Items are keyed
  // by title, so titles must differ within a card. Issues wait until the report is there. The key
  // on ReviewIssues makes it start anew for another card, as its open line and its limit belong to
  // one list.
  const details = selected ? (
    <View style={styles.details}>
      {'items' in selected
        ? selected.items.map(({ title, href }) => (
            <LinkRow key={title} label={title} onPress={screenExists(href) ? () => router.push(href) : undefined} />
          ))
        : null}
      {'issues' in selected && review.data ? (
        <ReviewIssues key={selected.id} issues={selected.issues} report={review.data} holder={review} />
      ) : null}
    </View>
  ) : null;
  // In one column, what stands under all cards would be out of sight.
  return (
    <View style={styles.all}>
      <View
        style={styles.grid}
        onLayout={({ nativeEvent }) => setHasOneColumn(nativeEvent.layout.width < 2 * TILE_WIDTH + TILE_GAP)}
      >
        {cards.map((card) => (
          <Fragment key={card.id}>
            <AlertTile
              card={card}
              selected={card.id === selectedId}
              onPress={() => setSelectedId(card.id === selectedId ? null : card.id)}
            />
            {hasOneColumn && card === selected ? details : null}
          </Fragment>
        ))}
      </View>
      {hasOneColumn ? null : details}
      {review.error && !review.data ? <Hint>{review.error}</Hint> : null}
    </View>
  );
}

/**
 * The label for screen readers joins the three texts, as in "Orders, 3. 3 things need you", so the
 * tile is understood as one button.
 */
function AlertTile({ card, selected, onPress }: { card: DashboardCard; selected: boolean; onPress(): void }) {
  const colors = useThemeColor();
  const tone = TONES[card.id];
  // The ink colours icon and count at all times and the border only when selected. The surface
  // fills the icon's box, and the whole tile when selected.
  const [ink, surface] = [colors[tone.color], colors[tone.surface]];
  return (
    <Pressable
      role="button"
      accessibilityLabel={`${card.label}, ${card.count}. ${card.line}`}
      accessibilityState={{ selected }}
      onPress={onPress}
      style={({ pressed }) => [
        styles.tile,
        selected
          ? { backgroundColor: surface, borderColor: ink }
          : { backgroundColor: colors.surface, borderColor: colors.surfaceBorder },
        pressed && styles.pressed,
      ]}
    >
      <View style={[styles.icon, { backgroundColor: surface }]}>
        <Icon name={tone.icon} size={20} color={ink} />
      </View>
      <View style={styles.words}>
        <AppText variant="sm" weight="semiBold" style={{ color: colors.neutralStrong }}>
          {card.label}
        </AppText>
        <AppText variant="sm" style={{ color: selected ? colors.neutralStrong : colors.neutral }}>
          {card.line}
        </AppText>
      </View>
      <AppText variant="xl" weight="bold" style={{ color: ink }}>
        {card.count}
      </AppText>
    </Pressable>
  );
}

/**
 * Used both as the basis of a tile and in measuring the columns, so the two can't drift apart. It
 * has to stand above the styles, which read it while the module loads.
 */
const TILE_WIDTH = 240;
const TILE_GAP = 8;

/**
 * Tiles grow from their basis to fill a row and may shrink below it on a narrow screen. The
 * details take the full width, so inside the wrapping grid they get a row of their own.
 */
const styles = StyleSheet.create({
  all: { gap: 4 },
  details: { width: '100%' },
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: TILE_GAP },
  tile: {
    flexGrow: 1,
    flexShrink: 1,
    flexBasis: TILE_WIDTH,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    padding: 12,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  pressed: { opacity: OPACITY.pressedCard },
  icon: { width: 36, height: 36, borderRadius: 10, alignItems: 'center', justifyContent: 'center' },
  words: { flex: 1 },
});
