export { TransferFormScreen as default } from '@/features/stock/warehouse/transfers/TransferFormScreen';
