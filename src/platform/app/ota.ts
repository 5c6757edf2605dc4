/** New bundles that reach an installed package over the air. */
export interface OverTheAir {
  /** False in a development build and in one that names no update server. The three calls then fail. */
  isEnabled: boolean;
  /** The newest bundle could not start, and the one in the package runs in its place. */
  isEmergencyLaunch: boolean;
  check(): Promise<{ isAvailable: boolean }>;
  fetch(): Promise<{ isNew: boolean }>;
  /** Starts the application anew, with the bundle that was fetched last. */
  reload(): Promise<void>;
}

const refuse = () => Promise.reject(new Error('Only the installed app is updated over the air.'));

export const overTheAir: OverTheAir = {
  isEnabled: false,
  isEmergencyLaunch: false,
  check: refuse,
  fetch: refuse,
  reload: refuse,
};
