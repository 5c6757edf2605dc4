import { fileHeldElsewhere, holdFileAcrossTabs } from '@/db/driver/cross-tab';
import { sqliteDriver } from '@/db/driver/open-driver';
import type { LocalDb, SqliteDriver } from '@/db/driver/types';
import { textFile } from '@/platform/files/files';
import { onKeysChangedElsewhere, withSharedKeys } from '@/platform/storage/shared-keys';

/** What the page of the database tests holds ready for their `evaluate` calls. */
declare global {
  var driver: SqliteDriver;
  var crossTab: { fileHeldElsewhere: typeof fileHeldElsewhere; holdFileAcrossTabs: typeof holdFileAcrossTabs };
  var files: { textFile: typeof textFile };
  var keys: { onKeysChangedElsewhere: typeof onKeysChangedElsewhere; withSharedKeys: typeof withSharedKeys };
  var db: LocalDb;
  var closing: boolean | undefined;
  /** Tells the test at once, so that it is known even if the page dies a moment later. */
  var report: (value: string) => Promise<void>;
}

globalThis.driver = sqliteDriver;
globalThis.crossTab = { fileHeldElsewhere, holdFileAcrossTabs };
globalThis.files = { textFile };
globalThis.keys = { onKeysChangedElsewhere, withSharedKeys };
