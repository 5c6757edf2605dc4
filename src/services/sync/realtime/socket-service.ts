import { io, type Socket } from 'socket.io-client';
import { API_BASE_URL } from '@/constants/api';
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { secureStorage } from '@/lib/access/secure-storage';
import { jitteredBackoffMs } from '@/lib/async/jittered-backoff';
import { createSingleTimer } from '@/lib/async/single-timer';
import { addObservabilityBreadcrumb } from '@/lib/diagnostics/error-reporting';
import { reportSocketReachability } from '@/lib/network';
import { lastSuccessfulSyncAtKeyForStore } from '@/lib/sync/cycle/status-keys';
import { isRecord } from '@/lib/values/guards';
import { isWebBrowser } from '@/platform/app/runtime';
import { authService } from '@/services/access/auth';
import { triggerThrottledSync } from '@/services/local-write/sync-calls';
import { syncService } from '@/services/sync/outbox';
import { provideRealtimeChannel, type RealtimeChannel } from './channel';
import { EventEmitter } from './event-emitter';
import { schedulePullFromSocket } from './pull-wake';

/** A lost connection is tried again by itself, so often at most that a server which comes back isn't overrun. */
const LONGEST_RECONNECT_DELAY_MS = 30_000;
/** A server that said no is asked again much later. */
const FIRST_WAIT_AFTER_REFUSAL_MS = 5000;
const LONGEST_WAIT_AFTER_REFUSAL_MS = 5 * 60_000;

const AUTH_FAILURE = /invalid token|authentication required|jwt|token expired|unauthorized/i;

export const catchupCursorKey = (storeId: string) => `sync:socket_catchup_at:${storeId}`;

type ChannelState = 'disconnected' | 'connecting' | 'authenticated';

/**
 * The connection by which the server tells an outlet's devices at once what has changed. It only ever hurries a pull:
 * whatever is missed here still arrives with the next sync.
 */
class SocketService extends EventEmitter implements RealtimeChannel {
  /** Null until the first connection. */
  deviceId: string | null = null;

  private socket: Socket | null = null;
  private state: ChannelState = 'disconnected';
  /** Stays when the connection is lost, until `disconnect`. */
  private storeId: string | null = null;
  private refusals = 0;
  /** An expired token is renewed once; only a connection that succeeds allows that again. */
  private authRefreshAttempted = false;
  private authRefreshInFlight = false;
  private readonly retryTimer = createSingleTimer();

  getStoreId(): string | null {
    return this.storeId;
  }

  getState(): ChannelState {
    return this.state;
  }

  isConnected(): boolean {
    return this.socket?.connected ?? false;
  }

  /** Opens the channel for the outlet, by default for the open one. Changes nothing while it is open already. */
  async connect(storeId: string | null = null): Promise<void> {
    const outlet = storeId ?? (await secureStorage.getCurrentStoreId());
    if (!outlet || (this.socket && this.storeId === outlet)) return;
    this.storeId = outlet;
    this.openSocket();
  }

  /** Opens the channel anew at once. One that was closed by `disconnect` stays closed. */
  reconnect(): void {
    if (this.storeId) this.openSocket();
  }

  /** After a sleep a connection may look alive for a while and be dead. */
  recoverFromWake(reason: string): void {
    console.log('[Socket] Reconnecting after wake', reason);
    this.reconnect();
  }

  disconnect(): void {
    this.teardownSocket();
    this.storeId = null;
  }

  /** Remembers how far the server's catch-up was taken in. */
  persistAppliedCatchupCursor(cursor: string): void {
    const { storeId } = this;
    if (!storeId) return;
    syncService.setAppStateEntries([{ key: catchupCursorKey(storeId), value: cursor }]).catch((error) => {
      console.warn('[Socket] Failed to keep the catch-up cursor', error);
    });
  }

  private openSocket(): void {
    this.teardownSocket();
    this.state = 'connecting';
    const tokenAtStart = secureStorage.getAuthToken();
    // Without the API's path, which would name another channel.
    const socket = io(new URL(API_BASE_URL).origin, {
      forceNew: true,
      transports: ['websocket', 'polling'],
      tryAllTransports: true,
      reconnectionDelayMax: LONGEST_RECONNECT_DELAY_MS,
      // Asked before every attempt: the token may have been renewed since the last one.
      auth: async (answer) => {
        const token = (await secureStorage.getAuthToken()) ?? (await tokenAtStart);
        answer({ token, storeId: this.storeId });
      },
    });
    socket.on('connect', () => void this.onConnected(socket));
    socket.on('connect_error', (error) => this.onConnectError(socket, error));
    socket.on('disconnect', () => this.onDisconnected(socket));
    socket.onAny((event: string, payload: unknown) => this.receive(event, payload));
    this.socket = socket;
  }

