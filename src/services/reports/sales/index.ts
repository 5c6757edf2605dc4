export { loadCashierReport } from './cashiers';
export { listDayTotals, listReductions, type Reduction } from './day-totals';
export * from './insights';
export { loadSalesReport, type SalesReportDays } from './load';
export { listCategorySales, listSalesByHour, listTopCustomers } from './paid-sales';
export type { ReportPeriod } from './period';
export { SALES_REPORT_TABLES } from './sources';
export { loadTaxRows } from './tax';
