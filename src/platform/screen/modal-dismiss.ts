import { addModal, type HeldModal, open, removeModal } from './open-modals';

export { closeOpenModals, type HeldModal } from './open-modals';

/**
 * Closing modals from outside them in a browser. For Back, an open modal holds an entry of the browser's history: a
 * copy of the page's own, tagged with the modal. Leaving it closes the modal and nothing else. A modal closed by its
 * own buttons leaves the entry vacant; the next modal takes it over, or it is taken back a moment later. What is
 * written over the entry meanwhile, such as a filter chosen in the modal, is meant for the page, and gets there.
 */
const VACANT_MS = 60;
/** A step back that another navigation has overtaken is never reported. */
const STEP_LIMIT_MS = 2000;

const topForBack = () => open.findLast((modal) => modal.closeOnBrowserBack);
/**
 * Held pages under which a modal was open already, and those of which a Back has taken the entry while they ask: each
 * takes one when it is the topmost again.
 */
const withoutEntry = new Set<string>();
/** How many entries of modals lie over the page's own, up to that of each. */
const depths = new Map<string, number>();
/** The entry that a closed modal has left, until it is taken over or back. */
let vacant: { id: string; timer: ReturnType<typeof setTimeout> } | null = null;
/** Set from our own step back until the browser has reported it. */
let ownStep: ReturnType<typeof setTimeout> | null = null;
/** The same for a step back of the router. */
let routerStep: ReturnType<typeof setTimeout> | null = null;
const waiting: (() => void)[] = [];

interface PageEntry {
  /** The router's. */
  id?: string;
  /** The modal that holds this entry of the history. */
  modal?: string;
}

// A timer can outlive the page of a test.
const currentEntry = (): PageEntry => globalThis.history?.state ?? {};
const currentModal = () => currentEntry().modal;
const depthOf = (modal: string | undefined) => (modal ? (depths.get(modal) ?? 1) : 0);

/**
 * Runs once the entry of a closed modal is gone. The browser steps back in its own time: a navigation before that is
 * undone by the step, or merged with it.
 */
export function afterModalHistory(action: () => void): void {
  waiting.push(action);
  runWaiting();
}

function runWaiting(): void {
  while (!vacant && !ownStep && !routerStep && waiting.length > 0) waiting.shift()?.();
}

function endOwnStep(): void {
  clearTimeout(ownStep ?? undefined);
  ownStep = null;
  runWaiting();
}

/**
 * The router steps back by pages and knows nothing of a modal's entry on top of them. A modal that the next page opens
 * at once may hold that entry already: the step isn't meant for it.
 */
function countModalInRouterSteps(): void {
  const go = history.go.bind(history);
  history.go = (pages = 0) => {
    if (pages >= 0) {
      go(pages);
      return;
    }
    if (ownStep) {
      // Two steps at once end one page too far.
      afterModalHistory(() => history.go(pages));
      return;
    }
    const depth = depthOf(currentModal());
    clearTimeout(routerStep ?? undefined);
    routerStep = setTimeout(endRouterStep, STEP_LIMIT_MS);
    if (depth > 0) keepVacantEntry();
    go(pages - depth);
  };
}

function endRouterStep(): void {
  clearTimeout(routerStep ?? undefined);
  routerStep = null;
  runWaiting();
  keepEntryOfTop();
}

/** A modal that stays open without its entry needs one for the next Back. */
function keepEntryOfTop(): void {
  const top = topForBack();
  if (!top) return;
  setTimeout(() => {
    if (topForBack() === top && currentModal() !== top.id) takeEntry(top.id);
  }, VACANT_MS);
}

/** The address that a page was given while a modal's entry stood over its own. */
const laterAddresses = new Map<string | undefined, string | URL>();

function writeThroughModals(): void {
  const replace = history.replaceState.bind(history);
  history.replaceState = (state: PageEntry | null, title, url) => {
    const modal = currentModal();
    if (!modal || state?.modal) return replace(state, title, url);
    if (url) laterAddresses.set(state?.id, url);
    replace({ ...state, modal }, title, url);
  };
}

function takeLaterAddress(): void {
  const { id, modal } = currentEntry();
  const address = laterAddresses.get(id);
  if (modal || !address) return;
  laterAddresses.delete(id);
  history.replaceState(currentEntry(), '', address);
}

