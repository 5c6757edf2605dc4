/** The application's page in the system settings, where a blocked permission is given back. */
export async function openAppSettingsPage(): Promise<void> {
  throw new Error('A browser keeps its permissions itself: beside the address of the page.');
}
