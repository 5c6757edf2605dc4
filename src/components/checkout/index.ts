export { checkoutCustomerLines } from '@/lib/checkout/checkout-customer';
export { AgreedPriceButton } from './agreed-price/AgreedPriceButton';
export { CheckoutCustomerCard } from './customer/CheckoutCustomerCard';
export { CustomerQuickSelect } from './customer/CustomerQuickSelect';
export { RegisterSaleModals } from './RegisterSaleModals';
export { SaleFulfilmentSection } from './sale/SaleFulfilmentSection';
export { SaleNotices } from './sale/SaleNotices';
export { type RegisterSale, useRegisterSaleFlow } from './sale/use-register-sale-flow';
export { useSaleShortcuts } from './sale/use-sale-shortcuts';
