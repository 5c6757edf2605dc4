export { AddCustomerModal } from './add-customer/AddCustomerModal';
