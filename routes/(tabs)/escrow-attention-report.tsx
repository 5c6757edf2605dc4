export { EscrowAttentionReportRoute as default } from '@/features/payouts/routes';
