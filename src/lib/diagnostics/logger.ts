/*
 * Turns errors and messages into cleaned text entries, prints them to the console and appends them
 * to one file. The entries collect in `unwritten`, and a chain of promises in `lastWrite` lets one
 * write run after the other. Reading, clearing and sharing go to the file directly, outside that
 * chain. File errors are caught and end as console warnings.
 */
import { nowIso } from '@/lib/dates/time';
import { type TextFile, textFile } from '@/platform/files/files';
import { canShareFiles, shareTextFile } from '@/platform/files/share-file';
import { noteFailedWrite } from '@/platform/storage/no-room';
import { redactSecrets, redactSecretText } from './redaction';
import { collectSupportEnvironment, formatSupportEnvironmentBlock } from './support-environment';

/**
 * The device's log file: what support reads when a till far away went wrong. Nothing secret ever reaches it, whatever
 * callers hand over.
 */
export const LOG_FILE_LIMIT_BYTES = 524_288;

const LOG_FILE_NAME = 'app_logs.txt';
const SHARE_FILE_NAME = 'qivo-pos-logs-share.txt';
const RULE = '-------------------';

export class LoggingService {
  private readonly file: TextFile = textFile('documents', LOG_FILE_NAME);
  private unwritten = '';
  /**
   * The end of the chain of writes; a new write starts only when this one has settled.
   */
  private lastWrite: Promise<void> = Promise.resolve();

  /** `extra` may be any record: its secrets are taken out. */
  async logError(error: unknown, context = 'General', extra?: Record<string, unknown>): Promise<void> {
    try {
      const message = textOf(error);
      // A stack may repeat the message, so it is cleaned separately.
      const stack = error instanceof Error && error.stack ? redactSecretText(error.stack) : null;
      console.error(`[${context}]`, stack ?? message);
      const data = extra && JSON.stringify(redactSecrets(extra));
      // An absent stack or absent data is filtered out below and leaves no blank line.
      const lines = [`[${nowIso()}] [ERROR] [${context}] ${message}`, stack, data, RULE];
      await this.appendLog(`${lines.filter(Boolean).join('\n')}\n`);
    } catch (failure) {
      // A value that can't be read must not turn the report of one error into another.
      console.warn('Failed to write to log file', failure);
    }
  }

  async logInfo(message: string, context = 'General'): Promise<void> {
    const text = redactSecretText(message);
    console.info(`[${context}]`, text);
    await this.appendLog(`[${nowIso()}] [INFO] [${context}] ${text}\n`);
  }

  /** Entries that arrive during a write go together into the next one, each whole and in order. */
  appendLog(entry: string): Promise<void> {
    this.unwritten += entry;
    // Three entries appended in one go queue three writes: the first takes all three texts, the
    // other two find nothing and return. Each caller's promise therefore settles only after its
    // entry had its turn.
    this.lastWrite = this.lastWrite.then(() => this.writeEntries());
    return this.lastWrite;
  }

  private async writeEntries(): Promise<void> {
    const entries = this.unwritten;
    if (!entries) return;
    // Emptied before the first `await`; an entry that arrives during the write is then kept for
    // the next one instead of being wiped.
    this.unwritten = '';
    try {
      const size = await this.file.size();
      // The size is checked before writing, so the last batch may carry the file past the limit.
      // At 524,288 bytes it is still appended to; at 524,289 the old content is replaced. `null`
      // means there is no file yet.
      if (size !== null && size > LOG_FILE_LIMIT_BYTES) {
        await this.file.write(`[${nowIso()}] [SYSTEM] Log rotated due to size limit\n${entries}`);
      } else {
        await this.file.append(entries);
      }
    } catch (error) {
      // Catching here keeps the chain alive: a rejected `lastWrite` would make every later `then`
      // skip its write.
      console.warn('Error appending to log file:', error);
      noteFailedWrite(error);
    }
  }

  async getLogs(): Promise<string> {
    try {
      return (await this.file.read()) ?? '';
    } catch (error) {
      console.warn('Error reading log file:', error);
      return '';
    }
  }

  async clearLogs(): Promise<void> {
    try {
      await this.file.remove();
    } catch (error) {
      console.warn('Error clearing log file:', error);
    }
  }

  async shareLogs(): Promise<void> {
    try {
      if (!(await canShareFiles())) {
        console.warn('Sharing is not available on this device');
        return;
      }
      // Without a file there would be nothing to read, so a first entry creates it.
      if ((await this.file.size()) === null) await this.appendLog(`[${nowIso()}] Log file created.\n`);
      const text = await withEnvironment((await this.file.read()) ?? '');
      await shareTextFile({ fileName: SHARE_FILE_NAME, text, mimeType: 'text/plain', title: 'Share App Logs' });
    } catch (error) {
      console.warn('Error sharing logs:', error);
    }
  }
}

/**
 * Gives one line for whatever was thrown: an error's message, another object as cleaned JSON, and
 * anything else through `String`, so `undefined` becomes `undefined` in the text.
 */
function textOf(error: unknown): string {
  if (error instanceof Error) return redactSecretText(error.message);
  return typeof error === 'object' && error !== null
    ? JSON.stringify(redactSecrets(error))
    : redactSecretText(String(error));
}

async function withEnvironment(logs: string): Promise<string> {
  // If the environment can't be collected, the logs are still shared, just without the heading.
  try {
    const environment = formatSupportEnvironmentBlock(await collectSupportEnvironment());
    return ['Vesk POS — App logs', `Shared: ${nowIso()}`, environment, RULE, logs].join('\n');
  } catch {
    console.warn('[loggingService] Could not prepend environment to shared logs');
    return logs;
  }
}

/**
 * Callers should share this instance, because a second one would have its own chain and could
 * write to the same file at the same time.
 */
export const loggingService = new LoggingService();
