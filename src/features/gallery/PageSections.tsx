/*
 * Shows whole page layouts, each inside a frame of fixed height: a report, a loading report, a
 * map, a form and a list with its detail. Each live sample keeps its own small piece of state, and
 * the back buttons and most of the report actions lead nowhere. The map and the customer list
 * share the state of the outer component, while the report has its own. The report's table takes
 * its rows from the low stock data that is also used for printing.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { Text } from '@/components/base/Text';
import { IntervalSelect } from '@/components/dates';
import { Banner, Button, EmptyState, FormScreenLayout, TextField } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { PinMap } from '@/components/map/PinMap';
import { ReportScreenLayout, type ReportStatCard, useReportScreenStyles } from '@/components/report';
import { MasterDetailShell, PATTERN_B } from '@/components/split';
import { INTERVAL_SELECT_STANDARD_IDS, intervalSelectOptions } from '@/lib/dates/interval-select';
import { fieldAgentColor, ON_AGENT_COLOR } from '@/lib/field/visit-map';
import { formatCurrency } from '@/lib/money';
import { useThemeColor } from '@/theme/theme-store';
import { LOW_STOCK } from './low-stock';
import { Section, Window } from './Section';

/**
 * The const assertion keeps the keys and icon names exact, which lets each entry be spread into a
 * typed stat card. The values are ready-made text, not worked out from the rows in the table.
 */
const STATS = [
  { key: 'low', label: 'Low stock', icon: 'trending-down', value: '48', meta: '6 more than last week' },
  { key: 'out', label: 'Out of stock', icon: 'alert-circle-outline', value: '7', meta: 'Since Monday' },
  { key: 'cost', label: 'To restock', icon: 'cash-outline', value: '₵149,980.00', meta: 'At the last cost' },
] as const;

/**
 * Each name is at once the React key, the title and the value kept as the selection, so the names
 * must differ.
 */
const CUSTOMERS = ['Adom Cold Store', 'Kojo Owusu-Ansah'];

/** The last two are at one and the same place. */
const STOPS = [5.5475, 5.5566, 5.5521, 5.5521].map((lat, index) => ({
  id: String(index),
  position: { lat, lng: -0.2086 + Math.min(index, 2) * 0.012 },
  text: String(index + 1),
  color: fieldAgentColor(0),
  textColor: ON_AGENT_COLOR,
  spoken: `Stop ${index + 1}`,
}));

/**
 * One shared handler for controls that must have something to call but have nowhere to go.
 */
const nothing = () => {};

/**
 * The trail is made from the same stops as the pins and in the same order, so the line passes
 * through every pin.
 */
export function PageSections() {
  // Null means that nobody is chosen. The detail element is built on every render, even then, so
  // hasSelection is what tells the shell whether there is a detail to show. Closing the detail
  // page sets null again.
  const [customer, setCustomer] = useState<string | null>(null);
  // Holds a pin's id, which is its index as text: '2' is the pin marked 3. The ids are what tell
  // the last two pins apart, since Math.min(index, 2) gives both the longitude -0.1846 and their
  // latitudes are equal too.
  const [stop, setStop] = useState<string | null>(null);
  return (
    <>
      <Section title="A report">
        <Window height={640}>
          <Report />
        </Window>
        <Window height={240}>
          <ReportScreenLayout title="Orders" compactChrome loading loadingLabel="Loading orders…" />
        </Window>
      </Section>

      <Section title="A map">
        <Window height={360}>
          <PinMap
            label="Visits"
            pins={STOPS}
            trails={[{ id: 'way', color: fieldAgentColor(0), positions: STOPS.map(({ position }) => position) }]}
            selectedId={stop}
            onSelect={setStop}
          />
        </Window>
      </Section>

      <Section title="A form">
        <Window height={400}>
          <FormScreenLayout
            title="New supplier"
            subtitle="Only the name is needed"
            onBack={nothing}
            footer={<Button title="Add supplier" size="lg" style={{ margin: 16, alignSelf: 'center' }} />}
          >
            <TextField label="Name" />
          </FormScreenLayout>
        </Window>
      </Section>

      <Section title="List and detail">
        <Window height={360}>
          <ReportScreenLayout title="Customers" subtitle="Osu Main Store" scrollable={false}>
            <MasterDetailShell
              {...PATTERN_B}
              framed
              master={CUSTOMERS.map((name) => (
                <AvatarListRow
                  key={name}
                  variant="inset"
                  title={name}
                  subtitle="Madina"
                  selected={name === customer}
                  onPress={() => setCustomer(name)}
                />
              ))}
              hasSelection={customer !== null}
              detail={<EmptyState icon="receipt-outline" title={`${customer} has no orders yet`} />}
              page={{ title: 'Customer', onClose: () => setCustomer(null) }}
            />
          </ReportScreenLayout>
        </Window>
      </Section>
    </>
  );
}

