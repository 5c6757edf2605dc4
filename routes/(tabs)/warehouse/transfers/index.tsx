export { LegacyTransferListRedirect as default } from '@/features/stock/warehouse/redirects';
