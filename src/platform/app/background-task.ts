/** Work that the platform starts by itself from time to time. */
export interface BackgroundTasks {
  /** False where the system or its user has switched such work off. */
  areAllowed(): Promise<boolean>;
  /**
   * Says what the task does; it answers whether it went well. Call this while the bundle loads: the system may start
   * the application only for the task, and drops one that nobody has defined by then.
   */
  define(name: string, run: () => Promise<boolean>): void;
  isRegistered(name: string): Promise<boolean>;
  register(name: string, minimumIntervalSeconds: number): Promise<void>;
  unregister(name: string): Promise<void>;
}

const runs = new Map<string, () => Promise<boolean>>();
const timers = new Map<string, ReturnType<typeof setInterval>>();

/** A page has no scheduler that outlives it, and a till's page stays open all day: a timer in it does. */
export const backgroundTasks: BackgroundTasks = {
  areAllowed: async () => true,
  define(name, run) {
    runs.set(name, run);
  },
  isRegistered: async (name) => timers.has(name),
  async register(name, minimumIntervalSeconds) {
    clearInterval(timers.get(name));
    const run = () => {
      runs
        .get(name)?.()
        .catch((error) => console.warn(`[backgroundTask] ${name} failed`, error));
    };
    timers.set(name, setInterval(run, minimumIntervalSeconds * 1000));
  },
  async unregister(name) {
    clearInterval(timers.get(name));
    timers.delete(name);
  },
};
