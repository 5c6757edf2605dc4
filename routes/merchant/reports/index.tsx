export { MerchantReportsIndexScreen as default } from '@/features/reports/merchant/library/MerchantReportsIndexScreen';
