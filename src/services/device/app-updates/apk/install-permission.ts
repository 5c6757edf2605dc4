/*
 * Shows an alert that asks for the right to install packages and, on its button, opens the system
 * page that grants it, or the application's own settings page when that start is refused. Nothing
 * here starts the install again.
 */
import { androidPackages } from '@/platform/app/android-package';
import { openAppSettingsPage } from '@/platform/app/app-settings-page';
import { type PermissionCopy, showPermissionRecoveryAlert } from '@/services/documents/permission-recovery';
import { getApplicationId } from '../release-addresses';

const COPY: PermissionCopy = {
  title: 'Allow app installs',
  message: 'To install this update, Android needs permission for Vesk POS to install apps.',
  settingsHint: 'Open Settings, turn on "Allow from this source", then tap Update now again.',
};

export function showInstallPermissionHelp(): void {
  showPermissionRecoveryAlert(COPY, { onOpenSettings: () => void openInstallPermissionSettings() });
}

/** Before Android 8 there is no such page for a single application. */
export async function openInstallPermissionSettings(): Promise<void> {
  try {
    // Opens the page at this application's entry: the id com.example.veskpos.staging gives
    // package:com.example.veskpos.staging.
    const data = `package:${getApplicationId()}`;
    await androidPackages?.startActivity('android.settings.MANAGE_UNKNOWN_APP_SOURCES', { data });
  } catch (error) {
    console.warn('[ApkUpdateService] Could not open per-app install settings', error);
    // The second page has its own catch because the caller drops this promise.
    await openAppSettingsPage().catch((reason) =>
      console.warn('[ApkUpdateService] Could not open app settings', reason),
    );
  }
}
