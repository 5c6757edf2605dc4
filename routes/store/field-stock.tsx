export { TillFieldStocksScreen as default } from '@/features/vans/inventory/TillFieldStocksScreen';
