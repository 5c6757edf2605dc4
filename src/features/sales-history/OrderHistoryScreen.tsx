import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { CrmStatStrip } from '@/components/crm';
import { crmCountStatItem, crmMoneyStatItem } from '@/components/crm/stat-items';
import { formatStoreDate } from '@/lib/dates/store-instant';
import { buildHistoryCsv, type HistoryColumnKey } from '@/lib/orders/report/csv';
import { findOrderByFocusSaleId } from '@/lib/orders/report/filters';
import { standingCentsOf } from '@/lib/orders/report/row';
import {
  formatReportMethodLabel,
  orderReturnsListSubtitle,
  orderReturnsTrailingMeta,
} from '@/lib/orders/report/wording';
import { sumCents } from '@/lib/sales/cents';
import { wordOf } from '@/lib/values/words';
import { SaleDetail } from './detail/SaleDetail';
import { useSaleActions } from './detail/use-sale-actions';
import { ReportFrame } from './frame/ReportFrame';
import { useOrderReport } from './frame/use-order-report';
import { ORDER_RETURNS_VIEW } from './frame/views';
import { byDay } from './list/by-day';
import { ListBesideDetail, useIsSplit } from './list/ListBesideDetail';
import { OrderRow } from './list/OrderRow';
import { DayHeader, ReportList, Ruled } from './list/ReportList';

const EXPORTED: HistoryColumnKey[] = [
  'orderId',
  'date',
  'status',
  'source',
  'payment',
  'customer',
  'institution',
  'salesperson',
  'delivery',
  'items',
  'total',
];

/** Other screens open it on one sale, of whatever day. */
export function OrderHistoryScreen() {
  const { saleId } = useLocalSearchParams<{ saleId?: string | string[] }>();
  const focusSaleId = wordOf([saleId].flat()[0]);
  return <OrderHistory key={focusSaleId} focusSaleId={focusSaleId} />;
}

function OrderHistory({ focusSaleId }: { focusSaleId: string }) {
  const report = useOrderReport(ORDER_RETURNS_VIEW, [focusSaleId]);
  const { gate, timezone, rows } = report;
  const { actionsOf, dialog } = useSaleActions(report);
  const isSplit = useIsSplit();
  const [openId, setOpenId] = useState(focusSaleId);
  const open = findOrderByFocusSaleId(openId === focusSaleId ? report.loaded : rows, openId);
  const detail = open && <SaleDetail inline={!isSplit} report={report} row={open} actions={actionsOf(open)} />;

  const online = rows.filter((row) => row.saleChannel.startsWith('marketplace')).length;
  const stats = [
    crmCountStatItem('orders', 'Orders', rows.length),
    {
      ...crmMoneyStatItem('value', 'Value', sumCents(rows, standingCentsOf), gate.currencyCode),
      emphasize: true,
      flex: 2.25,
    },
    crmCountStatItem('in_store', 'In-store', rows.length - online),
    crmCountStatItem('online', 'Online', online),
  ];
  const list = (
    <ReportList
      report={report}
      entries={byDay(rows, timezone)}
      keyOf={(entry) => entry.key}
      render={(entry) => {
        if (entry.type === 'header')
          return <DayHeader title={entry.title} sum={gate.money(entry.sumCents)} count={entry.count} noun="ticket" />;
        const row = entry.item;
        const isOpen = row.id === open?.id;
        return (
          <Ruled>
            <OrderRow
              row={row}
              subtitle={orderReturnsListSubtitle(
                row.institutionName,
                formatStoreDate(row.orderDate, timezone),
                formatReportMethodLabel(row.paymentMethod),
              )}
              status={orderReturnsTrailingMeta(row)}
              currencyCode={gate.currencyCode}
              selected={isOpen}
              onPress={() => setOpenId(isOpen && !isSplit ? '' : row.id)}
            />
            {isOpen && !isSplit ? detail : null}
          </Ruled>
        );
      }}
    />
  );
  return (
    <>
      <ReportFrame
        report={report}
        csv={{ rowCount: rows.length, build: () => buildHistoryCsv(rows, EXPORTED, false, timezone) }}
      >
        <ListBesideDetail
          summary={<CrmStatStrip items={stats} />}
          list={list}
          detail={detail}
          prompt="Choose a sale to see its items and receipt"
        />
      </ReportFrame>
      {dialog}
    </>
  );
}
