export { PaymentMixScreen as default } from '@/features/reports/sales/PaymentMixScreen';
