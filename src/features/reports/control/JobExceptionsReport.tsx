/*
 * Shows kept sales whose seller's job did not cover what was done, by handing KeptSalesReport a
 * loader, the screen texts and a function that words the causes.
 */
import { jobLabel } from '@/lib/access/job-roles';
import { listJobExceptions } from '@/services/reports/sale-controls';
import { KeptSalesReport } from './KeptSalesReport';

/**
 * The line with the amount and the person stands on each card; the others are added where their
 * condition holds. With `sells` false and `unapproved_prices` of [null], a card gets three lines,
 * the last beginning "A product:". A coupon amount of 0 or null adds nothing.
 */
export function JobExceptionsReport() {
  return (
    <KeptSalesReport
      title="Sold without the right"
      explanation="These sales were kept, and their cash is expected. When they arrived, somebody’s job didn’t include what they did: selling, or approving a lower price. Coupons that took off too much, or had been used up, are here too. It may have changed while their till was offline."
      lockedTitle="You need staff reports to see these sales."
      load={listJobExceptions}
      causesOf={({ person_name, role, total_cents, sells, unapproved_prices = [], ...coupon }, money) => [
        `${money(total_cents)} taken by ${person_name ?? 'somebody on the team'}, ${jobLabel(role)}`,
        ...(sells ? [] : ['Their job doesn’t include selling.']),
        ...unapproved_prices.map((name) => `${name ?? 'A product'}: the price was approved by somebody who may not.`),
        ...(coupon.wrong_coupon_cents
          ? [`A coupon took off ${money(coupon.wrong_coupon_cents)}, which it doesn’t give.`]
          : []),
        ...(coupon.used_up_coupon_cents
          ? [`A coupon took off ${money(coupon.used_up_coupon_cents)}, though other tills had used it up.`]
          : []),
      ]}
    />
  );
}
