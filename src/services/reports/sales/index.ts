export { listDayTotals, listReductions, type Reduction } from './day-totals';
export * from './insights';
export { listCategorySales, listSalesByHour, listTopCustomers } from './paid-sales';
export type { ReportPeriod } from './period';
export { SALES_REPORT_TABLES } from './sources';
export { loadTaxRows } from './tax';
export { loadSalesReport, type SalesReportDays } from './load';
export { loadCashierReport } from './cashiers';
