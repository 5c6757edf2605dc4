/*
 * Compares the first inline script of the page with the constant that the application exports, so
 * that the two copies can't drift apart.
 */
import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { LOGIN_PIN_QUERY_SCRUB_SCRIPT } from '@/lib/session/sign-in-handoff';

it('cleans the address of sign-in values before any other script of the page runs', () => {
  const page = readFileSync(new URL('../public/index.html', import.meta.url), 'utf8');
  // Without a match the empty array leaves firstScript undefined, and the comparison fails instead
  // of throwing.
  const [, firstScript] = /<script>([\s\S]*?)<\/script>/.exec(page) ?? [];
  expect(firstScript?.trim()).toBe(LOGIN_PIN_QUERY_SCRUB_SCRIPT);
});
