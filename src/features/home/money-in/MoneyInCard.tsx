/*
 * Puts the money received in one card: the banner on top, a tile per payment method, then rows for
 * refunds, held money and open orders. A single reading drives it, and result is set only when
 * that reading is ready, so tiles keep their places with dashes while it loads. A failed reading
 * swaps tiles and rows for a retry prompt but leaves the banner standing. Tiles and the refunds
 * row pass their key and the period to openMoneyLine, so the rows opened cover the same period as
 * the figures.
 */
import { router } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import type { Reading } from '@/components/data/use-reading';
import { Card, EmptyState, KIT_RADIUS } from '@/components/kit';
import { LinkRow } from '@/components/kit/LinkRow';
import { FittedFigure } from '@/components/money/FittedFigure';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import type { Period } from '@/lib/reports/business-range';
import { moneyInLineLabel } from '@/lib/reports/money-in/lines';
import { METHOD_KEYS, type MoneyInMethod, type MoneyInResult } from '@/lib/reports/money-in/types';
import { OPACITY } from '@/theme/interaction';
import { moneyTileTone } from '@/theme/money-colors';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useTextEnlargement } from '@/theme/use-type-scale';
import { Note } from '../HomeCard';
import type { PipelineCounts } from '../use-home-figures';
import { countOf } from '../words';
import { MoneyBanner } from './MoneyBanner';
import { METHOD_ICONS } from './method-icons';
import { openMoneyLine } from './open-line';

const ORDERS_HREF = '/(tabs)/orders';

interface MoneyInCardProps {
  reading: Reading<MoneyInResult>;
  /**
   * Changes the banner's title and nothing else here; the figures must already match the scope
   * when they are passed in.
   */
  wholeShop: boolean;
  period: Period;
  periodLabel: string;
  /**
   * Loaded apart from the reading. While undefined, the row for open orders is absent instead of
   * showing zeros.
   */
  orders: PipelineCounts | undefined;
}

/** The money that reached the shop, by how it was paid. Each tile opens its rows. */
export function MoneyInCard({ reading, wholeShop, period, periodLabel, orders }: MoneyInCardProps) {
  const { money } = useOutletMoney();
  const screenExists = useScreenExists();
  // Undefined while loading and after a failure alike; the two are told apart by reading.status
  // below.
  const result = reading.status === 'ready' ? reading.data : undefined;
  // Tiles are paired with byMethod by position, so its order must match METHOD_KEYS: the third key
  // shows the third entry. A missing entry counts as 0. The refunds row stays during loading
  // without a figure, whereas held money appears only above or below zero and has no press
  // handler. Open orders also needs its screen to exist, since the row would otherwise lead
  // nowhere.
  return (
    <Card padded={false} style={styles.card}>
      <MoneyBanner title={wholeShop ? 'Money in' : 'My money in'} periodLabel={periodLabel} reading={reading} />
      {reading.status === 'failed' ? (
        <EmptyState title="Your sales are not affected" actionLabel="Try again" onAction={reading.retry} />
      ) : (
        <View style={styles.body}>
          <View style={styles.tiles}>
            {METHOD_KEYS.map((key, at) => (
              <KpiCell
                key={key}
                method={key}
                hint={result && hintOf(key, result.byMethod[at]?.count ?? 0)}
                amount={result ? money(result.byMethod[at]?.cents ?? 0) : '—'}
                onPress={() => openMoneyLine(key, period)}
              />
            ))}
          </View>
          <View>
            <LinkRow
              icon="return-down-back-outline"
              label="Refunds paid out"
              hint="Not taken off money in"
              figure={result && money(result.refundsCents)}
              onPress={() => openMoneyLine('refunds', period)}
            />
            {result?.heldCents ? (
              <LinkRow
                icon="lock-closed-outline"
                label="Held in escrow"
                hint="Counts once it is released"
                figure={money(result.heldCents)}
              />
            ) : null}
            {orders && screenExists(ORDERS_HREF) ? (
              <LinkRow
                icon="file-tray-outline"
                label="Open orders"
                figure={`${orders.newCount} new · ${orders.processingCount} processing`}
                onPress={() => router.push(ORDERS_HREF)}
              />
            ) : null}
          </View>
        </View>
      )}
    </Card>
  );
}

/**
 * Cheques are worded by clearing, so a count of 2 reads '2 cleared'; the other methods are counted
 * as payments.
 */
const hintOf = (method: MoneyInMethod, count: number) =>
  method === 'cheque' ? `${count} cleared` : countOf(count, 'payment');

interface KpiCellProps {
  method: MoneyInMethod;
  amount: string;
  /**
   * Undefined until the reading is ready; KpiCell then falls back to a dash.
   */
  hint: string | undefined;
  onPress(): void;
}

/**
 * One tile, pressable as a whole. The accessibility label holds the method and amount but not the
 * hint, which is also left out of the layout on mobile.
 */
function KpiCell({ method, amount, hint = '—', onPress }: KpiCellProps) {
  const { isMobile, isDesktop } = useResponsive();
  const colors = useThemeColor();
  // Tiles grow from this basis. At 40% two fit in a row and a third would need 120%, so it wraps,
  // and an odd last tile stretches across. Once text is enlarged beyond 1.3 each tile takes a full
  // row, giving its label and amount more width.
  const flexBasis = useTextEnlargement() > 1.3 ? '100%' : '40%';
  // Border, chip and icon take their colours from the method, while label and amount use the
  // neutral theme colours.
  const { border, fill, ink } = moneyTileTone(method, colors.mode);
  const label = moneyInLineLabel(method);
  return (
    <Pressable
      role="button"
      accessibilityLabel={`${label} ${amount}`}
      onPress={onPress}
      style={({ pressed }) => [
        styles.tile,
        { flexBasis, borderColor: border, paddingHorizontal: isDesktop ? 16 : 8 },
        pressed && styles.pressed,
      ]}
    >
      <View style={styles.tileHead}>
        <View style={[styles.chip, { backgroundColor: fill }]}>
          <Icon name={METHOD_ICONS[method]} size={16} color={ink} />
        </View>
        <AppText variant="sm" numberOfLines={1} style={[styles.label, { color: colors.neutral }]}>
          {label}
        </AppText>
      </View>
      <FittedFigure text={amount} smallest={0.7} style={[styles.amount, { color: colors.neutralStrong }]} />
      {isMobile ? null : <Note>{hint}</Note>}
    </Pressable>
  );
}

/**
 * Card, body and tiles all grow, so spare height given to the card reaches the tiles, and
 * alignContent stretches their rows to fill it. In a tile, the later paddingHorizontal overrides
 * the padding of 8 at the sides: 16 on desktop, 8 elsewhere. The card's hidden overflow clips the
 * banner, which runs to the edges because the card has no padding.
 */
const styles = StyleSheet.create({
  card: { flexGrow: 1, overflow: 'hidden' },
  body: { flexGrow: 1, gap: 8, padding: 16, paddingBottom: 8 },
  tiles: { flexGrow: 1, flexDirection: 'row', flexWrap: 'wrap', alignContent: 'stretch', gap: 8 },
  tile: {
    flexGrow: 1,
    minWidth: 0,
    justifyContent: 'center',
    gap: 4,
    padding: 8,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  pressed: { opacity: OPACITY.pressedCard },
  tileHead: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  chip: { width: 24, height: 24, borderRadius: 8, alignItems: 'center', justifyContent: 'center' },
  label: { flex: 1 },
  amount: { fontSize: FONT_SIZE.lg, fontWeight: '600', fontVariant: ['tabular-nums'] },
});
