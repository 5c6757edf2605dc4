// Who counted and who posted a stock movement. Forms hold a name or an id; the ledger takes only ids.

export interface LedgerPerson {
  id: string;
  name: string;
}

type Named = string | null | undefined;

const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

/**
 * When both names are missing the joined text is a single space, which trims to nothing and lets
 * the username take over. The result is empty when that is missing too.
 */
export function countPersonName(user: { first_name?: Named; last_name?: Named; username?: Named }): string {
  return `${user.first_name ?? ''} ${user.last_name ?? ''}`.trim() || (user.username ?? '').trim();
}

/** A name that several people have names nobody. */
export function resolveCountPersonId(value: Named, people: readonly LedgerPerson[] = []): string | null {
  const typed = value?.trim();
  if (!typed) return null;
  // An id passes without being looked up, so it need not belong to anybody in the list.
  if (UUID.test(typed)) return typed;
  const [only, another] = people.filter(({ name }) => name.trim().toLowerCase() === typed.toLowerCase());
  return only && !another ? only.id : null;
}

export function countLedgerActors(count: {
  countedBy?: Named;
  postedBy?: Named;
  sessionUserId?: Named;
  people?: readonly LedgerPerson[];
}) {
  // Only the poster falls back to the signed-in user. A counter who can't be resolved stays null.
  return {
    countedBy: resolveCountPersonId(count.countedBy, count.people),
    postedBy: resolveCountPersonId(count.postedBy, count.people) ?? count.sessionUserId ?? null,
  };
}

export function localWarehouseLedgerActors(named: {
  serverAdjustedBy?: Named;
  serverCountedBy?: Named;
  payloadAdjustedBy?: Named;
  payloadCountedBy?: Named;
}) {
  // Only null and undefined fall through to the payload; an empty string from the server is kept.
  return {
    adjustedBy: named.serverAdjustedBy ?? named.payloadAdjustedBy ?? null,
    countedBy: named.serverCountedBy ?? named.payloadCountedBy ?? null,
  };
}
