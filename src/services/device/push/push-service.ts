/*
 * Fetches a push token, gives it to the server for the stored outlet, and passes sync pushes on to
 * a single handler. Failing to fetch or send the token comes back as null or false, so a caller
 * can try again. The platform's listeners are set up with the first handler and stay until
 * `teardown`, while the handler alone may come and go. A push that finds no handler is only
 * logged.
 */
import { PUSH_PROJECT_ID } from '@/constants/deployment';
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { secureStorage } from '@/lib/access/secure-storage';
import { isForAnotherOutlet, readSyncPush, type SyncPushData } from '@/lib/messages/sync-push';
import { filledText } from '@/lib/values/server-row';
import { type PushNotification, pushPlatform } from '@/platform/app/push';
import { notificationHistoryService } from '@/services/messages/notification-history';
import { replaceRoute } from '@/stores/navigation';
import { offerOutletSwitch } from './switch-offer';
import { mayGetToken, prepareForPushes, sendToken } from './token';

export type PushSource = 'receive' | 'tap';
type SyncPushHandler = (data: SyncPushData, context: { source: PushSource }) => unknown;

/** The application that a tap has just opened gets this long to install its handler. */
const OPENING_TAP_DELAY_MS = 1000;

/** This installation's push token, and the pushes that come or are tapped while the application runs. */
class PushService {
  /**
   * Kept once obtained, so a later `registerWithServer` skips the permission and the fetching
   * until `clearState` empties it.
   */
  private token: string | null = null;
  /** Set once the server has the token. */
  private deviceId: string | null = null;
  /**
   * An empty list means that nothing is listening, and `onSyncNotification` sets listeners up only
   * then.
   */
  private stopListeners: (() => void)[] = [];
  private syncCallback: SyncPushHandler | null = null;

  getToken = () => this.token;
  getDeviceId = () => this.deviceId;
  isRegistered = () => this.deviceId !== null;

  async register(): Promise<string | null> {
    if (!(await mayGetToken())) return null;
    try {
      this.token = await pushPlatform.getToken(PUSH_PROJECT_ID);
      console.log('[PushService] Push token obtained');
      await prepareForPushes();
      return this.token;
    } catch (error) {
      console.error('[PushService] Failed to get push token:', error);
      return null;
    }
  }

  async registerWithServer(): Promise<boolean> {
    const token = this.token ?? (await this.register());
    if (!token) return false;
    try {
      const deviceId = await getOrCreateDeviceId();
      const storeId = await secureStorage.getCurrentStoreId();
      // Without a stored outlet there is nobody to register the token for. It stays in memory for
      // the next try.
      if (!storeId) {
        console.log('[PushService] No store ID available, skipping server registration');
        return false;
      }
      await sendToken(storeId, deviceId, token);
      // Set only after the server has accepted the token, because `isRegistered` judges by this
      // field alone.
      this.deviceId = deviceId;
      console.log('[PushService] Token registered with server for device:', deviceId);
      return true;
    } catch (error) {
      console.error('[PushService] Failed to register token with server:', error);
      return false;
    }
  }

  /** There is one handler: a later one takes its place. */
  onSyncNotification(handler: SyncPushHandler): void {
    // An opening tap is passed on by a timer, so the handler stored on the next line is in place
    // before it fires.
    if (this.stopListeners.length === 0) this.setupListeners();
    this.syncCallback = handler;
  }

  /** Takes the handler away. The platform's listeners stay. */
  removeListeners(): void {
    this.syncCallback = null;
  }

  teardown(): void {
    // `splice(0)` empties the list while handing over its functions. A second call therefore stops
    // nothing twice, and the next handler sets up new listeners.
    for (const stop of this.stopListeners.splice(0)) stop();
    this.removeListeners();
  }

  clearState(): void {
    this.token = null;
    this.deviceId = null;
    this.teardown();
  }

  private setupListeners(): void {
    // The tap is taken now but passed on a second later, to whichever handler is installed by
    // then. It goes straight there without the outlet check that `tapped` makes, so the handler
    // has to judge the outlet itself.
    const opening = readSyncPush(pushPlatform.takeOpeningTap()?.data ?? {});
    if (opening)
      setTimeout(() => this.pass(opening, 'tap', 'No callback for initial notification'), OPENING_TAP_DELAY_MS);
    this.stopListeners = [
      pushPlatform.onReceived((notification) => this.received(notification)),
      pushPlatform.onTapped((notification) => void this.tapped(notification)),
    ];
  }

  private received({ data }: PushNotification): void {
    // Without its title: whoever uses the device reads the log, and what a push says is for one person.
    notificationHistoryService.addDebugEvent({
      title: 'push:received',
      body: filledText(data.type) || 'push',
      data: { deviceId: this.deviceId, type: data.type, scope: data.scope },
    });
    const push = readSyncPush(data);
    // The outlet isn't checked here either: a push that arrives goes to the handler whatever
    // outlet it names.
    if (push) this.pass(push, 'receive', 'No callback registered for sync notification - sync will be missed!');
    else console.log('[PushService] Notification received:', data.type);
  }

  private async tapped({ data }: PushNotification): Promise<void> {
    const push = readSyncPush(data);
    if (!push) return;
    const target = push.store_id;
    // Only a tap for the stored outlet reaches the handler from here. For another one the person
    // is asked, and a yes opens the store selection. The id is encoded for the URL: `other/outlet`
    // becomes `other%2Foutlet`.
    if (!isForAnotherOutlet(target, await secureStorage.getCurrentStoreId())) {
      this.pass(push, 'tap', 'No callback registered for sync notification');
    } else if (await offerOutletSwitch(push)) {
      replaceRoute(`/(auth)/store-selection?variant=switch&targetStoreId=${encodeURIComponent(target)}`);
    }
  }

  /**
   * What the handler returns is dropped, so an asynchronous one has to deal with its own failures.
   */
  private pass(push: SyncPushData, source: PushSource, withoutHandler: string): void {
    if (this.syncCallback) this.syncCallback(push, { source });
    else console.warn(`[PushService] ${withoutHandler}`);
  }
}

export const pushService = new PushService();