/**
 * A component of its own, so typing in its search box renders the report again but not the map or
 * the other frames. The search text and the period feed only their own controls; the table takes
 * no props and shows the same rows throughout.
 */
function Report() {
  const { primary } = useThemeColor();
  const [query, setQuery] = useState('');
  const [period, setPeriod] = useState('thisWeek');
  // Must be one of the keys in STATS for a card to be marked; 'low' marks the first.
  const [chosen, setChosen] = useState('low');
  // Built again on each render, because the selected flag and the icon colour depend on the
  // current choice and theme. The return type checks each card here, where it is made.
  const statCards = STATS.map(
    (stat): ReportStatCard => ({
      ...stat,
      iconColor: primary,
      selected: stat.key === chosen,
      // Sets and never clears, so pressing the chosen card again leaves it chosen and one card is
      // always marked.
      onPress: () => setChosen(stat.key),
    }),
  );
  return (
    <ReportScreenLayout
      title="Stock report"
      subtitle="Osu Main Store"
      onBack={nothing}
      actions={[
        { key: 'filter', label: 'Filters', icon: 'options-outline', onPress: nothing, badgeCount: 2 },
        { key: 'count', label: 'Count', icon: 'clipboard-outline', onPress: nothing, disabled: true },
        { key: 'new', label: 'New order', icon: 'add', onPress: nothing, primary: true },
      ]}
      exportMenu={{ items: [{ key: 'csv', label: 'Download CSV' }] }}
      searchQuery={query}
      onSearchChange={setQuery}
      searchAccessory={
        <IntervalSelect
          selectedId={period}
          options={intervalSelectOptions(INTERVAL_SELECT_STANDARD_IDS)}
          onSelect={setPeriod}
        />
      }
      statCards={statCards}
      syncMessage="Updated 2 minutes ago"
      banner={<Banner tone="warning">3 sales wait for the network.</Banner>}
    >
      <ReportTable />
    </ReportScreenLayout>
  );
}

/**
 * Takes the first 8 of the 48 rows, whose costs run from 4250 to 34000 cents. The second row is
 * drawn as active; for the others the check gives false, which a style array ignores. The code is
 * the key because the names repeat.
 */
function ReportTable() {
  const styles = useReportScreenStyles();
  return (
    <View style={styles.tableShell}>
      <View style={styles.tableMeta}>
        <Text style={styles.tableMetaTitle}>Products</Text>
        <Text style={styles.tableMetaHint}>Lowest first</Text>
      </View>
      <View style={styles.tableHeaderRow}>
        <Text style={[styles.tableHeaderCell, { flex: 1 }]}>Product</Text>
        <Text style={styles.tableHeaderCell}>To restock</Text>
      </View>
      {LOW_STOCK.slice(0, 8).map((row, at) => (
        <View key={row.code} style={[styles.tableRow, at === 1 && styles.tableRowActive]}>
          <Text style={[styles.tableCellStrong, { flex: 1 }]}>{row.name}</Text>
          <Text style={styles.tableCellMono}>{formatCurrency(row.cost, 'GHS')}</Text>
        </View>
      ))}
    </View>
  );
}
