/*
 * Gives each sale of the last week that calls for one its fiscal document, oldest first, and
 * leaves a few of them in trouble. The clock follows the sales and is brought back to now at the
 * end.
 */
import type { Row, StoreRow } from '../data/rows';
import { documentFor, queueDocument, stampDocument } from '../fiscal/documents';
import { saveFiscalSetUp } from '../fiscal/set-up';
import type { Trade } from './trade';

const WEEK = 7 * 24 * 60 * 60_000;

/** What became of the newest sales, counted back. */
const TROUBLES = new Map<number, Row>([
  [3, { status: 'failed', last_error: 'GRA_EVAT_REJECTED:levy totals differ' }],
  [6, { status: 'callback_needed', last_error: 'GRA_EVAT_INVOICE_NOT_FOUND' }],
  [9, { reprint_needed: true }],
]);

/** The outlet has tried e-VAT in the simulator for a week, and three of its sales need somebody. */
export function tryEvat({ store, write, setClock }: Trade, outlet: StoreRow, now: Date): void {
  const seller = { tin: 'C0000000271', branch: '001', legal_name: 'Adom Trading Company Ltd' };
  const setUp = { store_id: outlet.id, enabled: true, mode: 'simulator', server_target: 'cloud' };
  saveFiscalSetUp(write, store, { ...setUp, ...seller });
  const timeOf = (sale: Row) => Date.parse(String(sale.created_at));
  const sales = store.ofOutlet('transactions', outlet.id).filter((sale) => timeOf(sale) > now.getTime() - WEEK);
  for (const [index, sale] of sales.sort((a, b) => timeOf(a) - timeOf(b)).entries()) {
    setClock(new Date(timeOf(sale)));
    const facts = documentFor(store, { ...sale, version: 1 });
    if (!facts) continue;
    const event = queueDocument(write, store, facts);
    // Counted from the newest: with 20 sales, index 17 gives 3. A sale without a document still
    // takes a place.
    const trouble = TROUBLES.get(sales.length - index);
    // A trouble with a status stays unstamped. The reprint has none, so it is stamped first and
    // then marked.
    if (!trouble?.status) stampDocument(write, store, event);
    if (trouble) write.put('fiscal_events', { id: event.id, ...trouble });
  }
  setClock(now);
}
