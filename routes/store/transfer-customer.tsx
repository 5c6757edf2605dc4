export { TransferCustomerRedirect as default } from '@/features/team-ops/assignment/CoverCustomersScreen';
