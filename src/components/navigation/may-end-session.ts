import { isWorkTypedElsewhere } from '@/stores/typed-work';
import { type DropOptions, mayLeavePage } from './safe-back';
import { askToDrop } from './use-leave-question';

/** Asks before typed work goes with the session, in any tab of the browser. What was typed here is dropped last. */
export const mayEndSession = async (options?: DropOptions): Promise<boolean> =>
  (!(await isWorkTypedElsewhere()) || (await askToDrop('Something typed in another browser tab isn’t saved yet.'))) &&
  (await mayLeavePage(options));
