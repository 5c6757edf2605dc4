/*
 * Holds the state of the library search in a store and changes it as text is typed, filters are
 * set, barcodes are scanned and products are picked. Text, filters and scans all end in `search`,
 * which replaces the list with a first page, while `load` adds the pages after it. Both compare a
 * shared ticket after waiting and drop an answer that a newer search has overtaken. A scan's
 * request stands apart from the list's, so a later search doesn't abort it and its product can
 * still be selected. `close` disarms the typing timer and aborts what is under way.
 */
import { createStore, type StoreApi } from 'zustand';
import { createSingleTimer } from '@/lib/async/single-timer';
import { blockedReason, isBarcodeQuery, jumpToBarcode, type LibraryProduct, libraryTerm } from '@/lib/intake/library';
import { messageOr } from '@/lib/values/error-message';
import type { LibraryFacet, LibraryPage, LibraryQuery } from '@/services/catalog/intake/api';

// The search of the product library: what was asked last wins, whatever order the answers come in.

interface LibraryFilters {
  term: string;
  channelId: string | null;
  categoryId: string | null;
  allCountries: boolean;
  hideAdded: boolean;
}

interface LibrarySearchState {
  /** As typed; it is searched for after a pause. */
  text: string;
  /**
   * What was last searched for. `text` can be ahead of its `term` while someone types.
   */
  filters: LibraryFilters;
  products: readonly LibraryProduct[];
  hasMore: boolean;
  /** More pages were wanted than load by themselves. */
  paused: boolean;
  country: string | null;
  channels: readonly LibraryFacet[];
  categories: readonly LibraryFacet[];
  /** The product with the barcode that was searched for. */
  highlightedId: string | null;
  message: string;
  /**
   * Barcodes whose lookup failed, each of them once. Scanning one again takes it off.
   */
  failedScans: readonly string[];
  /**
   * 'first' is a search with nothing on show, 'reload' one that leaves the old products standing
   * until the answer comes, and 'more' a further page.
   */
  loading: 'first' | 'reload' | 'more' | 'idle';
  /**
   * The search itself failed, and the list was emptied. `moreError` stands for a further page that
   * failed, where the list stays.
   */
  error: string;
  moreError: string;
  /**
   * By product id. A new search leaves it alone, so it can hold products that are no longer in the
   * list.
   */
  selection: ReadonlyMap<string, LibraryProduct>;
  /** Counts the searches, so that the list goes back to its top. */
  searches: number;
}

export interface LibrarySearch {
  store: StoreApi<LibrarySearchState>;
  type(text: string): void;
  /** Searches for the text at once, however short it is. */
  submit(): void;
  filter(change: Partial<Omit<LibraryFilters, 'term'>>): void;
  scan(code: string): void;
  again(): void;
  loadMore(): void;
  toggle(product: LibraryProduct): void;
  clearSelection(): void;
  close(): void;
}

type Ask = (query: Omit<LibraryQuery, 'catalogId'>, signal: AbortSignal) => Promise<LibraryPage>;

/**
 * The request of a scan that is already under way. `search` waits for its answer instead of asking
 * a second time.
 */
interface Lookup {
  code: string;
  answer: Promise<LibraryPage>;
  controller: AbortController;
}

export const LIST_CAP = 500;
const TYPING_PAUSE_MS = 300;
/** Fewer products to pick than this on a page, and the next one loads by itself. */
const ENOUGH = 8;
/**
 * `load` gets 2, then 1, then 0 as its allowance, so up to three further pages follow a first page
 * with little to pick.
 */
const PAGES_BY_THEMSELVES = 2;

const NO_FILTERS: LibraryFilters = {
  term: '',
  channelId: null,
  categoryId: null,
  allCountries: false,
  hideAdded: false,
};

const NO_PAGES = { pages: 0, cursor: null as string | null, hasMore: false };

/** A barcode asks for one product: filters could only hide it, and it would seem unknown. */
const queryOf = ({ term, ...filters }: LibraryFilters): Omit<LibraryQuery, 'catalogId'> =>
  isBarcodeQuery(term) ? { text: term, allCountries: true } : { text: term, ...filters };

/** Pages can overlap when the library changes between them. */
function notIn(shown: readonly LibraryProduct[], products: readonly LibraryProduct[]): LibraryProduct[] {
  // Grows while filtering, so a product that comes twice within one page is dropped as well.
  const known = new Set(shown.map(({ id }) => id));
  return products.filter(({ id }) => !known.has(id) && known.add(id));
}

