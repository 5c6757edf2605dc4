import type { LocalDb } from '@/db';

let count = 0;

/** Runs a part of the open transaction that may fail by itself: then nothing of it stays, and the rest goes on. */
export async function withSavepoint<T>(db: LocalDb, work: () => Promise<T>): Promise<T> {
  count += 1;
  const name = `pull_${count}`;
  await db.execAsync(`SAVEPOINT ${name}`);
  try {
    const result = await work();
    await db.execAsync(`RELEASE ${name}`);
    return result;
  } catch (error) {
    await db.execAsync(`ROLLBACK TO ${name}`);
    await db.execAsync(`RELEASE ${name}`);
    throw error;
  }
}
