/** The name by which the operating system knows the task that syncs while the application is closed. */
export const BACKGROUND_SYNC_TASK_NAME = 'background-sync';

export const BACKGROUND_NOTIFICATION_TASK = 'BACKGROUND-SYNC-NOTIFICATION-TASK';
