export { ListingExceptionsReport as default } from '@/features/reports/control/ListingExceptionsReport';
