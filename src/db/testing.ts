import { afterAll, beforeEach } from 'vitest';
import { createPhoneDriver } from '../../test/phone/driver';
import type { MemoryFiles } from './driver/node';
import { getLocalDb, setSqliteDriverForTests } from './index';

/** A brought-up database file, made once for each test process: creating all tables anew takes most of the time. */
let template: MemoryFiles | null = null;

/** Gives each test of the file or `describe` a fresh database of the current schema, reached through `getLocalDb()`. */
export function useTestDb(): void {
  const driver = createPhoneDriver();
  beforeEach(async () => {
    if (!template) {
      await setSqliteDriverForTests(driver);
      await getLocalDb();
      await setSqliteDriverForTests(driver);
      template = driver.copyFiles();
    }
    await setSqliteDriverForTests(driver);
    driver.replaceFiles(template);
  });
  afterAll(() => setSqliteDriverForTests(createPhoneDriver()));
}