  private teardownSocket(): void {
    const { socket } = this;
    this.retryTimer.disarm();
    this.socket = null;
    this.state = 'disconnected';
    if (!socket) return;
    socket.removeAllListeners();
    socket.offAny();
    socket.disconnect();
    reportSocketReachability(false);
  }

  private async onConnected(socket: Socket): Promise<void> {
    this.state = 'authenticated';
    this.refusals = 0;
    this.authRefreshAttempted = false;
    this.retryTimer.disarm();
    reportSocketReachability(true);
    console.log('[Socket] Connected');
    addObservabilityBreadcrumb({ category: 'socket', message: 'connect' });

    await this.registerDevice(socket);
    // Lost or closed meanwhile, by a sign-out say: the next connection asks for itself.
    if (!socket.connected) return;
    schedulePullFromSocket('connect');
    const since = await this.readLastSyncTimestamp();
    if (since && socket.connected) socket.emit('sync:request', { since });
  }

  /** Makes the device known to the outlet. One that the owner blocked is then told nothing. */
  private async registerDevice(socket: Socket): Promise<void> {
    try {
      this.deviceId = await getOrCreateDeviceId();
      if (socket.connected) socket.emit('device:register', { device_id: this.deviceId });
    } catch (error) {
      console.warn('[Socket] Could not register this device', error);
    }
  }

  private async readLastSyncTimestamp(): Promise<string | null> {
    const { storeId } = this;
    // A browser’s tab takes in nothing but the pull, which brings the same.
    if (!storeId || isWebBrowser()) return null;
    try {
      const keys = [lastSuccessfulSyncAtKeyForStore(storeId), catchupCursorKey(storeId)];
      const times = [...(await syncService.getAppStateValues(keys)).values()];
      return times.sort().at(-1) ?? null;
    } catch (error) {
      console.warn('[Socket] Could not read the time of the last sync', error);
      return null;
    }
  }

  private onDisconnected(socket: Socket): void {
    this.state = 'connecting';
    reportSocketReachability(false);
    // The server closed it on purpose, and such a connection isn't tried again by itself.
    if (!socket.active) this.retryAfterRefusal(socket);
  }

  private onConnectError(socket: Socket, error: Error): void {
    console.warn('[Socket] connect_error:', error.message);
    addObservabilityBreadcrumb({
      category: 'socket',
      message: 'connect_error',
      level: 'warning',
      data: { error: error.message },
    });
    if (!AUTH_FAILURE.test(error.message)) {
      if (!socket.active) this.retryAfterRefusal(socket);
      return;
    }
    if (this.authRefreshInFlight) return;
    if (this.authRefreshAttempted) {
      console.warn('[Socket] Auth connect_error persisted after guarded refresh; tearing down socket');
      this.teardownSocket();
      return;
    }
    void this.renewSession();
  }

  private retryAfterRefusal(socket: Socket): void {
    const waitMs = Math.min(FIRST_WAIT_AFTER_REFUSAL_MS * 2 ** this.refusals, LONGEST_WAIT_AFTER_REFUSAL_MS);
    this.refusals += 1;
    this.retryTimer.arm(jitteredBackoffMs(waitMs), () => socket.connect());
  }

  private async renewSession(): Promise<void> {
    this.authRefreshAttempted = true;
    this.authRefreshInFlight = true;
    let isRenewed = false;
    try {
      isRenewed = (await authService.refreshSession()) === 'refreshed';
      if (!isRenewed) {
        console.warn('[Socket] Guarded session refresh returned null on auth connect_error; tearing down socket');
      }
    } catch (error) {
      console.warn('[Socket] Guarded session refresh failed on auth connect_error', error);
    } finally {
      this.authRefreshInFlight = false;
    }
    // Meanwhile somebody may have signed out, or opened another outlet with a connection that is on its way.
    if (!this.socket || this.socket.active) return;
    if (isRenewed) this.socket.connect();
    else this.teardownSocket();
  }

  private receive(event: string, payload: unknown): void {
    if (event === 'sync:start') {
      console.log('[Socket] Received sync:start, triggering throttled foreground sync...');
      void triggerThrottledSync(5000, 'background');
    } else if (event === 'sync:catchup') {
      const page = isRecord(payload) ? payload : {};
      const count = Array.isArray(page.events) ? page.events.length : 0;
      console.log(`[Socket] Received sync:catchup with ${count} events (hasMore: ${page.hasMore})`);
      this.emit(page.bootstrap_required ? 'sync:bootstrap_required' : 'sync:catchup', page);
    } else {
      this.emit(event, payload);
    }
  }
}

export const socketService = new SocketService();
provideRealtimeChannel(socketService);
