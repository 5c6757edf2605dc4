/*
 * Shows which payments stand behind one money-in figure. The route's parameters become a line and
 * a period, useMoneyView turns the period into a query with the right scope, and useMoneyIn reads
 * it. That one reading feeds the list, the two figures and the export, so the three agree. A
 * pressed row leads to the cheque sheet, the order's timeline or the customer's credit tab,
 * depending on the line and on which ids the row carries.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { ChequeSheet } from '@/components/cheques/ChequeSheet';
import { rowMoney } from '@/components/crm';
import { Loaded } from '@/components/data';
import { Banner, Button, EmptyState } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { LongList } from '@/components/kit/LongList';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useChequeBanks } from '@/components/payments/use-cheque-banks';
import { openOrderTimeline } from '@/components/receipts/open-order-timeline';
import { ReportScreenLayout } from '@/components/report';
import { useReportExport } from '@/components/report/frame/use-report-export';
import { useTillReportGate } from '@/components/report/use-till-report-gate';
import { customRangeId, dateRangeLabel } from '@/lib/reports/date-range-id';
import { moneyInLineCents, moneyInLineLabel, moneyInLineRows } from '@/lib/reports/money-in/lines';
import { LINE_KEYS, type MoneyInEvent } from '@/lib/reports/money-in/types';
import { useThemeColor } from '@/theme/theme-store';
import { useMoneyIn, useMoneyView } from '../use-home-figures';
import { buildLineHtml, EMPTY_LINE, rowSubtitle, rowTitle, scopeLabel } from './line-report';
import { METHOD_ICONS } from './method-icons';

/** The rows that make up one figure of Home's money in. */
export function MoneyInLineScreen() {
  const colors = useThemeColor();
  const params = useLocalSearchParams<{ line?: string; preset?: string; start?: string; end?: string }>();
  const { preset = 'today', start = '', end = '' } = params;
  // The line comes from the address, so it can be missing or unknown; both give 'cash'. Searching
  // LINE_KEYS also returns a typed key in place of a loose string.
  const line = LINE_KEYS.find((key) => key === params.line) ?? 'cash';
  const view = useMoneyView({ preset, customStart: start, customEnd: end });
  const reading = useMoneyIn(view);
  const gate = useTillReportGate('reports:view_sales');
  const { money, storeId, can } = gate;
  const context = { line, timezone: view.timezone, banks: useChequeBanks() };
  // Null leaves the sheet without a cheque; otherwise this is the ledger id of the pressed row.
  const [chequeId, setChequeId] = useState<string | null>(null);

  // Undefined until the reading is ready, which lets the figures show a dash instead of a false
  // zero.
  const result = reading.status === 'ready' ? reading.data : undefined;
  const rows = result ? moneyInLineRows(result, line) : [];
  const title = moneyInLineLabel(line);
  // A custom period needs its two dates packed into an id first; the other presets are passed on
  // as they are.
  const periodLabel = dateRangeLabel(preset === 'custom' ? customRangeId({ start, end }) : preset);
  // Anybody may print what they took themselves.
  const exportMenu = useReportExport(
    { ...gate, canExport: gate.canExport || !view.wholeShop },
    result
      ? {
          title,
          fileName: `money_in_${line}_${view.today}`,
          rowCount: rows.length,
          // The page is built from the whole result, not from `rows`; buildLineHtml picks its rows
          // with the same moneyInLineRows, so they match rowCount.
          html: () => buildLineHtml({ ...context, result, money, periodLabel, wholeShop: view.wholeShop }),
        }
      : null,
  );

  // The first test that fits wins. On the cheque line the ledger id decides alone: a cheque
  // without one cannot be pressed, even when it has a sale. On other lines a sale goes before a
  // customer, whose page also needs the right to read customers. Undefined hides the chevron as
  // well.
  function openerOf({ ledgerId, saleId, customerId }: MoneyInEvent): (() => void) | undefined {
    if (line === 'cheque') return ledgerId ? () => setChequeId(ledgerId) : undefined;
    if (saleId) return () => openOrderTimeline(saleId, storeId);
    if (!customerId || !can('customers', 'read')) return undefined;
    return () => router.push(`/customer/${encodeURIComponent(customerId)}?tab=credit`);
  }

  // A cheque row opens its cheque, so a sale behind it gets a button of its own below the row.
  const renderRow = (row: MoneyInEvent) => {
    const { saleId, customerName } = row;
    const open = openerOf(row);
    return (
      <View>
        <AvatarListRow
          variant="inset"
          subtitleWraps
          title={rowTitle(row)}
          subtitle={rowSubtitle(row, context)}
          avatarSeed={row.customerId ?? saleId ?? row.id}
          avatarIcon={customerName ? undefined : METHOD_ICONS[row.method]}
          {...rowMoney(row.amountCents, gate.currencyCode)}
          showChevron={open !== undefined}
          accessibilityLabel={line === 'cheque' ? `Cheque details for ${customerName || 'payment'}` : undefined}
          onPress={open}
        />
        {line === 'cheque' && saleId ? (
          <Button
            size="sm"
            variant="ghost"
            title="Open timeline"
            accessibilityLabel="Open order timeline"
            onPress={() => openOrderTimeline(saleId, storeId)}
            style={styles.link}
          />
        ) : null}
      </View>
    );
  };

  const figures = [
    { key: 'total', label: 'Total', value: result ? money(moneyInLineCents(result, line)) : '—' },
    { key: 'entries', label: 'Entries', value: result ? String(rows.length) : '—' },
  ].map((figure) => ({ ...figure, iconColor: colors.primary }));
  // This is the one return, and it calls useSafeBackHandler in its props: an earlier return would
  // skip that hook and break the order React relies on.
  return (
    <ReportScreenLayout
      title={title}
      subtitle={`${periodLabel} · ${scopeLabel(view.wholeShop)}`}
      onBack={useSafeBackHandler()}
      exportMenu={exportMenu}
      statCards={view.hasMoney ? figures : []}
      compactStats={false}
      banner={result?.olderSales ? <Banner tone="warning">{result.olderSales}</Banner> : null}
      loading={view.isDeciding}
      scrollable={false}
    >
      {view.hasMoney ? (
        <Loaded from={reading} what="this money">
          {() => (
            <LongList
              rows={rows}
              keyOf={(row) => row.id}
              renderRow={renderRow}
              empty={<EmptyState icon="wallet-outline" title={EMPTY_LINE} />}
            />
          )}
        </Loaded>
      ) : (
        <EmptyState icon="lock-closed-outline" title="Money in is for those who sell." />
      )}
      <ChequeSheet chequeId={chequeId} onClose={() => setChequeId(null)} />
    </ReportScreenLayout>
  );
}

const styles = StyleSheet.create({ link: { alignSelf: 'flex-start', marginLeft: 56 } });
