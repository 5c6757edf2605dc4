import { createHash } from 'node:crypto';
import { alreadyDone, type HttpError } from './errors';
import type { Input } from './input';

/** What one call came to: status, body and headers. */
export type Answer = [status: number, body: unknown, headers: Record<string, string>];

interface Kept {
  digest: string;
  /** Null when it was refused: then it is carried out anew. */
  answer: Promise<{ text: string } | null>;
  at: number;
}

const KEPT_MS = 86_400_000;
const MOST_KEPT = 3000;
const LONGEST_ANSWER = 100_000;

const isRepeatable = (method: string | undefined, path: string) => method !== 'GET' && !/^\/(auth|sync)\//.test(path);

/**
 * A writing call is carried out once, whoever repeats it: the person, after an answer was lost, or the browser by itself.
 * It is known by its `Idempotency-Key`. Where the body holds that very key, the handler knows it and decides. The answers
 * are gone with a restart, so what moves goods or money also keeps its key in a row.
 */
export class OnceOnly {
  private readonly kept = new Map<string, Kept>();

  async answer(
    { method, path, person, key }: { method: string | undefined; path: string; person: string; key: unknown },
    body: Input,
    carryOut: () => Promise<Answer>,
  ): Promise<Answer> {
    const isKnownToHandler = key === body.idempotency_key || key === body.idempotencyKey;
    if (typeof key !== 'string' || !key || isKnownToHandler || !isRepeatable(method, path)) return carryOut();
    const name = [person, method, path, key].join(' ');
    const digest = createHash('sha256').update(JSON.stringify(body)).digest('base64url');
    const known = this.kept.get(name);
    const first = known && Date.now() - known.at < KEPT_MS ? await known.answer : null;
    if (known && first) {
      const answer = JSON.parse(first.text);
      return known.digest === digest ? [200, answer, {}] : refusalOf(alreadyDone(answer));
    }
    // Of several that waited for a refused one, the first goes on and the others wait for it.
    if (known && this.kept.get(name) !== known) return this.answer({ method, path, person, key }, body, carryOut);

    const running = carryOut();
    const answer = running.then(textOf, () => null);
    this.keep(name, { digest, answer, at: Date.now() });
    void answer.then((text) => {
      if (!text && this.kept.get(name)?.answer === answer) this.kept.delete(name);
    });
    return running;
  }

  private keep(name: string, kept: Kept): void {
    this.kept.delete(name);
    this.kept.set(name, kept);
    for (const oldest of this.kept.keys()) {
      if (this.kept.size <= MOST_KEPT) return;
      this.kept.delete(oldest);
    }
  }
}

const refusalOf = ({ status, body, headers }: HttpError): Answer => [status, body, headers];

/** A later change of the rows in it must not change what was said. */
function textOf([status, body]: Answer): { text: string } | null {
  if (status !== 200) return null;
  const text = JSON.stringify(body);
  return text.length <= LONGEST_ANSWER ? { text } : null;
}
