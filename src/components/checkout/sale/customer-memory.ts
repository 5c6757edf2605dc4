import type { Customer } from '@/services/customers';

/** Shared by the register, the cart and the checkout page, so that each shows the customer before it has read them. */
let remembered: Customer | null = null;

export function rememberCheckoutCustomer(customer: Customer | null): void {
  remembered = customer;
}

export const recallCheckoutCustomer = (customerId: string | null | undefined): Customer | null =>
  customerId && remembered?.id === customerId ? remembered : null;

export const resetCheckoutCustomerMemory = (): void => rememberCheckoutCustomer(null);
