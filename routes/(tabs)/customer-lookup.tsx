export { CustomerLookupScreen as default } from '@/features/customers/directory/CustomersDirectory';
