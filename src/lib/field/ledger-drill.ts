/*
 * Writes the address of the field ledger with its filters, and reads the same filters back from
 * the parameters of a request. Both directions accept unknown values and put them through the same
 * checks, so a link that was built here is read back as the same drill. What doesn't pass is left
 * out or becomes null, which widens the view instead of failing. The date is named dateYmd in the
 * code but "date" in the address, and both sides have to keep to that.
 */
import {
  FIELD_LEDGER_KIND_FILTERS,
  type FieldLedgerKindFilter,
  type FieldLedgerRowKind,
  type FieldLedgerScope,
  normalizeLedgerId,
} from './ledger';

// Links into the field ledger, for one visit or one rep's day, and how the ledger reads them back.

export const FIELD_LEDGER_PATH = '/store/field-ledger';

export interface FieldLedgerDrill {
  visitId: string | null;
  agentUserId: string | null;
  dateYmd: string | null;
  kind: FieldLedgerRowKind | null;
}

/**
 * Looks at the form alone, four, two and two digits with dashes, and not at whether the calendar
 * has such a day.
 */
export const isIsoDateYmd = (value: unknown): value is string =>
  typeof value === 'string' && /^\d{4}-\d\d-\d\d$/.test(value);

/**
 * Gives back the entry of the list rather than the text that was asked for, which is how an
 * unknown value gets the narrow type. A word that isn't in the list gives null.
 */
export function parseKindFilter(value: unknown): FieldLedgerKindFilter | null {
  const asked = normalizeLedgerId(value);
  return FIELD_LEDGER_KIND_FILTERS.find((filter) => filter === asked) ?? null;
}

/**
 * "all" doesn't narrow anything, so it becomes null like an unknown kind, and the link carries no
 * kind for it.
 */
function drillKind(value: unknown): FieldLedgerRowKind | null {
  const filter = parseKindFilter(value);
  return filter === 'all' ? null : filter;
}

/**
 * Every value is optional and is cleaned here, so callers may pass raw fields of a row. A visitId
 * of 7 with the kind "all" gives just "?visitId=7", and with nothing usable the bare path is
 * returned.
 */
export function fieldLedgerHref(drill: { [Name in keyof FieldLedgerDrill]?: unknown } = {}): string {
  const query = new URLSearchParams();
  const add = (name: string, value: string | null) => value && query.append(name, value);
  add('visitId', normalizeLedgerId(drill.visitId));
  add('agentUserId', normalizeLedgerId(drill.agentUserId));
  add('date', isIsoDateYmd(drill.dateYmd) ? drill.dateYmd : null);
  add('kind', drillKind(drill.kind));
  const text = query.toString();
  return text ? `${FIELD_LEDGER_PATH}?${text}` : FIELD_LEDGER_PATH;
}

/**
 * Without an agent there is no link at all, rather than one to the whole ledger. A date in another
 * form is merely left out of it.
 */
export const scoreboardLedgerHref = (row: { agent_id?: unknown; date?: unknown }): string | null =>
  normalizeLedgerId(row.agent_id) && fieldLedgerHref({ agentUserId: row.agent_id, dateYmd: row.date });

/**
 * The id of a run is used as the visit's id; without it the result is null, even where the agent
 * and date are known.
 */
export const runLedgerHref = (run: { id?: unknown; agent_id?: unknown; date?: unknown }): string | null =>
  normalizeLedgerId(run.id) && fieldLedgerHref({ visitId: run.id, agentUserId: run.agent_id, dateYmd: run.date });

/** Of a parameter that is given twice, the first counts. */
export function parseFieldLedgerDrill(params: Readonly<Record<string, unknown>> | null | undefined): FieldLedgerDrill {
  const read = (name: string) => {
    const value = params?.[name];
    return normalizeLedgerId(Array.isArray(value) ? value[0] : value);
  };
  // The date goes through the same reading as the ids, so it is trimmed before its form is tested.
  const date = read('date');
  return {
    visitId: read('visitId'),
    agentUserId: read('agentUserId'),
    dateYmd: isIsoDateYmd(date) ? date : null,
    kind: drillKind(read('kind')),
  };
}

/**
 * Either permission is enough on its own; the second isn't asked for if the first is granted.
 */
export const canDrillToFieldLedger = (can: (resource: string, action: string) => boolean): boolean =>
  can('reports', 'view_staff') || can('agents', 'manage');

/**
 * A visit is named before an agent, in the order in which the scope is matched against rows. Where
 * both are given, the words speak of the visit.
 */
export function fieldLedgerScopeCopy({ visitId, agentUserId }: FieldLedgerScope): { title: string; subtitle: string } {
  if (normalizeLedgerId(visitId))
    return { title: 'This visit', subtitle: 'Van sales, booked orders and collections of this visit.' };
  if (normalizeLedgerId(agentUserId))
    return {
      title: 'This Sales Rep day',
      subtitle: 'Van sales, booked orders, collections and visits of this Sales Rep day.',
    };
  return {
    title: 'Field ledger',
    subtitle: 'Van sales, booked orders, collections and visits of your sales reps. Till sales are under Sales.',
  };
}
