/*
 * Switches the screen on and off and keeps it in step with the till's cart and the selected shop.
 * Each operation looks the display up anew, as an Electron bridge or a terminal module behind one
 * common interface. The on/off choice is held in memory and in key-value storage, and saving it
 * tells the subscribed listeners. Once installed, the mirror reopens the screen if the choice is
 * on, pushes a fresh state after each change, and switches the choice off when the display reports
 * itself unavailable.
 */
import { buildCustomerDisplayState, type CustomerDisplayState } from '@/lib/printing/customer-display';
import { getElectronApi } from '@/platform/app/runtime';
import { terminal } from '@/platform/printers/terminal';
import { keyValueStore } from '@/platform/storage/key-value';
import { useAuthStore } from '@/stores/auth-store';
import { getTill, subscribeToTill } from '@/stores/till';

/** The second screen of a till, which faces the customer: the shop's welcome, or the cart. */

const PREFERENCE_KEY = 'customer-display-enabled';

interface DisplayInfo {
  hasSecondary: boolean;
}

interface Display {
  info(): Promise<DisplayInfo> | undefined;
  open(): Promise<{ ok: boolean; error?: string }> | undefined;
  close(): Promise<unknown> | undefined;
  push(state: CustomerDisplayState): Promise<{ ok: boolean }> | undefined;
  onUnavailable(listener: () => void): (() => void) | undefined;
}

function findDisplay(): Display | null {
  const bridge = getElectronApi();
  // Both methods must exist for the bridge to be chosen, otherwise the terminal module gets its
  // turn. The bridge's other methods stay optional: a missing one yields undefined, which callers
  // treat as no answer.
  if (bridge?.getCustomerDisplayInfo && bridge.openCustomerDisplay) {
    return {
      info: () => bridge.getCustomerDisplayInfo?.(),
      open: () => bridge.openCustomerDisplay?.(),
      close: () => bridge.closeCustomerDisplay?.(),
      push: (state) => bridge.pushCustomerDisplayState?.(state),
      onUnavailable: (listener) => bridge.onCustomerDisplayUnavailable?.(listener),
    };
  }
  const module = terminal.display;
  return (
    module && {
      info: () => module.getDisplayInfo(),
      open: () => module.open(),
      close: () => module.close(),
      // The terminal module takes the state as JSON text, while the bridge receives the object
      // itself.
      push: (state) => module.pushState(JSON.stringify(state)),
      onUnavailable(listener) {
        const subscription = terminal.onDisplayUnavailable(listener);
        return () => subscription.remove();
      },
    }
  );
}

/** Nothing about this screen may disturb a sale. */
async function quietly<T>(what: string, step: () => T): Promise<Awaited<T> | null> {
  try {
    // The await has to stay inside the try: returning the bare promise would let a rejection pass
    // the catch and reach the caller.
    return await step();
  } catch (error) {
    console.warn(`[CustomerDisplay] ${what} failed:`, error);
    return null;
  }
}

/**
 * Null means the preference has not been read yet. After the first read or save this value
 * decides, and storage is not asked again.
 */
let isEnabled: boolean | null = null;
let isMirroring = false;
const listeners = new Set<(enabled: boolean) => void>();

export const isCustomerDisplaySupported = () => findDisplay() !== null;

export async function isCustomerDisplayEnabled(): Promise<boolean> {
  if (isEnabled !== null) return isEnabled;
  const stored = await quietly('Reading the preference', () => keyValueStore.getItem(PREFERENCE_KEY));
  // A save may have happened while storage was being read, so `??=` lets that newer choice win
  // over the stored one. A missing entry or a failed read counts as off.
  isEnabled ??= stored === '1' || stored === 'true';
  return isEnabled;
}

export function subscribeCustomerDisplayEnabled(listener: (enabled: boolean) => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

async function savePreference(enabled: boolean): Promise<void> {
  // Memory changes first, so a listener that asks for the preference gets the new value, and the
  // choice holds for this run even when storage fails.
  isEnabled = enabled;
  for (const listener of listeners) void quietly('A listener', () => listener(enabled));
  await quietly('Saving the preference', () =>
    enabled ? keyValueStore.setItem(PREFERENCE_KEY, '1') : keyValueStore.removeItem(PREFERENCE_KEY),
  );
}

export async function getCustomerDisplayInfo(): Promise<DisplayInfo | null> {
  return (await quietly('getDisplayInfo', () => findDisplay()?.info())) ?? null;
}

const currentState = () => buildCustomerDisplayState(getTill()?.lines?.() ?? [], useAuthStore.getState().selectedStore);

export async function pushCustomerDisplayState(state?: CustomerDisplayState): Promise<boolean> {
  // No display, no answer and a failed call all come out as false. The state is built inside the
  // step, so an error while building it is caught too.
  return (await quietly('pushState', () => findDisplay()?.push(state ?? currentState())))?.ok === true;
}

export async function enableCustomerDisplay(): Promise<{ ok: boolean; error?: string; info?: DisplayInfo | null }> {
  const display = findDisplay();
  if (!display)
    return {
      ok: false,
      error: 'Dual monitor requires a native Android build (a development client does not qualify).',
    };
  const info = await getCustomerDisplayInfo();
  const answer = info?.hasSecondary
    ? await display.open()
    : { ok: false, error: 'No second monitor detected. Connect a customer display and try again.' };
  // A failed attempt stores "off", also when the preference was on before: starting without a
  // second monitor therefore clears it.
  await savePreference(Boolean(answer?.ok));
  if (!answer?.ok) return { ok: false, error: answer?.error || 'Could not open the customer display.', info };
  // The mirror pushes only on changes, so a screen that has just opened needs this first state.
  await pushCustomerDisplayState();
  return { ok: true, info };
}

export async function disableCustomerDisplay(): Promise<void> {
  await savePreference(false);
  await quietly('close', () => findDisplay()?.close());
}

/** Shows every change of the cart or the shop, until the returned function is called. */
export function installCustomerDisplayMirror(warn: (message: string) => void): () => void {
  const display = findDisplay();
  // Only one mirror runs at a time. A second caller gets a function that does nothing, so it
  // cannot stop the first one's subscriptions.
  if (!display || isMirroring) return () => {};
  isMirroring = true;

  const mirror = async () => (await isCustomerDisplayEnabled()) && pushCustomerDisplayState();
  // The auth store reports changes that have nothing to do with the shop. Comparing these four
  // fields as one text filters them out; with no shop selected the text is "|||".
  const shopKey = () => {
    const store = useAuthStore.getState().selectedStore;
    return [store?.id, store?.name, store?.logo_url, store?.currency_code].join('|');
  };
  let shownShop = shopKey();
  const stops = [
    subscribeToTill(mirror),
    useAuthStore.subscribe(() => {
      if (shopKey() === shownShop) return;
      shownShop = shopKey();
      void mirror();
    }),
    display.onUnavailable(async () => {
      // This must be read before the save below sets it to false, or the warning would never
      // appear.
      const wasEnabled = await isCustomerDisplayEnabled();
      await savePreference(false);
      if (wasEnabled) warn('Second monitor disconnected. Dual monitor turned off.');
    }),
  ];
  void quietly('Reopening', async () => {
    const { error } = (await isCustomerDisplayEnabled()) ? await enableCustomerDisplay() : {};
    if (error) warn(error);
  });

  return () => {
    // A platform without the unavailable event leaves undefined in the list, hence the optional
    // call. Each stop runs on its own, so one that throws doesn't keep the others subscribed.
    for (const stop of stops.splice(0)) void quietly('Stopping', () => stop?.());
    isMirroring = false;
  };
}
