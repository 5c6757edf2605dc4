/*
 * Shows kept sales and booked orders whose products were outside the outlet's listing, with
 * KeptSalesReport doing the reading and drawing.
 */
import { listListingExceptions } from '@/services/reports/sale-controls';
import { KeptSalesReport } from './KeptSalesReport';

/**
 * Timing is tested before reason: `never_listed` together with `product_inactive` reads as not
 * listed at this outlet. Values that match no case get the general last sentence.
 */
function causeText({ timing, reason }: { timing?: string; reason?: string }): string {
  if (timing === 'sold_before_delist') return 'Sold before the product was turned off here.';
  if (timing === 'never_listed') return 'This product was not listed at this outlet.';
  if (reason === 'off_catalog') return 'This product is not on this outlet’s catalog.';
  return reason === 'product_inactive'
    ? 'This product is paused for every outlet.'
    : 'This line was outside the listing.';
}

/**
 * A missing product name is filtered out before the join, so the line is the cause alone, without
 * a leading colon.
 */
export function ListingExceptionsReport() {
  return (
    <KeptSalesReport
      title="Sold outside listing"
      explanation="These sales and booked orders were kept. The product was not on this outlet’s list at the time, or it was turned off after the sale was rung."
      lockedTitle="You need staff reports to see sales outside the listing."
      load={listListingExceptions}
      kindOf={({ kind }) => (kind === 'order' ? 'Booked order' : 'Sale')}
      causesOf={({ exceptions = [] }) =>
        exceptions.map((cause) => [cause.product_name, causeText(cause)].filter(Boolean).join(': '))
      }
    />
  );
}
