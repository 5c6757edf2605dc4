/*
 * Feeds the customer directory with three reads through useLocalData: the viewer's owner book, the
 * list of customers and the outlet's statistics. A book and a chip selection become a scope in
 * listScopeOf, and useDirectory puts that same scope into both the list query and the statistics.
 * Paging works by raising one limit and asking again from the start, so the answer holds the whole
 * list shown so far.
 */
import { useState } from 'react';
import { useLocalData } from '@/components/data';
import { isSalesRepJob } from '@/lib/access/job-roles';
import type { OwnerBookScope } from '@/lib/customers/owner-book';
import {
  buildOwnerBookChips,
  type OwnerBookSelection,
  ownerBookSelectionToListScope,
} from '@/lib/customers/owner-book-filters';
import { getStoreMembershipRole } from '@/services/access/permissions/membership-role';
import { type CreditFilter, customerService, type DirectoryPage } from '@/services/customers';
import { CUSTOMER_BOOK_TABLES, listCoveredCustomerIds, listCoveringOwners } from '@/services/customers/book';

const PAGE_SIZE = 50;

/** Whose customers the viewer sees. */
export function useCustomerOwnerBook(storeId: string, userId: string) {
  return useLocalData(`${storeId} ${userId}`, [...CUSTOMER_BOOK_TABLES, 'store_members'], async () => {
    const jobRole = await getStoreMembershipRole(storeId, userId);
    const isSalesRep = isSalesRepJob(jobRole);
    // Owners and covered customers are looked up for a rep alone; others get an empty list and an
    // empty set, so callers can use both fields without a check.
    const chips = isSalesRep ? buildOwnerBookChips(await listCoveringOwners(storeId, userId)) : [];
    const coveredCustomerIds = isSalesRep ? await listCoveredCustomerIds(storeId, userId) : new Set<string>();
    return { jobRole, isSalesRep, chips, coveredCustomerIds };
  });
}

export type OwnerBook = NonNullable<ReturnType<typeof useCustomerOwnerBook>['data']>;

/** Anybody but a rep sees the whole outlet until they narrow it. */
export const listScopeOf = (book: OwnerBook, selection: OwnerBookSelection, userId: string): OwnerBookScope =>
  ownerBookSelectionToListScope(selection, book.isSalesRep || selection.kind !== 'all' ? userId : null);

/** The pages shown so far are read again as one when a balance or a name changes, so none overlaps another. */
export function useDirectory(storeId: string, query: string, creditFilter: CreditFilter, scope: OwnerBookScope) {
  const asked = { ...scope, store_id: storeId, query: query.trim() || undefined, creditFilter };
  const question = JSON.stringify(asked);
  const [shown, setShown] = useState({ question, limit: PAGE_SIZE });
  // A raised limit belongs to the question it was raised for. After loading 150 rows for "ama",
  // typing "amar" makes another question and starts at 50 again.
  const limit = shown.question === question ? shown.limit : PAGE_SIZE;
  const read = useLocalData(`${question} ${limit}`, CUSTOMER_BOOK_TABLES, () =>
    customerService.getCustomersByStore({ ...asked, limit }),
  );
  const stats = useLocalData(`${storeId} ${JSON.stringify(scope)}`, CUSTOMER_BOOK_TABLES, () =>
    customerService.getCustomerDirectoryStats(storeId, scope),
  );

  // The last answer stays until the next is there: the list doesn't blink at each letter.
  const [page, setPage] = useState<DirectoryPage>();
  if (read.data && read.data !== page) setPage(read.data);
  return {
    page: read.data ?? page,
    isCurrent: read.data !== undefined,
    hasFailed: read.status === 'failed',
    retry: read.retry,
    switchedOffCount: stats.data?.switchedOffCount ?? 0,
    loadMore() {
      // Growth is half the limit but at least one page: 50, 100, 150, 225, 337. Nothing happens
      // while the current read has no data or reports no more rows.
      if (read.data?.hasMore) setShown({ question, limit: limit + Math.max(PAGE_SIZE, Math.floor(limit / 2)) });
    },
  };
}
