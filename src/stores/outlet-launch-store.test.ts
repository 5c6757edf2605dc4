/*
 * Checks how an outlet launch ends and what those waiting for it are told. It takes both succeed
 * and completeNavigation, in either order, for the wait to give true; a failure, another launch or
 * an aborted signal gives false. The tests share one store, so each starts by dismissing what is
 * left.
 */
import { beforeEach, expect, it } from 'vitest';
import { useOutletLaunchStore, waitForOutletLaunch } from './outlet-launch-store';

/**
 * Call it anew for each check: a state taken earlier doesn't show later changes.
 */
const launch = useOutletLaunchStore.getState;
const never = new AbortController().signal;

beforeEach(() => launch().dismiss());

it.each([
  ['the screen first', ['succeed', 'completeNavigation']],
  ['the navigation first', ['completeNavigation', 'succeed']],
] as const)('ends when it has arrived on both sides, %s', async (_order, [first, second]) => {
  launch().begin('A');
  const isOpen = waitForOutletLaunch('A', never);
  // Taken while the launch runs, to show below that a normal end leaves its signal alone.
  const { abortController } = launch();
  launch()[first]();
  expect(launch().active).toBe(true);
  launch()[second]();
  expect(launch()).toMatchObject({ active: false, storeId: null, message: 'Opening outlet…' });
  expect(abortController?.signal.aborted).toBe(false);
  expect(await isOpen).toBe(true);
});

it('gives way to the next outlet', async () => {
  launch().begin('A');
  const isOpen = waitForOutletLaunch('A', never);
  launch().completeNavigation();
  const { abortController, progressSeq } = launch();
  launch().begin('B', 'Checking this device…');
  expect(abortController?.signal.aborted).toBe(true);
  // The navigation that arrived for A must not count for B.
  expect(launch()).toMatchObject({ storeId: 'B', navigationReady: false, progressSeq: progressSeq + 1 });
  expect(await isOpen).toBe(false);
});

it('stays with its failure until it is dismissed', async () => {
  launch().begin('A');
  launch().fail('No network');
  // The failure came before the wait began, and the wait still ends with false.
  expect(await waitForOutletLaunch('A', never)).toBe(false);
  launch().succeed();
  launch().completeNavigation();
  expect(launch()).toMatchObject({ active: true, error: 'No network', storeId: 'A' });
  launch().dismiss();
  // Read after the dismissal, so the check below shows that a late message moves neither the
  // sequence nor the text.
  const { progressSeq } = launch();
  launch().setMessage('Too late');
  expect(launch()).toMatchObject({ active: false, progressSeq, message: 'Opening outlet…' });
});

it('stops waiting when the waiting work is called off', async () => {
  launch().begin('A');
  const work = new AbortController();
  const isOpen = waitForOutletLaunch('A', work.signal);
  work.abort();
  expect(await isOpen).toBe(false);
});
