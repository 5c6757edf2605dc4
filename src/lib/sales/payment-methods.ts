import { wordOf } from '@/lib/values/words';
import { tendersThat } from './tenders';

// Sales of the marketplace and of older versions spell a payment method in several ways.

const COD_NAMES = ['cod', 'cash_on_delivery', 'cash-on-delivery', 'cash on delivery'];
export const ON_ACCOUNT_NAMES = ['on_account', 'on-account', 'account'];
const PROVIDER_NAMES = [...tendersThat(({ isCharged }) => isCharged), 'mobile-money', 'momo'];

/** The money is there when the checkout ends. */
export const PAID_AT_ONCE: readonly string[] = [...tendersThat(({ leaves }) => leaves === null), 'momo'];

export const isCodPaymentMethodName = (name: unknown): boolean => COD_NAMES.includes(wordOf(name));

export const isOnAccountPaymentMethod = (name: unknown): boolean => ON_ACCOUNT_NAMES.includes(wordOf(name));

export const isChargedByProvider = (name: unknown): boolean => PROVIDER_NAMES.includes(wordOf(name));

/** The provider may still charge such a sale: only the server can stop that and make it a cash sale. */
export const saleNeedsCashMethodSwitch = isChargedByProvider;
