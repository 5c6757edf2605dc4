export { StoreAssetsRedirect as default } from '@/features/stock/warehouse/redirects';
