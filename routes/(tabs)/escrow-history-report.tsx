export { EscrowHistoryReportRoute as default } from '@/features/payouts/routes';
