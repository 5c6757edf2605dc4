/** What the rest of the application asks of the realtime connection to the server. */
export interface RealtimeChannel {
  /** The outlet whose changes arrive, or null while no outlet is attached. */
  getStoreId(): string | null;
  getState(): unknown;
  isConnected(): boolean;
  reconnect(): void;
  /** Restores the connection after the device slept; the reason is for the log. */
  recoverFromWake(reason: string): void;
  disconnect(): void;
}

let channel: RealtimeChannel | null = null;
let cancelPendingPull: (() => void) | null = null;

/** The client hands itself over when it loads, so that signing in doesn't wait for its code. */
export function provideRealtimeChannel(loaded: RealtimeChannel | null): void {
  channel = loaded;
}

/** Null until the client was loaded; then nothing is connected. */
export function getRealtimeChannel(): RealtimeChannel | null {
  return channel;
}

/** Whoever waits to answer a realtime event with a pull says here how to call that off. */
export function registerSocketPullCanceller(cancel: () => void): void {
  cancelPendingPull = cancel;
}

export function cancelRegisteredSocketPull(): void {
  cancelPendingPull?.();
}
