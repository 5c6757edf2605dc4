/*
 * Turns a permission check into a yes or no, and shows a notice that leads to the app's settings
 * once the system will no longer ask. The ensure functions read the status, ask at most once and
 * judge the last status they hold; camera and photo library share that path, each with its own
 * wording. Android's answers for several permissions take another route: the caller has asked
 * already, and the answers are searched for a blocked one before the same notice appears.
 */
import { openAppSettingsPage } from '@/platform/app/app-settings-page';
import { type ImagePermission, imagePicker, type PermissionStatus } from '@/platform/camera/image-picker';
import { showNotice } from '@/stores/notices';

/** Asking for a permission, and the way back when the person has blocked it for good. */

export interface PermissionCopy {
  title: string;
  message: string;
  /** What to switch on in the settings. */
  settingsHint?: string;
}

export const PERMISSION_COPY = {
  camera: {
    title: 'Camera access needed',
    message: 'Vesk POS needs camera access for this feature.',
    settingsHint: 'Open Settings, enable Camera for Vesk POS, then try again.',
  },
  mediaLibrary: {
    title: 'Photo access needed',
    message: 'Vesk POS needs access to your photos for this feature.',
    settingsHint: 'Open Settings, enable Photos for Vesk POS, then try again.',
  },
  bluetooth: {
    title: 'Bluetooth access needed',
    message: 'Vesk POS needs Bluetooth permission to find and connect to receipt printers.',
    settingsHint: 'Open Settings, enable Nearby devices for Vesk POS, then try again.',
  },
  location: {
    title: 'Location access needed',
    message: 'Vesk POS needs location access to discover nearby Bluetooth printers.',
    settingsHint: 'Open Settings, enable Location for Vesk POS, then try again.',
  },
} satisfies Record<string, PermissionCopy>;

/** A library of which only some photos are open to the application is open. */
export function isPermissionGranted(status?: PermissionStatus | null): boolean {
  // One sign is enough: { granted: false, status: 'limited' } gives true. A missing status gives
  // false.
  return status ? status.granted || status.status === 'granted' || status.status === 'limited' : false;
}

export function isPermanentlyDenied(status?: PermissionStatus | null): boolean {
  // The strict comparison matters: a status that leaves canAskAgain out is not taken as blocked. A
  // missing status is neither granted nor permanently denied.
  return status ? !isPermissionGranted(status) && status.canAskAgain === false : false;
}

export async function openAppPermissionSettings(): Promise<void> {
  try {
    await openAppSettingsPage();
  } catch (error) {
    // The failure ends here as a warning. The notice's button calls this without awaiting it, so a
    // rejection would go unhandled.
    console.warn('[PermissionRecovery] openSettings failed', error);
  }
}

export function showPermissionRecoveryAlert(copy: PermissionCopy, options: { onOpenSettings?: () => void } = {}): void {
  const openSettings = options.onOpenSettings ?? (() => void openAppPermissionSettings());
  showNotice({
    title: copy.title,
    message: copy.settingsHint ? `${copy.message}\n\n${copy.settingsHint}` : copy.message,
    buttons: [
      { text: 'Not now', style: 'cancel' },
      { text: 'Open Settings', onPress: openSettings },
    ],
    onDismiss: () => {},
  });
}

export async function ensurePermissionWithRecovery(
  getStatus: () => Promise<PermissionStatus>,
  request: () => Promise<PermissionStatus>,
  copy: PermissionCopy,
): Promise<boolean> {
  let status = await getStatus();
  // Asks only while the answer can still change. The new status replaces the old one, so a refusal
  // that has just become permanent brings up the notice in the same call, while an ordinary
  // refusal returns false without it.
  if (!isPermissionGranted(status) && !isPermanentlyDenied(status)) status = await request();
  if (isPermanentlyDenied(status)) showPermissionRecoveryAlert(copy);
  // The notice isn't waited for. After a visit to the settings the caller has to run the check
  // again.
  return isPermissionGranted(status);
}

const ensure = ({ get, request }: ImagePermission, copy: PermissionCopy) =>
  ensurePermissionWithRecovery(get, request, copy);

export function ensureCameraPermissionWithRecovery(): Promise<boolean> {
  return ensure(imagePicker.camera, PERMISSION_COPY.camera);
}

export function ensureMediaLibraryPermissionWithRecovery(): Promise<boolean> {
  return ensure(imagePicker.mediaLibrary, PERMISSION_COPY.mediaLibrary);
}

/** Android's answers to a question for several permissions, by permission. */
export type AndroidPermissionAnswers = Readonly<Record<string, string>>;

export function isAndroidPermissionBlocked(answer?: string): boolean {
  return answer === 'never_ask_again';
}

export function androidPermissionsBlocked(answers: AndroidPermissionAnswers): boolean {
  // One blocked permission among several is enough, and an empty record gives false.
  return Object.values(answers).some(isAndroidPermissionBlocked);
}

export function showAndroidPermissionRecoveryIfBlocked(
  answers: AndroidPermissionAnswers,
  copy: PermissionCopy,
): boolean {
  const isBlocked = androidPermissionsBlocked(answers);
  if (isBlocked) showPermissionRecoveryAlert(copy);
  // True means the notice has been shown. False doesn't mean granted: a plain 'denied' gives it
  // too.
  return isBlocked;
}
