export { TransferDetailScreen as default } from '@/features/stock/warehouse/transfers/TransferDetailScreen';
