import { create } from 'zustand';

/** The steps between choosing an outlet and working in it, shown by one overlay. One launch runs at a time. */
export interface OutletLaunch {
  /** A launch runs, or has failed and is still shown. */
  active: boolean;
  message: string;
  /** Grows with every line of progress, also a repeated one: a launch that stands still is noticed by it. */
  progressSeq: number;
  error: string | null;
  storeId: string | null;
  /** Calls off the work of the running launch, which looks at it after each step. */
  abortController: AbortController | null;
  // A launch ends when both are true, in whichever order they become so.
  navigationReady: boolean;
  destinationMounted: boolean;
}

interface OutletLaunchStore extends OutletLaunch {
  begin(storeId: string, message?: string): void;
  setMessage(message: string): void;
  /** The destination screen shows. */
  succeed(): void;
  completeNavigation(): void;
  fail(error: string): void;
  dismiss(): void;
}

const OPENING = 'Opening outlet…';

const NOT_ARRIVED = { navigationReady: false, destinationMounted: false };

const IDLE: Omit<OutletLaunch, 'progressSeq'> = {
  active: false,
  message: OPENING,
  error: null,
  storeId: null,
  abortController: null,
  ...NOT_ARRIVED,
};

const isLaunching = ({ active, error }: OutletLaunch) => active && error === null;

export const useOutletLaunchStore = create<OutletLaunchStore>()((set, get) => ({
  ...IDLE,
  progressSeq: 0,

  begin(storeId, message = OPENING) {
    get().abortController?.abort();
    set(({ progressSeq }) => ({
      ...IDLE,
      active: true,
      storeId,
      message,
      progressSeq: progressSeq + 1,
      abortController: new AbortController(),
    }));
  },

  setMessage(message) {
    if (get().active) set(({ progressSeq }) => ({ message, progressSeq: progressSeq + 1 }));
  },

  // Work that got this far goes on in the background, so its controller is dropped and not aborted.
  succeed() {
    if (isLaunching(get())) set(get().navigationReady ? IDLE : { destinationMounted: true });
  },

  completeNavigation() {
    if (isLaunching(get())) set(get().destinationMounted ? IDLE : { navigationReady: true });
  },

  fail(error) {
    get().abortController?.abort();
    set({ active: true, error, message: 'Could not open outlet', abortController: null, ...NOT_ARRIVED });
  },

  dismiss() {
    get().abortController?.abort();
    set(IDLE);
  },
}));

const { getState, subscribe } = useOutletLaunchStore;

export const beginOutletLaunch = (storeId: string, message?: string): void => getState().begin(storeId, message);
export const setOutletLaunchMessage = (message: string): void => getState().setMessage(message);
export const succeedOutletLaunch = (): void => getState().succeed();
export const completeOutletNavigation = (): void => getState().completeNavigation();
export const failOutletLaunch = (error: string): void => getState().fail(error);
export const dismissOutletLaunch = (): void => getState().dismiss();
export const isOutletLaunchActive = (): boolean => getState().active;

/** For work that must not slow a launch down: true once no launch runs, false when this outlet's won't succeed. */
export function waitForOutletLaunch(storeId: string, signal: AbortSignal): Promise<boolean> {
  return new Promise((resolve) => {
    const finish = (isOpen: boolean) => {
      stopWatching();
      signal.removeEventListener('abort', look);
      resolve(isOpen);
    };
    const look = () => {
      const launch = getState();
      if (signal.aborted || launch.error !== null || (launch.active && launch.storeId !== storeId)) finish(false);
      else if (!launch.active) finish(true);
    };
    const stopWatching = subscribe(look);
    signal.addEventListener('abort', look);
    look();
  });
}
