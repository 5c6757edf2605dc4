import { ApiError } from '@/lib/api/api-error';
import { breathe } from '@/lib/async/breathe';
import { isRecord } from '@/lib/values/guards';

/** On a fast network a device hands over the whole answer as one piece. */
const BYTES_AT_ONCE = 64 * 1024;
const LINE_END = ',\n';

/** The engine takes no text as long as this one, from a server that sends no lines. It will be so each time. */
export class TooLongError extends ApiError {
  constructor() {
    super("The store's data is too long for this device to read. Nothing here was changed. Please use another device.");
  }
}

/**
 * Reads an answer's JSON as it comes, a line at a time: a busy outlet's is longer than a text may be on a phone, and than a
 * small one has room for. The body is undefined when it is no JSON, or broke off.
 */
export async function readLines(response: Response, onPiece?: () => void): Promise<{ body: unknown; length: number }> {
  const lines = new JsonLines();
  const reader = response.body?.getReader();
  if (!reader) lines.add(await response.text());
  else {
    const decoder = new TextDecoder();
    try {
      for (let { value } = await reader.read(); value; { value } = await reader.read()) {
        for (let from = 0; from < value.length; from += BYTES_AT_ONCE) {
          // Reading the whole answer may take a slow phone longer than an attempt is given.
          onPiece?.();
          lines.add(decoder.decode(value.subarray(from, from + BYTES_AT_ONCE), { stream: true }));
          await breathe();
        }
      }
    } catch (error) {
      // Nobody pays for the rest of what can't be read.
      reader.cancel().catch(() => {});
      throw error instanceof RangeError ? new TooLongError() : error;
    }
    lines.add(decoder.decode());
  }
  return { body: lines.end(), length: lines.length };
}

/**
 * Within an object's own lists, a line may end behind the comma after a row. What came until then is JSON once list and
 * object are closed, and the next line is once they are opened again. Only the answer itself closes the object for good, so
 * one that breaks off, wherever it does, is never taken for a shorter one.
 */
class JsonLines {
  length = 0;
  private text = '';
  private whole: Record<string, unknown> = {};
  /** The list in which the last line ended. */
  private list: string | undefined;
  /** Lines that end elsewhere are only laid out for people: all that comes is one text. */
  private isOneText = false;

  add(piece: string): void {
    this.length += piece.length;
    let from = 0;
    // Only the piece is searched: each look at the text so far would join it anew, which takes minutes for many lines.
    for (let end = piece.indexOf(LINE_END); end >= 0 && !this.isOneText; end = piece.indexOf(LINE_END, from)) {
      const text = this.text + piece.slice(from, end);
      from = end + LINE_END.length;
      this.isOneText = !this.take(`${text}]}`);
      if (this.isOneText) this.text = text + LINE_END;
    }
    this.text += piece.slice(from);
  }

  end(): unknown {
    return this.take(this.text) ? this.whole : undefined;
  }

  /** False when the text isn't the JSON of an object. */
  private take(text: string): boolean {
    const { list, whole } = this;
    // The 0 stands for the rows before. So a comma that no row follows is refused: the server has lost the rest.
    const part = parseJson(list === undefined ? text : `{${JSON.stringify(list)}:[0,${text}`);
    if (!isRecord(part)) return false;
    for (const [name, value] of Object.entries(part)) {
      const rows = whole[name];
      if (name !== list || !Array.isArray(rows) || !Array.isArray(value)) whole[name] = value;
      else for (const row of value.slice(1)) rows.push(row);
    }
    this.list = Object.keys(part).at(-1);
    this.text = '';
    return true;
  }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
