/*
 * Runs groupModules on three screens' needs and checks which modules end up together, whatever the
 * order of groups or members.
 */
import { createRequire } from 'node:module';
import { expect, it } from 'vitest';

interface Group {
  users: Set<string>;
  modules: Set<string>;
}

const { groupModules }: { groupModules(needs: Map<string, Set<string>>, sizeOf: (module: string) => number): Group[] } =
  createRequire(import.meta.url)('./chunk-groups.cjs');

const SIZES: Record<string, number> = { kit: 80_000, sync: 60_000, dates: 2000, money: 1000 };
const NEEDS = new Map([
  ['till', new Set(['till', 'kit', 'sync', 'dates', 'money'])],
  ['stock', new Set(['stock', 'kit', 'sync', 'dates'])],
  ['sign-in', new Set(['sign-in', 'kit', 'money'])],
]);

it('gives each screen all that it needs, keeps its own apart, and makes no small files for what is shared', () => {
  // Modules without a listed size, here the screens themselves, count as 500.
  const groups = groupModules(NEEDS, (module) => SIZES[module] ?? 500);
  const described = groups.map(({ users, modules }) => `${[...users].sort()}: ${[...modules].sort()}`);
  // Only till and sign-in need money, but at 1000 it joins kit, so stock gets it too.
  expect(described.sort()).toEqual([
    'sign-in,stock,till: kit,money',
    'sign-in: sign-in',
    'stock,till: dates,sync',
    'stock: stock',
    'till: till',
  ]);
});
