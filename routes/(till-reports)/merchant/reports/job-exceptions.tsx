export { JobExceptionsReport as default } from '@/features/reports/control/JobExceptionsReport';
