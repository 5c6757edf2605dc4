export { DataUsageScreen as default } from '@/features/settings/pages/DataUsageScreen';
