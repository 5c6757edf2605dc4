import { formatPhoneForStorage } from '@/lib/customers/phone';
import { applyServerCustomerOwnership, claimCustomer } from './claim';
import { createCustomer } from './create';
import {
  exportCustomersCsv,
  getCustomerDirectoryStats,
  getCustomersByStore,
  getTotalOutstandingCredit,
  quickSearch,
  searchOutletPersonOwners,
} from './directory';
import {
  assertPhoneUniqueOnline,
  checkDuplicateCustomer,
  checkDuplicatePhone,
  findOutletPhoneLabels,
} from './duplicates';
import { businessCreditVerdict, findPersonProfileForOutlet } from './profiles';
import { getCustomerBalanceSnapshots, getCustomerById, storeCountryCode } from './read';
import { deleteCustomer, updateCustomer } from './update';
import { getOrCreateDefaultCustomer } from './walk-in';

export { CustomerClaimError, isCustomerClaimError } from './claim';
export {
  type CreditFilter,
  type DirectoryPage,
  type OwnerMatch,
  QUICK_SEARCH_LIMIT,
  queryStoreOutstandingCredit,
} from './directory';
export type { Customer } from './read';

/** An outlet's book of customers. What they owe and pay is in `services/receivables`. */
export const customerService = {
  getCustomerById,
  getCustomerBalanceSnapshots,
  getCustomersByStore,
  quickSearch,
  getCustomerDirectoryStats,
  getTotalOutstandingCredit,
  exportCustomersCsv,
  searchOutletPersonOwners,

  createCustomer,
  updateCustomer,
  deleteCustomer,
  getOrCreateDefaultCustomer,
  claimCustomer,
  applyServerCustomerOwnership,

  storeCountryCode,
  resolveStoreCountryCode: storeCountryCode,
  formatPhoneForStorage,
  checkDuplicatePhone,
  checkDuplicateCustomer,
  assertPhoneUniqueOnline,
  findOutletPhoneLabels,
  findPersonProfileForOutlet,
  businessCreditVerdict,
};
