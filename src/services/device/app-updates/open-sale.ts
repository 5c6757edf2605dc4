import { isPendingSaleGuardActive } from '@/platform/app/electron-lifecycle';
import { isElectron } from '@/platform/app/runtime';
import { hasOpenSale } from '@/stores/till';

export const FINISH_SALE_TITLE = 'Finish the sale first';
export const OPEN_SALE_TEXT =
  'An open cart or checkout is in progress. Complete or clear it before installing the update.';

/** An update signs out before it loads the new version, and the sign-out would empty the cart. */
export const blocksUpdate = (): boolean => (isElectron() ? isPendingSaleGuardActive() : hasOpenSale());
