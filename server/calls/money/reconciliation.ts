/*
 * Serves the reconciliation report of an outlet and records what people concluded about its
 * issues. Both routes first settle who is asking, whose work they may see, which days are meant
 * and which evidence is withheld, and then fetch the report for exactly that. A review is checked
 * against a report made in the same way, so it can be written for an issue that its author is
 * shown.
 */
import { atNamedOutlet } from '../../auth/access';
import { may } from '../../auth/roles';
import { type Asked, daysAsked, type Evidence, REVIEWS, reconcile } from '../../books/money/reconciliation';
import type { StoreRow } from '../../data/rows';
import { sharedAnswers, takeTurns } from '../../data/turns';
import { badRequest, notFound } from '../../http/errors';
import { asInput, oneOf, requiredText, textList } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';
import { dayIn } from './sale-controls';

/**
 * Holding one of these is enough to see the whole outlet or to pick a rep.
 */
const READS_ALL = ['reports:view_staff', 'agents:manage'];
/** The rights with which each kind of evidence is seen on its own screens. */
const NEEDED: readonly (readonly [Evidence, readonly string[]])[] = [
  ['stock', ['inventory:read']],
  ['customers', ['customers:read']],
  ['cash', ['reports:view_staff', 'agents:settle']],
];
const REVIEW = 'reconciliation:review';

export function reconciliationCalls(routes: Router, services: Services): void {
  const { store } = services;
  const share = sharedAnswers<Awaited<ReturnType<typeof reconcile>>>();
  // The key holds the outlet and all that was asked, the hidden evidence included. Without that
  // part, somebody without the right to see cash could be handed the report made for somebody who
  // has it.
  const reportOf = (outlet: StoreRow, asked: Asked) =>
    share(JSON.stringify([outlet.id, asked]), () => reconcile(store, outlet, asked, takeTurns()));

  /** A sales rep gets the evidence of their own work, whoever they ask for. */
  async function reportFor(call: Call, right: string | readonly string[]) {
    const at = atNamedOutlet(services, call, right);
    const { query } = call;
    const seesAll = READS_ALL.some((permission) => may(at.member, permission));
    // Undefined stands for the whole outlet.
    const repId = seesAll ? (query.get('repId') ?? undefined) : at.user.id;
    const isOnTeam = !repId || store.ofOutlet('store_members', at.outlet.id).some(({ user_id }) => user_id === repId);
    if (!isOnTeam) throw notFound('There is no such sales rep.');
    const days = daysAsked(store, at.outlet, query.get('period'));
    // Each end given by date replaces that end of the period, and the other end stays as the
    // period has it.
    const from = dayIn(call, 'from') ?? days.from;
    const to = dayIn(call, 'to') ?? days.to;
    // Days are compared as text, which works because year, month and day stand in that order. A
    // range of a single day passes.
    if (from > to) throw badRequest('The range ends before it begins.');
    const mayRead = (rights: readonly string[]) => rights.some((permission) => may(at.member, permission));
    const isOwn = repId === at.user.id;
    // One right of a pair is enough to see that evidence. People see the cash of their own work
    // without either right, but not stock or customers.
    const hidden = NEEDED.filter(([evidence, rights]) => !mayRead(rights) && !(isOwn && evidence === 'cash'));
    const asked: Asked = { repId, from, to, hidden: hidden.map(([evidence]) => evidence) };
    // Whether the reader may review differs between people who share a report, so it is added to a
    // copy and stays out of the shared answer.
    return {
      ...at,
      report: { ...(await reportOf(at.outlet, asked)), canReview: may(at.member, REVIEW) },
    };
  }

  routes.get('/stores/:storeId/reconciliation', async (call) => {
    // The last right lets sales reps in; reportFor then narrows them to their own work.
    const { report } = await reportFor(call, [...READS_ALL, 'agents:read']);
    return report;
  });

  routes.post('/stores/:storeId/reconciliation/reviews', async (call) => {
    const { outlet, user, report } = await reportFor(call, REVIEW);
    const { body } = call;
    // The id is cut before it is looked up, so that a repeat of an overlong one finds the review
    // stored under the cut id.
    const id = requiredText(body, 'requestId').slice(0, 60);
    const known = store.get(REVIEWS, id);
    if (known && known.store_id !== outlet.id) throw badRequest('requestId is taken.');
    // The answer to the first try was lost.
    if (known) return { review: known.id };
    const issue = report.issues.find(({ key }) => key === requiredText(body, 'issueKey'));
    if (!issue) throw notFound('This has been settled meanwhile.');
    // Text that is too long is cut and not refused: 1000 characters of reason, and 50 references
    // of 100 characters each.
    const review = {
      // Made on older records, the review stands, marked as one that they have left behind.
      ...{ id, store_id: outlet.id, issue_key: issue.key, evidence: asInput(body.revision)[issue.key] ?? null },
      status: oneOf(body, 'status', ['unresolved', 'explained', 'corrected']),
      reason: requiredText(body, 'reason').slice(0, 1000),
      references: textList(body, 'references')
        .slice(0, 50)
        .map((reference) => reference.slice(0, 100)),
      ...{ reviewed_by: user.id, reviewed_at: store.now().toISOString(), number: store.head + 1 },
    };
    store.change({ userId: user.id }, (write) => write.put(REVIEWS, review));
    return { review: id };
  });
}
