export type PushData = Readonly<Record<string, unknown>>;

export interface PushNotification {
  title: string | null;
  data: PushData;
}

/** A kind of notification that Android lets people switch on and off. Each is of the highest importance. */
export interface PushChannel {
  id: string;
  name: string;
  vibrationPattern: number[];
  lightColor: string;
}

type Listen = (listener: (notification: PushNotification) => void) => () => void;

/** The platform's push notifications. */
export interface PushPlatform {
  /** False on an emulator, and wherever there is no push at all. */
  canReceive: boolean;
  hasPermission(): Promise<boolean>;
  askPermission(): Promise<boolean>;
  getToken(projectId: string): Promise<string>;
  setChannel(channel: PushChannel): Promise<void>;
  /** Decides for each push that comes in the foreground whether it is shown and heard. */
  presentWhen(isShown: (data: PushData) => boolean): void;
  /** Call this while the bundle loads: the system may start the application for a push alone. */
  defineTask(name: string, run: (push: { data: PushData; error: unknown }) => Promise<void>): void;
  registerTask(name: string): Promise<void>;
  post(notification: { title: string; body: string; data: PushData }): Promise<void>;
  /** The notification whose tap opened the application. It is given once. */
  takeOpeningTap(): PushNotification | null;
  onReceived: Listen;
  onTapped: Listen;
}

const absent = () => Promise.reject(new Error('There are no push notifications here.'));

/** A browser and the desktop shell get none: the realtime channel wakes them. */
export const pushPlatform: PushPlatform = {
  canReceive: false,
  hasPermission: async () => false,
  askPermission: async () => false,
  getToken: absent,
  setChannel: absent,
  presentWhen() {},
  defineTask() {},
  registerTask: absent,
  post: absent,
  takeOpeningTap: () => null,
  onReceived: () => () => {},
  onTapped: () => () => {},
};
