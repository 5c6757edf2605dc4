export { LegacyInventoryReportsRedirect as default } from '@/features/stock/redirects';
