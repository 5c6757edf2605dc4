/**
 * A server fault is a refusal that says nothing about the refused change: the server's own database failed while
 * saving. Such rows are sent again after a while and never bother a person.
 */

/** `sync_queue.retry_policy_reason` of such a row. */
export const SERVER_FAULT_RETRY_REASON = 'server_fault';
export const SERVER_FAULT_COOLDOWN_MS = 600_000;

/** PostgreSQL's codes, and the server's own for a push that it broke off. */
const FAULT_CODES = [
  '42P08',
  '42703',
  '42P01',
  '42804',
  '42883',
  '40001',
  '40P01',
  '57014',
  '57P01',
  '57P03',
  '53300',
  '08006',
  'PUSH_ABORTED',
];

/** "%" stands for any text between. */
const FAULT_TEXTS = [
  'inconsistent types deduced for parameter',
  'column % does not exist',
  'relation % does not exist',
  'could not determine data type of parameter',
  'deadlock detected',
  'could not serialize access',
  'canceling statement due to statement timeout',
  'canceling statement due to user request',
  'terminating connection due to administrator command',
  'the database system is starting up',
  'the database system is shutting down',
  'sorry, too many clients already',
  'remaining connection slots are reserved',
  'connection terminated unexpectedly',
  'push aborted unexpectedly',
  'server did not acknowledge operation',
  'notifyShortPickBuyerAfterCommit is not defined',
];

const FAULT_PATTERN = new RegExp(FAULT_TEXTS.map((text) => text.replace('%', '.+')).join('|'), 'i');

export function isServerFaultPushError(result: { code?: unknown; error?: unknown }): boolean {
  const code = String(result.code ?? '')
    .trim()
    .toUpperCase();
  return FAULT_CODES.includes(code) || FAULT_PATTERN.test(String(result.error ?? ''));
}

/** The same test as SQL, over a stored error text. */
export function sqlLastErrorLooksLikeServerFault(column = 'last_error'): string {
  const contains = (text: string) => `${column} LIKE '%${text}%'`;
  const codeTest = (code: string) => {
    if (!/^\d+$/.test(code)) return contains(code);
    // Five digits alone may be an amount: they count only where they stand as a code.
    const marked = [`SQLSTATE ${code}`, `"${code}"`, `code: ${code}`, `(${code})`].map(contains);
    return `(trim(${column}) = '${code}' OR ${marked.join(' OR ')})`;
  };
  return `(${[...FAULT_TEXTS.map(contains), ...FAULT_CODES.map(codeTest)].join(' OR ')})`;
}
