/*
 * Joins the gate, the cost permission, the search text and a local reading into one bundle for a
 * stock report. The search text goes into both the reader and the frame, so the box and the
 * filtering share one state.
 */
import { useState } from 'react';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { useLocalData } from '@/components/data';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useLeaveWhenRefused, useTillReportGate } from '@/components/report/use-till-report-gate';
import { REPORT_HUB_HREF } from '@/lib/reports/hub';
import { STOCK_ON_HAND_SEARCH_PLACEHOLDER } from '@/lib/reports/stock';
import { STOCK_REPORT_TABLES } from '@/services/reports/stock';
import type { StockReportReader } from './exports';

/** What the stock reports share: who may read, the rows of the open outlet, the search and the way back. */
export function useStockReport<Row>(
  name: string,
  read: (storeId: string) => Promise<Row[]>,
  { isAboutCosts = false } = {},
) {
  const tillGate = useTillReportGate('reports:view_inventory');
  const showsCosts = useCanViewCosts();
  // A report about costs also needs the cost permission. Narrowing comes first because both the
  // leaving and the reading below go by this gate.
  const gate = { ...tillGate, canView: tillGate.canView && (showsCosts || !isAboutCosts) };
  useLeaveWhenRefused(gate);
  const { storeId = '', storeName, generatedBy, money } = gate;
  const [query, setQuery] = useState('');
  const timezone = useStoreTimezone(storeId);
  // A null key stops the read when viewing is refused or no outlet is known.
  const reading = useLocalData(gate.canView && storeId ? `${name}:${storeId}` : null, STOCK_REPORT_TABLES, () =>
    read(storeId),
  );
  const reader: StockReportReader = { storeName, generatedBy, timezone, query, money, showsCosts };
  const frame = {
    reading,
    timezone,
    searchQuery: query,
    onSearchChange: setQuery,
    searchPlaceholder: STOCK_ON_HAND_SEARCH_PLACEHOLDER,
    onBack: useSafeBackHandler(REPORT_HUB_HREF),
  };
  // Empty rows can mean either still loading or no stock; isReady tells them apart.
  return { gate, reader, frame, rows: reading.data ?? [], isReady: reading.status === 'ready' };
}
