const STORAGE_KEY = 'pos:opening-address';

/** Without the browser's storage there is none. */
function keptAddress(): string | null {
  try {
    return sessionStorage.getItem(STORAGE_KEY);
  } catch {
    return null;
  }
}

/** Until the tabs have loaded, the router's address is that of the first of them all, which nobody asked for. */
export const askedAddress = (): string => keptAddress() ?? location.pathname + location.search;

export function noteAddressStands(): void {
  try {
    sessionStorage.removeItem(STORAGE_KEY);
  } catch {
    // None was kept.
  }
}

/** Whoever reloads in that moment gets back to the page that they had asked for. */
function keepOpeningAddress(load: PerformanceEntry): void {
  if (!('type' in load) || load.type !== 'reload') noteAddressStands();
  history.replaceState(history.state, '', askedAddress());
  try {
    sessionStorage.setItem(STORAGE_KEY, askedAddress());
  } catch {
    // The address stays as it is.
  }
}

if (typeof document !== 'undefined') performance.getEntriesByType('navigation').forEach(keepOpeningAddress);
