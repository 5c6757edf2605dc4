import { isDevice } from 'expo-device';
import * as Notifications from 'expo-notifications';
import * as TaskManager from 'expo-task-manager';
import type { PushData, PushNotification, PushPlatform } from './push';

export type { PushChannel, PushData, PushNotification, PushPlatform } from './push';

const read = ({ request: { content } }: Notifications.Notification): PushNotification => ({
  title: content.title,
  data: content.data ?? {},
});

/** The task is also run for a tap, which is the listeners' matter. A push's own data comes as JSON text. */
function dataOfTask(payload: Notifications.NotificationTaskPayload | undefined): PushData {
  if (!payload || 'actionIdentifier' in payload) return {};
  const { dataString, ...data } = payload.data ?? {};
  try {
    return dataString ? { ...JSON.parse(dataString) } : data;
  } catch {
    return data;
  }
}

export const pushPlatform: PushPlatform = {
  canReceive: isDevice,
  hasPermission: async () => (await Notifications.getPermissionsAsync()).status === 'granted',
  askPermission: async () => (await Notifications.requestPermissionsAsync()).status === 'granted',
  getToken: async (projectId) => (await Notifications.getExpoPushTokenAsync({ projectId })).data,
  async setChannel({ id, ...channel }) {
    await Notifications.setNotificationChannelAsync(id, {
      ...channel,
      importance: Notifications.AndroidImportance.MAX,
    });
  },
  presentWhen(isShown) {
    Notifications.setNotificationHandler({
      async handleNotification(notification) {
        const shown = isShown(read(notification).data);
        return { shouldShowBanner: shown, shouldShowList: shown, shouldPlaySound: shown, shouldSetBadge: false };
      },
    });
  },
  defineTask(name, run) {
    TaskManager.defineTask<Notifications.NotificationTaskPayload>(name, ({ data, error }) =>
      run({ data: dataOfTask(data), error }),
    );
  },
  async registerTask(name) {
    await Notifications.registerTaskAsync(name);
  },
  async post(content) {
    await Notifications.scheduleNotificationAsync({ content: { ...content, sound: 'default' }, trigger: null });
  },
  takeOpeningTap() {
    const response = Notifications.getLastNotificationResponse();
    if (response) Notifications.clearLastNotificationResponse();
    return response && read(response.notification);
  },
  onReceived(listener) {
    const subscription = Notifications.addNotificationReceivedListener((notification) => {
      // In front, Android also tells of what the task has posted for a push that was heard already. That has no trigger.
      if (notification.request.trigger) listener(read(notification));
    });
    return () => subscription.remove();
  },
  onTapped(listener) {
    const subscription = Notifications.addNotificationResponseReceivedListener(({ notification }) =>
      listener(read(notification)),
    );
    return () => subscription.remove();
  },
};
