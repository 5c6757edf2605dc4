export { ReceiveScreen as default } from '@/features/stock/receive/ReceiveScreen';
