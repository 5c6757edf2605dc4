// No caller yet.

import { View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Card, StatusBadge } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { useThemeColor } from '@/theme/theme-store';
import { Body, Hint, layout, Strong } from './parts';

/** Shows a newcomer what a well-filled product holds. */
export function ProductExampleCard({ compact = false }: { compact?: boolean }) {
  // Colours come from the current theme, so the example follows it like the other cards do.
  const colors = useThemeColor();
  // The two sample prices pass through the outlet's own formatter, so the example shows money the
  // way this outlet writes it. The other values are fixed text.
  const { money } = useOutletMoney();
  // Each entry is icon, label and value, in the order shown. The label also serves as the React
  // key of its row, so two entries must not share one.
  const fields: [icon: IconName, label: string, value: string][] = [
    ['barcode-outline', 'Barcode', '2004829173653'],
    ['pricetag-outline', 'SKU', 'RICE-JAS-1KG'],
    ['cash-outline', 'Selling price', money(1200)],
    ['wallet-outline', 'Cost price', money(900)],
    ['cube-outline', 'Base unit', 'Each — 1 kg bag'],
    ['layers-outline', 'Pack size', 'Carton — 12 bags'],
    ['grid-outline', 'Category', 'Grocery → Grains → Rice'],
    ['archive-outline', 'Stock on hand', '24 bags'],
    ['alert-circle-outline', 'Low stock alert', '5 bags'],
    ['location-outline', 'Shelf label (optional)', 'Aisle 3 — Dry goods'],
  ];
  // `compact` changes only the spacing of the card. The same heading, sample product and ten
  // fields appear either way, so a caller short of room still gets the full length.
  return (
    <Card style={compact ? layout.tight : layout.stack}>
      <StatusBadge label="Example product" tone="primary" />
      <Hint>A well-filled product looks like this</Hint>
      <View style={layout.row}>
        <Icon name="cube" size={28} color={colors.primary} />
        <View style={layout.fill}>
          <Strong variant="lg">Jasmine Rice (1 kg)</Strong>
          <Hint>Ready for POS checkout and marketplace listing</Hint>
        </View>
      </View>
      {fields.map(([icon, label, value]) => (
        <View key={label} style={layout.row}>
          <Icon name={icon} size={18} color={colors.neutral} />
          <View style={layout.fill}>
            <Hint uppercase>{label}</Hint>
            <Body>{value}</Body>
          </View>
        </View>
      ))}
    </Card>
  );
}
