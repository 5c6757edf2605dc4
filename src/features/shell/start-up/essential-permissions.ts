/*
 * Goes through the permissions in `NAMES` one at a time and reports for each whether it is held.
 * Both exported functions lead to `askInOrder`, which reads a permission, prompts if needed and
 * notes the result. Callers that overlap share the promise in `running`, so a prompt is not raised
 * twice.
 */
import {
  type AppPermission,
  type AppPermissions,
  appPermissions,
  type Rationale,
} from '@/platform/app/app-permissions';

/**
 * The order here is the order of the prompts, and the keys of the summary come from the same list.
 */
const NAMES = ['notifications', 'camera', 'mediaLibrary', 'bluetooth', 'location'] as const;

export type PermissionSummary = Record<(typeof NAMES)[number], boolean>;

const PRINTER_RATIONALE: Rationale = {
  title: 'Location for Bluetooth printers',
  message: 'Vesk POS needs location access to discover nearby Bluetooth receipt printers.',
  buttonPositive: 'Allow',
};

let running: Promise<PermissionSummary> | null = null;

/**
 * Asks once for what the till's features need, one prompt after the other. A refusal blocks nothing: each feature asks
 * again when somebody uses it.
 */
export function requestEssentialAppPermissions(
  permissions: AppPermissions | null = appPermissions,
): Promise<PermissionSummary> {
  // Cleared on success and on failure alike, so a later call starts a new round instead of getting
  // the old answer.
  running ??= askInOrder(permissions).finally(() => {
    running = null;
  });
  return running;
}

export function bootstrapEssentialAppPermissions(): void {
  requestEssentialAppPermissions().catch((error) => console.warn('[EssentialPermissions] Bootstrap failed', error));
}

async function askInOrder(permissions: AppPermissions | null): Promise<PermissionSummary> {
  const summary: PermissionSummary = {
    notifications: false,
    camera: false,
    mediaLibrary: false,
    bluetooth: false,
    location: false,
  };
  if (!permissions) return summary;
  for (const name of NAMES) {
    const rationale = name === 'bluetooth' && permissions.bluetoothNeedsLocation ? PRINTER_RATIONALE : undefined;
    // Caught per permission: one that throws stays false and the next is still asked.
    try {
      summary[name] = await obtain(permissions[name], rationale);
    } catch (error) {
      console.warn(`[EssentialPermissions] ${name} failed`, error);
    }
  }
  console.info('[EssentialPermissions] Startup permission summary', summary);
  return summary;
}

/**
 * 'limited' counts as held, so it raises no second prompt.
 */
const isGranted = (status: string) => status === 'granted' || status === 'limited';

/** What is held already raises no prompt. */
async function obtain(permission: AppPermission, rationale?: Rationale): Promise<boolean> {
  return isGranted(await permission.read()) || isGranted(await permission.request(rationale));
}
