export interface Rationale {
  title: string;
  message: string;
  buttonPositive: string;
}

/** One permission of the operating system; the answers are the platform's words, such as "granted" or "limited". */
export interface AppPermission {
  read(): Promise<string>;
  request(rationale?: Rationale): Promise<string>;
}

export interface AppPermissions {
  notifications: AppPermission;
  camera: AppPermission;
  mediaLibrary: AppPermission;
  /** Finding and reaching devices nearby. Older systems count that as a matter of location. */
  bluetooth: AppPermission;
  location: AppPermission;
  /** The system asks for the location when somebody looks for a printer, and should say why. */
  bluetoothNeedsLocation: boolean;
}

/** Browsers and iOS ask by themselves, at the moment when something is needed. */
export const appPermissions: AppPermissions | null = null;
