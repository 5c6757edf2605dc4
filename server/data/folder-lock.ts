import { mkdirSync, rmSync, statSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/**
 * Two servers on one folder would write over each other. The lock is a local socket named for the folder: the system
 * gives it to one process, and takes it back when that process ends in whatever way. Gives what ends it.
 */
export async function lockFolder(folder: string): Promise<() => void> {
  mkdirSync(folder, { recursive: true });
  const { dev, ino } = statSync(folder, { bigint: true });
  const address = addressOf(`pos-data-${dev}-${ino}`);
  const lock = createServer((asking) => asking.destroy());
  try {
    await listen(lock, address);
  } catch (error) {
    if (!isTaken(error)) throw error;
    if (!isFile(address) || (await answers(address))) {
      throw new Error(`Another server works with ${folder}. Stop it, or choose another --data folder.`);
    }
    // Where such a socket is a file, a crash leaves it behind.
    rmSync(address, { force: true });
    await listen(lock, address);
  }
  lock.unref();
  return () => void lock.close();
}

function addressOf(name: string): string {
  if (process.platform === 'linux') return `\0${name}`;
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), name);
}

const isTaken = (error: unknown) => error instanceof Error && 'code' in error && error.code === 'EADDRINUSE';

const isFile = (address: string) => process.platform !== 'win32' && !address.startsWith('\0');

const listen = (server: Server, address: string) =>
  new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(address, resolve);
  });

const answers = (address: string) =>
  new Promise<boolean>((resolve) => {
    const socket = connect(address, () => {
      socket.destroy();
      resolve(true);
    });
    socket.once('error', () => resolve(false));
  });
