import type { Till } from '@/stores/till';

/** A till without a sale. Tests change what they look at. */
export const IDLE_TILL: Till = {
  storeId: () => null,
  setStoreId: () => {},
  hasLines: () => false,
  isMidSale: () => false,
  subscribe: () => () => {},
  park: async () => {},
  repointCustomer: () => {},
  flush: async () => {},
};
