import type { FacetKey } from '@/lib/orders/report/filters';
import { ORDER_REPORT_STATUS_OPTIONS, type OrderReportStatusKey } from '@/lib/orders/report/row';
import {
  PAYMENT_FOLLOW_UP_DEFAULT_DATE_PRESET,
  PAYMENT_FOLLOW_UP_DEFAULT_STATUSES,
  PAYMENT_FOLLOW_UP_EMPTY_COPY,
  PAYMENT_FOLLOW_UP_STATUS_KEYS,
} from '@/lib/receivables/follow-up/tickets';

export interface ReportView {
  title: string;
  permission: string;
  /** Of the exported file. */
  fileName: string;
  preset: string;
  statusKeys: readonly OrderReportStatusKey[];
  defaultStatuses: readonly string[];
  facets: readonly FacetKey[];
  emptyCopy: string;
  hasOrigins?: boolean;
  /** It shows what is still due on the sales. */
  readsAccounts?: boolean;
  deliveriesOnly?: boolean;
  unpaidOnly?: boolean;
  /** What its search goes through. */
  searched?: string;
}

const ALL_STATUSES = ORDER_REPORT_STATUS_OPTIONS.map(({ key }) => key);

export const SALES_VIEW: ReportView = {
  title: 'Sales',
  permission: 'sales:read',
  fileName: 'order_history_report',
  preset: 'today',
  statusKeys: [],
  defaultStatuses: [],
  facets: ['money', 'channels', 'payments', 'customers', 'salespeople'],
  hasOrigins: true,
  readsAccounts: true,
  emptyCopy:
    'No matching sales for this range. Try another date or filter. Tap a row to expand line items, return, or receipt.',
};

export const ORDER_RETURNS_VIEW: ReportView = {
  title: 'Order history',
  permission: 'orders:read',
  fileName: 'order_history_report',
  preset: 'today',
  statusKeys: ALL_STATUSES,
  defaultStatuses: [],
  facets: ['channels', 'payments', 'customers', 'institutions', 'salespeople'],
  readsAccounts: true,
  emptyCopy:
    'No matching orders for this range. Try another date or filter. Undo sale and view receipt stay on the selected ticket.',
};

export const DELIVERY_SCHEDULE_VIEW: ReportView = {
  title: 'Delivery schedule',
  permission: 'orders:read',
  fileName: 'delivery_schedule_report',
  preset: 'all',
  statusKeys: ['packed', 'ready_for_delivery', 'out_for_delivery', 'delivered'],
  defaultStatuses: ['packed', 'out_for_delivery'],
  facets: ['institutions'],
  deliveriesOnly: true,
  emptyCopy:
    'No delivery orders for these filters. Status defaults to Packed and Out for delivery — open Filters to include more statuses or widen the date.',
};

export const PAYMENT_FOLLOW_UP_VIEW: ReportView = {
  title: 'Debts',
  permission: 'customers:read',
  fileName: 'payment_follow_up_report',
  preset: PAYMENT_FOLLOW_UP_DEFAULT_DATE_PRESET,
  statusKeys: PAYMENT_FOLLOW_UP_STATUS_KEYS,
  defaultStatuses: PAYMENT_FOLLOW_UP_DEFAULT_STATUSES,
  facets: [],
  readsAccounts: true,
  unpaidOnly: true,
  searched: 'Customer or phone number',
  emptyCopy: PAYMENT_FOLLOW_UP_EMPTY_COPY,
};

const SOLD_STATUSES = ALL_STATUSES.filter((key) => key !== 'cancelled');

export const LINE_ITEMS_VIEW: ReportView = {
  title: 'Product sales',
  permission: 'reports:view_sales',
  fileName: 'product_sales_report',
  preset: 'today',
  statusKeys: SOLD_STATUSES,
  defaultStatuses: SOLD_STATUSES,
  facets: ['customers', 'institutions', 'salespeople'],
  emptyCopy: 'Nothing was sold in this range. Try another date or filter.',
};
