import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { Button, KIT_RADIUS } from '@/components/kit';
import type { TransferRoute } from '@/lib/stock/transfer';
import type { StockloomPlace } from '@/lib/stock/workspace';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Field, placeOptions, SearchableSelect, useStockloomStyles } from '../workspace';
import { useIsWide } from '../workspace/document/parts';

const SIDES = {
  from: { label: 'From', placeholder: 'Select source', icon: 'exit-outline', color: 'warningStrong' },
  to: { label: 'To', placeholder: 'Select destination', icon: 'enter-outline', color: 'primary' },
} as const;

interface Props {
  places: readonly StockloomPlace[];
  route: TransferRoute;
  onChange(route: TransferRoute): void;
}

export function TransferPlaces({ places, route, onChange }: Props) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  const isWide = useIsWide();
  const from = (
    <PlacePicker
      side="from"
      places={places}
      value={route.fromPlaceId}
      onChange={(fromPlaceId) => onChange({ ...route, fromPlaceId })}
    />
  );
  const to = (
    <PlacePicker
      side="to"
      places={places}
      value={route.toPlaceId}
      onChange={(toPlaceId) => onChange({ ...route, toPlaceId })}
    />
  );
  const swap = (
    <Button
      variant="outline"
      accessibilityLabel="Swap source and destination"
      disabled={route.fromPlaceId === route.toPlaceId}
      icon={<Icon name={isWide ? 'swap-horizontal' : 'swap-vertical'} size={20} color={colors.primary} />}
      onPress={() => onChange({ fromPlaceId: route.toPlaceId, toPlaceId: route.fromPlaceId })}
      style={styles.swap}
    />
  );
  return isWide ? (
    <View style={[shared.card, styles.across]}>
      <View style={shared.fill}>{from}</View>
      {swap}
      <View style={shared.fill}>{to}</View>
    </View>
  ) : (
    <View style={[shared.card, shared.row]}>
      <View style={[shared.fill, styles.stacked]}>
        {from}
        {to}
      </View>
      {swap}
    </View>
  );
}

function PlacePicker({
  side,
  places,
  ...choice
}: {
  side: keyof typeof SIDES;
  places: Props['places'];
  value: string;
  onChange(id: string): void;
}) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  const { label, placeholder, icon, color } = SIDES[side];
  return (
    <Field>
      <View style={shared.row}>
        <Icon name={icon} size={18} color={colors[color]} />
        <Text style={shared.label}>{label}</Text>
      </View>
      <SearchableSelect
        {...choice}
        options={placeOptions(places)}
        placeholder={placeholder}
        searchPlaceholder="Search places"
        accessibilityLabel={label}
      />
    </Field>
  );
}

const styles = StyleSheet.create({
  across: { flexDirection: 'row', alignItems: 'flex-end' },
  stacked: { gap: 12 },
  swap: { width: TOUCH_TARGET, paddingHorizontal: 0, borderRadius: KIT_RADIUS.pill },
});
