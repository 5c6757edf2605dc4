export { MerchantCommandScreen as default } from '@/features/reports/merchant/command/MerchantCommandScreen';