export function createLibrarySearch(ask: Ask, sheetKeys: () => ReadonlySet<string>): LibrarySearch {
  const store = createStore<LibrarySearchState>(() => ({
    text: '',
    filters: NO_FILTERS,
    products: [],
    hasMore: false,
    paused: false,
    country: null,
    channels: [],
    categories: [],
    highlightedId: null,
    message: '',
    failedScans: [],
    loading: 'idle',
    error: '',
    moreError: '',
    selection: new Map(),
    searches: 0,
  }));
  const typing = createSingleTimer();
  const lookups = new Set<AbortController>();
  // Raised by each search. Whoever waits for an answer keeps the number it started with and stops
  // when the two differ.
  let ticket = 0;
  // Belongs to the list's own request. It is null while a scan is searched for, so the next search
  // can't abort that lookup.
  let controller: AbortController | null = null;
  // True while a page is being read, so that `load` doesn't ask for another beside it.
  let busy = false;
  // Set when a further page failed. It holds `load` back until a new search, or a list that asks
  // at its end would repeat the request over and over.
  let failed = false;
  let place = NO_PAGES;
  // The term of the last search that was answered. A failed one isn't noted, so a barcode is still
  // news when it is tried again.
  let searched = '';

  // Counts only what can still be picked: a page of 50 with 43 in the catalog or the sheet leaves
  // 7, which is below 8 and so short.
  function isShort(fresh: readonly LibraryProduct[]): boolean {
    const keys = sheetKeys();
    return fresh.filter((product) => !blockedReason(product, keys)).length < ENOUGH;
  }

  /** Selects what a barcode found, and says so. */
  function takeMatch(code: string, page: LibraryPage): string {
    const { products, matchId } = jumpToBarcode(page.products, code);
    const [match] = products;
    if (!match || !matchId) return `No library product has barcode ${code}`;
    const reason = blockedReason(match, sheetKeys());
    if (reason) return `${match.name} is already in your ${reason}`;
    // A new map, since subscribers compare by reference and wouldn't notice a change within the
    // old one.
    store.setState(({ selection }) => ({ selection: new Map(selection).set(match.id, match) }));
    return `${match.name} selected`;
  }

  function showFirstPage(page: LibraryPage, term: string): LibraryProduct[] {
    const distinct = notIn([], page.products);
    const { products, matchId } = isBarcodeQuery(term)
      ? jumpToBarcode(distinct, term)
      : { products: distinct, matchId: null };
    place = { pages: 1, cursor: page.next_cursor, hasMore: page.has_more };
    // A page without facets keeps the channels and categories that were there before.
    store.setState(({ searches, channels, categories }) => ({
      products,
      highlightedId: matchId,
      hasMore: page.has_more,
      country: page.country,
      channels: page.facets?.channels ?? channels,
      categories: page.facets?.categories ?? categories,
      searches: searches + 1,
    }));
    return products;
  }

  async function search(filters: LibraryFilters, lookup?: Lookup): Promise<void> {
    typing.disarm();
    controller?.abort();
    controller = lookup ? null : new AbortController();
    const { signal } = controller ?? lookup?.controller ?? new AbortController();
    ticket += 1;
    const mine = ticket;
    const { term } = filters;
    busy = true;
    failed = false;
    store.setState(({ products }) => ({
      filters,
      paused: false,
      error: '',
      moreError: '',
      loading: products.length ? 'reload' : 'first',
    }));
    try {
      const page = await (lookup?.answer ?? ask({ ...queryOf(filters), page: 1 }, signal));
      if (mine !== ticket) return;
      // Changing a filter while a barcode stands searches for it again. It isn't news then, so a
      // product that was unticked meanwhile isn't selected anew.
      const isNews = isBarcodeQuery(term) && term !== searched;
      searched = term;
      busy = false;
      const products = showFirstPage(page, term);
      // For a scan the lookup writes the message and selects the product itself.
      if (!lookup) store.setState({ message: isNews ? takeMatch(term, page) : '' });
      // `busy` has to be false by now, or `load` would return at once and leave the list loading.
      if (page.has_more && isShort(products)) await load(PAGES_BY_THEMSELVES);
      else store.setState({ loading: 'idle' });
    } catch (error) {
      // An overtaken or aborted request rejects too, and that is no error to show.
      if (mine !== ticket || signal.aborted) return;
      busy = false;
      // Forgets the old cursor, so that no further page of the earlier list can be added to an
      // empty one.
      place = NO_PAGES;
      store.setState({
        products: [],
        hasMore: false,
        highlightedId: null,
        message: '',
        loading: 'idle',
        error: messageOr(error, 'The library could not be searched.'),
      });
    }
  }

  /** The next page, and up to so many more while they bring little to pick. */
  async function load(further: number): Promise<void> {
    const { filters, products: shown } = store.getState();
    // Whatever is being read says itself when it is through.
    if (busy) return;
    // Sets idle even when there is nothing to ask for, because a search that hands over to this
    // method hasn't done so itself.
    if (failed || !place.hasMore || shown.length >= LIST_CAP) return store.setState({ loading: 'idle' });
    const mine = ticket;
    controller = new AbortController();
    const { signal } = controller;
    busy = true;
    store.setState({ loading: 'more', moreError: '' });
    try {
      const { pages, cursor } = place;
      const page = await ask({ ...queryOf(filters), page: pages + 1, cursor, withoutFacets: true }, signal);
      if (mine !== ticket) return;
      // With 490 products shown and 30 new ones on the page, 10 are added and the list stands at
      // 500.
      const fresh = notIn(shown, page.products).slice(0, LIST_CAP - shown.length);
      place = { pages: pages + 1, cursor: page.next_cursor, hasMore: page.has_more };
      busy = false;
      store.setState({ products: [...shown, ...fresh], hasMore: page.has_more });
      // Judged by the new products alone, however many can be picked further up.
      const wantsMore = page.has_more && isShort(fresh);
      if (wantsMore && further > 0) await load(further - 1);
      else store.setState({ paused: wantsMore, loading: 'idle' });
    } catch (error) {
      if (mine !== ticket || signal.aborted) return;
      busy = false;
      failed = true;
      store.setState({ loading: 'idle', moreError: messageOr(error, 'The rest could not be loaded.') });
    }
  }

  /** Asked for at once, so that the next barcode can be scanned while this one is looked up. */
  function lookUp(code: string): Lookup {
    const { filters } = store.getState();
    const own = new AbortController();
    lookups.add(own);
    // For a barcode `queryOf` drops the filters. Any other code is searched for with the filters
    // that are set.
    const answer = ask({ ...queryOf({ ...filters, term: code }), page: 1 }, own.signal);
    // Doesn't look at the ticket: when two barcodes are scanned in quick succession, both products
    // are selected though only the second one's list is shown.
    answer
      .then((page) => store.setState({ message: takeMatch(code, page) }))
      .catch(() => {
        if (own.signal.aborted) return;
        store.setState(({ failedScans }) => ({
          failedScans: failedScans.includes(code) ? failedScans : [...failedScans, code],
          message: `Could not look up barcode ${code}. Scan it again.`,
        }));
      })
      .finally(() => lookups.delete(own));
    return { code, answer, controller: own };
  }

  const searchFor = (term: string) => {
    const { filters } = store.getState();
    // The same term isn't searched for twice, unless the last search failed. Submitting again is
    // then a retry.
    if (term !== filters.term || store.getState().error) void search({ ...filters, term });
  };

  return {
    store,

    type(text) {
      store.setState({ text });
      typing.arm(TYPING_PAUSE_MS, () => searchFor(libraryTerm(text)));
    },

    submit() {
      // Otherwise the pause of the same typing would end later and search once more.
      typing.disarm();
      const { text } = store.getState();
      searchFor(libraryTerm(text, true));
      // Where a scanner types, its next code would stand behind this one.
      if (isBarcodeQuery(text)) store.setState({ text: '' });
    },

    filter: (change) => void search({ ...store.getState().filters, ...change }),

    scan(scanned) {
      const code = libraryTerm(scanned, true);
      if (!code) return;
      const { filters, failedScans } = store.getState();
      // The field shows the cleaned code. The failed mark goes before the lookup starts and comes
      // back if that fails too.
      store.setState({ text: code, failedScans: failedScans.filter((other) => other !== code) });
      void search({ ...filters, term: code }, lookUp(code));
    },

    again: () => void search(store.getState().filters),
    loadMore: () => void load(PAGES_BY_THEMSELVES),

    toggle: (product) =>
      store.setState(({ selection }) => {
        const next = new Map(selection);
        // `delete` says whether the product was there, so one call both unticks it and tells when
        // to add it instead.
        if (!next.delete(product.id)) next.set(product.id, product);
        return { selection: next };
      }),

    clearSelection: () => store.setState({ selection: new Map() }),

    close() {
      // Makes answers that still arrive count as overtaken, so they no longer change the list.
      ticket += 1;
      typing.disarm();
      controller?.abort();
      for (const lookup of lookups) lookup.abort();
    },
  };
}
