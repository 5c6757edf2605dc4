export { CustomersDirectory as default } from '@/features/customers/directory/CustomersDirectory';
