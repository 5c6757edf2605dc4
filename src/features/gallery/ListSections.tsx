/*
 * Shows list rows, stat strips, product pictures, tables, cards and report controls with made-up
 * figures. Amounts go in as whole cents and are turned into text by the money helpers, while the
 * plain strings are shown as written. Nothing here has state: selected, active and loading are
 * fixed props and the handlers are empty, so pressing a sample leaves its data as it was. Only the
 * colours come from outside, through the theme hook.
 */
import { Text } from '@/components/base/Text';
import { ProductListThumb } from '@/components/catalog/ProductListThumb';
import {
  CrmListDivider,
  CrmListSurface,
  CrmQueueRow,
  CrmStatStrip,
  crmCountStatItem,
  crmMoneyStatItem,
} from '@/components/crm';
import { DataTable, ResponsiveInsetCard } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import {
  ActiveStatFilterBar,
  HorizontalCarouselScrollView,
  PageHeaderActions,
  renderStatCard,
} from '@/components/report';
import { formatCurrency, formatCurrencyStatShorthand } from '@/lib/money';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { Row, Section } from './Section';

/**
 * A picture held in the address itself, so the samples that use it need no network. The colours
 * are given by name because a bare # in a data address would start a fragment and cut the drawing
 * short.
 */
const PICTURE =
  'data:image/svg+xml;utf8,<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><rect width="8" height="8" fill="orange"/><circle cx="4" cy="4" r="2.5" fill="white"/></svg>';

/**
 * The table uses the name as the row key, so no two products may share one. Totals are formatted
 * once, when the module loads: 1_204_000 cents is 12,040.00. The sold figures are already text and
 * are not formatted again.
 */
const PRODUCTS = [
  { name: 'Bottled Water (500ml)', sold: '1,204', total: formatCurrency(1_204_000, 'GHS') },
  { name: 'Royal Aroma Thai Jasmine Rice 25 kg', sold: '18', total: formatCurrency(890_100, 'GHS') },
];

/**
 * The base for three stat cards, each of which spreads it and then overrides some fields. The
 * order matters, since a later field wins: the second card keeps the icon and '12 today' but
 * replaces the label and value. Both copies also replace the key, because the cards are siblings
 * and need different ones. The const assertion keeps the icon as an exact name instead of any
 * string.
 */
const ORDERS = {
  key: 'orders',
  label: 'Orders',
  icon: 'receipt-outline',
  value: '128',
  meta: '12 today',
} as const;

/**
 * Gives both forms of one amount under the prop names AvatarListRow expects, so the result can be
 * spread straight into a row. Deriving the full and the short text from the same cents keeps them
 * in agreement. For 4200 the full form stands for 42.00 in GHS; the short form is made without a
 * currency code.
 */
function money(cents: number) {
  return { trailingFull: formatCurrency(cents, 'GHS'), trailingValue: formatCurrencyStatShorthand(cents) };
}

/**
 * The samples cover the edges as well as the usual case: amounts of zero and of many millions, a
 * table with no rows, and a row with no subtitle. The last thumbnail points at a host under
 * .invalid, a name reserved never to resolve, so its picture fails to load on every run. The empty
 * table can return '' as its key because it has no rows to tell apart.
 */
