// @vitest-environment jsdom
import { renderHook } from '@testing-library/react';
import { expect, it } from 'vitest';
import { ApiError } from '@/lib/api/api-error';
import { useAttempt } from './use-attempt';

it('keeps its key until a save has succeeded, and then takes another', async () => {
  const { result, rerender } = renderHook(() => useAttempt());
  // Runs one save and gives back the key it was handed, whether it succeeded or threw. The
  // rerender shows that the key outlasts a render.
  const save = (outcome: unknown) => {
    rerender();
    let used = '';
    return result
      .current(async (key) => {
        used = key;
        if (outcome instanceof Error) throw outcome;
        return outcome;
      })
      .then(
        () => used,
        () => used,
      );
  };
  const done = new ApiError('Saved already', 409, undefined, { code: 'already_done' });
  const keys = [];
  // The error and the plain `ok: false` keep the key, so the first three saves share one. The
  // success, the 'already_done' error and `isDone: true` each end theirs, which makes four keys
  // for six saves.
  for (const outcome of [new Error('lost'), { ok: false }, { ok: true }, done, { ok: false, isDone: true }, undefined])
    keys.push(await save(outcome));
  const [first, second, third, fourth, fifth, sixth] = keys;
  expect([second, third]).toEqual([first, first]);
  expect(new Set([first, fourth, fifth, sixth]).size).toBe(4);
});