/** A navigation that replaces the current entry calls this first: the vacant entry is then its own. */
export function absorbVacantModalHistorySlot(): void {
  const { modal, ...page } = currentEntry();
  const isOurs = vacant !== null && modal === vacant.id;
  keepVacantEntry();
  if (isOurs) History.prototype.replaceState.call(history, page, '');
}

function keepVacantEntry(): void {
  clearTimeout(vacant?.timer);
  vacant = null;
  queueMicrotask(runWaiting);
}

function takeEntry(id: string): void {
  withoutEntry.delete(id);
  const state = { ...currentEntry(), modal: id };
  const isTakenOver = vacant !== null && currentModal() === vacant.id;
  depths.set(id, depthOf(currentModal()) + (isTakenOver ? 0 : 1));
  if (isTakenOver) history.replaceState(state, '');
  else history.pushState(state, '');
  keepVacantEntry();
}

function leaveEntry(id: string): void {
  // Closed by Back, or the page has moved on: there is nothing to take back.
  if (currentModal() !== id) return;
  keepVacantEntry();
  const timer = setTimeout(() => {
    vacant = null;
    if (currentModal() === id) stepOff();
    else runWaiting();
  }, VACANT_MS);
  vacant = { id, timer };
}

function stepOff(): void {
  ownStep = setTimeout(endOwnStep, STEP_LIMIT_MS);
  history.back();
}

function onPopState(event: PopStateEvent): void {
  takeLaterAddress();
  const landedOn = currentModal();
  const isLeftOver = landedOn !== undefined && !open.some((modal) => modal.id === landedOn);
  if (ownStep || routerStep) {
    // Of a sheet that closed together with the one over it, or of a menu that led to the page from which the router came
    // back: the next Back would do nothing.
    if (isLeftOver) leaveEntry(landedOn);
    if (ownStep) event.stopImmediatePropagation();
    if (ownStep) endOwnStep();
    else endRouterStep();
    return;
  }
  const top = topForBack();
  if (vacant && landedOn !== vacant.id) {
    // A step back right after a modal has closed only left its entry; the page it was meant for lies one further.
    keepVacantEntry();
    event.stopImmediatePropagation();
    history.back();
  } else if (top && isLeftOver && depthOf(landedOn) > depthOf(top.id)) {
    // Forward, to what a Back has closed.
    event.stopImmediatePropagation();
    stepOff();
  } else if (top && landedOn !== top.id) {
    event.stopImmediatePropagation();
    withoutEntry.add(top.id);
    top.dismiss();
    // It may be busy, or ask first.
    keepEntryOfTop();
  } else if (isLeftOver) {
    // An entry whose modal is long gone, under a page that was opened from it.
    event.stopImmediatePropagation();
    history.back();
  }
}

/**
 * Closes on the way down. An Escape that closes the browser's own calendar or print dialog reaches the page on its way
 * up only, and must not take the modal under it along; that half is kept from the platform's modals, which act on it.
 */
function onKey(event: KeyboardEvent): void {
  const top = open.at(-1);
  if (!top || event.key !== 'Escape' || event.isComposing) return;
  event.stopImmediatePropagation();
  if (event.type === 'keydown' && !event.repeat && top.closeOnEscape) top.dismiss();
}

/**
 * Before the router and the platform's own modals. For a key the capturing phase sees to that; a window calls its own
 * listeners in the order in which they came, so the entry point loads this file before the router first listens.
 */
function listen(): void {
  writeThroughModals();
  countModalInRouterSteps();
  addEventListener('popstate', onPopState, true);
  addEventListener('keydown', onKey, true);
  addEventListener('keyup', onKey, true);
}

export function holdModal(modal: HeldModal): () => void {
  if (typeof document === 'undefined') return () => {};
  if (addModal(modal)) enter(modal);
  else withoutEntry.add(modal.id);
  return () => {
    removeModal(modal);
    withoutEntry.delete(modal.id);
    if (modal.closeOnBrowserBack) leaveEntry(modal.id);
    const top = open.at(-1);
    if (top && withoutEntry.has(top.id)) enter(top);
  };
}

function enter(modal: HeldModal): void {
  const take = () => {
    if (modal.closeOnBrowserBack && open.includes(modal)) takeEntry(modal.id);
  };
  if (ownStep || routerStep) afterModalHistory(take);
  else take();
}

if (typeof document !== 'undefined') listen();