export function ListSections() {
  const colors = useThemeColor();
  const iconColor = colors.primary;
  // The const assertion keeps '600' as a literal; widened to string it would no longer fit the set
  // of weights a text style accepts.
  const strong = { color: colors.neutralStrong, fontSize: FONT_SIZE.md, fontWeight: '600' } as const;
  return (
    <>
      <Section title="Lists">
        <CrmStatStrip
          items={[
            crmMoneyStatItem('owed', 'Owed', 2_468_000),
            crmMoneyStatItem('escrow', 'Escrow', 0),
            crmCountStatItem('orders', 'Orders', 12),
          ]}
        />
        <CrmStatStrip
          items={[
            crmMoneyStatItem('owed', 'Owed', 1_234_567_800),
            crmMoneyStatItem('bought', 'Bought', 9_876_543_200),
            { ...crmMoneyStatItem('paid', 'Paid', 450_000), success: true, emphasize: false },
            crmCountStatItem('visits', 'Visits', 0),
          ]}
          onItemPress={() => {}}
        />
        <CrmListSurface>
          <AvatarListRow
            title="Adom Cold Store & Provisions"
            subtitle="Madina · last order 2 Mar"
            {...money(1_284_550)}
            trailingTone="danger"
            trailingValueBadge="Due"
            trailingValueBadgeTone="danger"
            outstandingRow
            showChevron
            variant="inset"
            onPress={() => {}}
          />
          <CrmListDivider />
          <AvatarListRow
            title="St. Theresa Convent School"
            titleBadge="Cheque"
            subtitle="3 open orders"
            trailingLabel="Waiting"
            trailingTone="warning"
            trailingMeta="24 units"
            selected
            variant="inset"
            onPress={() => {}}
          />
          <CrmListDivider />
          <AvatarListRow title="Walk-in Customer" {...money(4200)} avatarImageUrl={PICTURE} variant="inset" />
          <CrmListDivider />
          <AvatarListRow
            title="Van 2"
            subtitle="A compact row"
            trailingBadge="Isolated"
            badgeTone="warning"
            fieldAccountCompact
            variant="inset"
          />
          <CrmListDivider />
          <CrmQueueRow
            title="Kojo Owusu-Ansah"
            subtitle="Covers East Legon"
            avatarSeed="kojo"
            statusLabel="On the road"
            statusTone="success"
            actionLabel="End Cover"
            actionTone="danger"
            onAction={() => {}}
            onPress={() => {}}
          />
        </CrmListSurface>
        <Row>
          <ProductListThumb name="Bottled Water (500ml)" />
          <ProductListThumb name="Royal Aroma Rice" size={48} />
          <ProductListThumb name="Milo" size={48} imageUrl={PICTURE} />
          <ProductListThumb name="Ideal Milk" size={48} imageUrl="https://missing.invalid/milk.png" />
        </Row>
      </Section>

      <Section title="Tables and cards">
        <DataTable
          columns={[
            { key: 'name', label: 'Product', flex: 2 },
            { key: 'sold', label: 'Sold', width: 52, align: 'right' },
            { key: 'total', label: 'Total', width: 112, align: 'right' },
          ]}
          rows={PRODUCTS}
          keyExtractor={(row) => row.name}
          onRowPress={() => {}}
        />
        <DataTable columns={[{ key: 'name', label: 'Product' }]} rows={[]} keyExtractor={() => ''} />
        <ResponsiveInsetCard
          split
          padded
          header={<Text style={strong}>Osu Main Store</Text>}
          footer={<Text style={strong}>Open until 20:00</Text>}
        >
          <Text style={strong}>Cash ₵1,204.00</Text>
          <Text style={strong}>Mobile Money ₵860.50</Text>
        </ResponsiveInsetCard>
      </Section>

      <Section title="Report pieces">
        <PageHeaderActions
          actions={[
            {
              key: 'filter',
              label: 'Filters',
              icon: 'options-outline',
              // Does nothing, so the filter action stays active with a count of 2 whatever is
              // pressed.
              onPress: () => {},
              active: true,
              badgeCount: 2,
            },
            { key: 'sync', label: 'Refresh', icon: 'refresh', onPress: () => {}, loading: true },
            { key: 'new', label: 'New order', icon: 'add', onPress: () => {}, primary: true },
          ]}
          exportMenu={{ items: [{ key: 'csv', label: 'Download CSV' }] }}
        />
        <HorizontalCarouselScrollView contentContainerStyle={{ gap: 8 }}>
          {renderStatCard({ ...ORDERS, iconColor, onPress: () => {} })}
          {renderStatCard({
            ...ORDERS,
            iconColor,
            key: 'owed',
            label: 'Owed',
            value: '₵24,680,000.00',
            selected: true,
          })}
          {renderStatCard({ ...ORDERS, iconColor, key: 'small' }, null, true)}
        </HorizontalCarouselScrollView>
        <ActiveStatFilterBar label="Owed" value="12" onClear={() => {}} />
      </Section>
    </>
  );
}
