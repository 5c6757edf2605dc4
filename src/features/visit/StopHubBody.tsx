import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { CrmStatStrip, crmMoneyStatItem } from '@/components/crm';
import { CustomerShelfPhotos } from '@/components/field/photos/CustomerShelfPhotos';
import { Banner, Button, Card, KIT_RADIUS } from '@/components/kit';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { usePlace } from '@/components/place';
import type { FieldHubAction } from '@/lib/field/action-gate';
import { owingHeadline } from '@/lib/field/customer-brief';
import { formatCurrency } from '@/lib/money';
import { formatSummedQuantity } from '@/lib/quantities/base';
import { formatCount } from '@/lib/text/count';
import type { StopHub } from '@/services/field';
import { OPACITY, rowHighlight } from '@/theme/interaction';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { StopHubCustomerBrief } from './StopHubCustomerBrief';

interface HubTile {
  action: FieldHubAction;
  label: string;
  icon: IconName;
  hint: string;
  disabled?: boolean;
  done?: boolean;
}

function tilesOf({ gate, unitCount, tickets, activityTypes, balanceCents }: StopHub, currency: string): HubTile[] {
  const owing = owingHeadline(balanceCents);
  const waiting = tickets.length === 0 ? 'None waiting' : `${formatCount(tickets.length)} waiting`;
  const vanHint = gate.canSell
    ? `${formatSummedQuantity(unitCount)} in the van`
    : gate.assigned
      ? 'Van is empty'
      : 'No van';
  const activity = (action: 'merchandising' | 'stock_count' | 'feedback', label: string, icon: IconName): HubTile => {
    const times = activityTypes.filter((type) => type === action).length;
    const hint = times === 0 ? 'Not yet' : times === 1 ? 'Recorded' : `Recorded ${times} times`;
    return { action, label, icon, hint, done: times > 0 };
  };
  return [
    { action: 'van_sale', label: 'Sell from van', icon: 'cart-outline', hint: vanHint, disabled: !gate.canSell },
    {
      action: 'take_order',
      label: 'Take order',
      icon: 'reader-outline',
      hint: gate.canBook ? 'Deliver later' : 'No van',
      disabled: !gate.canBook,
    },
    {
      action: 'collect',
      label: 'Collect',
      icon: 'cash-outline',
      hint: owing.cents > 0 ? `${owing.label} ${formatCurrency(owing.cents, currency)}` : owing.label,
      disabled: !gate.canCollect,
    },
    {
      action: 'fulfill',
      label: 'Deliver orders',
      icon: 'cube-outline',
      hint: waiting,
      disabled: tickets.length === 0,
    },
    activity('merchandising', 'Merchandising', 'camera-outline'),
    activity('stock_count', 'Stock count', 'clipboard-outline'),
    activity('feedback', 'Feedback', 'chatbubble-ellipses-outline'),
  ];
}

interface StopHubBodyProps {
  hub: StopHub;
  onAction(action: FieldHubAction): void;
  onEnd(): void;
}

export function StopHubBody({ hub, onAction, onEnd }: StopHubBodyProps) {
  const { visit, gate, breakdown } = hub;
  const { currencyCode: currency } = usePlace();
  const { isMobile } = useResponsive();
  const paddingBottom = useTabBarSafePadding(16);
  const [sell, ...others] = tilesOf(hub, currency);
  const money = (key: string, label: string, cents: number) => ({
    ...crmMoneyStatItem(key, label, cents, currency),
    emphasize: false,
    flex: 1,
  });
  return (
    <View style={[styles.page, !isMobile && styles.wide, { paddingBottom }]}>
      <View style={[styles.column, !isMobile && styles.half]}>
        {gate.message ? <Banner tone="warning">{gate.message}</Banner> : null}
        <Card padded={false}>
          <CrmStatStrip
            items={[
              money('van', 'Van sales', breakdown.vanSaleCents),
              money('booked', 'Booked', breakdown.bookedCents),
              money('collected', 'Collected', breakdown.collectedCents),
            ]}
          />
        </Card>
        {sell ? <ActionTile tile={sell} isMain onPress={() => onAction(sell.action)} /> : null}
        <View style={styles.tiles}>
          {others.map((tile) => (
            <ActionTile key={tile.action} tile={tile} onPress={() => onAction(tile.action)} />
          ))}
        </View>
        <Button title="End visit" variant="outline" onPress={onEnd} />
      </View>
      <View style={[styles.column, !isMobile && styles.half]}>
        <StopHubCustomerBrief storeId={visit.store_id} customerId={visit.customer_id} currencyCode={currency} />
        <CustomerShelfPhotos customerId={visit.customer_id} />
      </View>
    </View>
  );
}

function ActionTile({ tile, isMain = false, onPress }: { tile: HubTile; isMain?: boolean; onPress(): void }) {
  const colors = useThemeColor();
  const { label, icon, hint, disabled = false, done = false } = tile;
  const isFilled = isMain && !disabled;
  const ink = isFilled ? colors.primaryOnSurface : colors.neutralStrong;
  return (
    <Pressable
      role="button"
      accessibilityLabel={`${label}, ${hint}`}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        styles.tile,
        isMain && styles.main,
        {
          backgroundColor: isFilled ? colors.primary : colors.surface,
          borderColor: isFilled ? colors.primary : colors.surfaceBorder,
        },
        hovered && !isFilled && rowHighlight(colors),
        pressed && styles.pressed,
        disabled && styles.disabled,
      ]}
    >
      <Icon
        name={done ? 'checkmark-circle' : icon}
        size={24}
        color={isFilled ? ink : done ? colors.success : colors.primary}
      />
      <View style={isMain && styles.words}>
        <AppText weight="semiBold" style={{ color: ink }}>
          {label}
        </AppText>
        <AppText variant="sm" style={{ color: isFilled ? ink : colors.neutral }}>
          {hint}
        </AppText>
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  page: { gap: 16, width: '100%', maxWidth: 1120, alignSelf: 'center' },
  wide: { flexDirection: 'row', alignItems: 'flex-start' },
  column: { gap: 12 },
  half: { flex: 1, minWidth: 0 },
  tiles: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  tile: {
    flexGrow: 1,
    flexBasis: '45%',
    gap: 8,
    minHeight: 88,
    padding: 12,
    borderRadius: KIT_RADIUS.card,
    borderWidth: 1,
  },
  main: { flexBasis: 'auto', flexGrow: 0, flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16 },
  words: { flex: 1, minWidth: 0 },
  pressed: { opacity: OPACITY.pressedCard },
  disabled: { opacity: OPACITY.disabled },
});
