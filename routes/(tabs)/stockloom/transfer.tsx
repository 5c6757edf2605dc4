export { TransferScreen as default } from '@/features/stock/transfer/TransferScreen';
