import type { Row } from '../data/rows';
import type { Store, Writer } from '../data/store';
import { documentFor, isInFlight, queueDocument, stampDocument } from './documents';

export type FiscalAnswer =
  | { kind: 'stamp' }
  /** The document stands as sent for so long. */
  | { kind: 'delay'; ms: number }
  | { kind: 'refuse'; error?: string }
  /** It is stamped, but somebody has to fetch the stamp. */
  | { kind: 'answer-lost' };

/** The one key that the stand-in knows. */
export const SANDBOX_SAMPLE = { tin: 'C0000000001', branch: '001', security_key: 'local-sandbox-key' };
const KEY_REFUSED = 'GRA_EVAT_FORBIDDEN:901';
const ANSWER_MS = 300;

export const acceptsKeyOf = (setUp: Row | undefined): boolean =>
  setUp?.mode === 'simulator' || setUp?.security_key === SANDBOX_SAMPLE.security_key;

/** Stands in for the revenue authority: takes every queued document, and answers it a moment later. */
export class FiscalAuthority {
  private readonly planned: FiscalAnswer[] = [];
  private readonly timers = new Map<string, ReturnType<typeof setTimeout>>();

  constructor(private readonly store: Store) {
    store.onChanged((entries) => {
      for (const { table, row } of entries) {
        if (table === 'transactions') this.queueFor(row);
        if (table === 'fiscal_events' && row.status === 'queued') this.send(row);
      }
    });
    // What was on its way when the server stopped.
    for (const event of store.all('fiscal_events').filter(isInFlight)) this.send(event);
  }

  /** How the next documents are answered, one each. */
  next(...answers: FiscalAnswer[]): void {
    this.planned.push(...answers);
  }

  stop(): void {
    for (const timer of this.timers.values()) clearTimeout(timer);
    this.timers.clear();
  }

  private queueFor(record: Row): void {
    for (let facts = documentFor(this.store, record); facts; facts = documentFor(this.store, record)) {
      const next = facts;
      this.store.change({}, (write) => queueDocument(write, this.store, next));
    }
  }

  private send(sent: Row): void {
    this.later(sent, ANSWER_MS, (write, event) => {
      const isAccepted = acceptsKeyOf(this.store.get('fiscal_credentials', String(event.store_id)));
      const answer: FiscalAnswer = this.planned.shift() ?? { kind: isAccepted ? 'stamp' : 'refuse' };
      const put = (columns: Row) => write.put('fiscal_events', { id: event.id, ...columns });
      switch (answer.kind) {
        case 'stamp':
          return stampDocument(write, this.store, event);
        case 'refuse':
          return put({ status: 'failed', last_error: answer.error ?? KEY_REFUSED });
        case 'answer-lost':
          return put({ status: 'callback_needed', last_error: 'GRA_EVAT_TIMEOUT' });
        case 'delay':
          this.later(event, answer.ms, (late, waiting) => stampDocument(late, this.store, waiting));
          return put({ status: 'sent' });
      }
    });
  }

  /** Unless a callback has settled the document meanwhile. */
  private later({ id }: Row, ms: number, work: (write: Writer, event: Row) => unknown): void {
    const key = String(id);
    clearTimeout(this.timers.get(key));
    const timer = setTimeout(() => {
      this.timers.delete(key);
      const event = this.store.get('fiscal_events', key);
      try {
        if (event && isInFlight(event)) this.store.change({}, (write) => work(write, event));
      } catch (error) {
        console.error('A fiscal document stays unanswered:', error);
      }
    }, ms);
    this.timers.set(key, timer);
  }
}
