/** Below this a file costs the browser more than loading a little code that a screen doesn't need. */
const SMALLEST = 30_000;

/**
 * Puts the modules that several screens need into groups, so that each screen loads nearly only its own.
 *
 * @template M
 * @param {ReadonlyMap<string, ReadonlySet<M>>} needs what each screen needs, by the screen's name
 * @param {(module: M) => number} sizeOf
 * @returns {{ users: Set<string>, modules: Set<M> }[]} each module once; a group with one user is that screen's own
 */
exports.groupModules = (needs, sizeOf) => {
  const usersOf = new Map();
  for (const [user, modules] of needs) {
    for (const module of modules) {
      if (!usersOf.has(module)) usersOf.set(module, new Set());
      usersOf.get(module).add(user);
    }
  }
  const groups = new Map();
  for (const [module, users] of usersOf) {
    const key = [...users].sort().join('\n');
    if (!groups.has(key)) groups.set(key, { users, modules: new Set(), size: 0 });
    const group = groups.get(key);
    group.modules.add(module);
    group.size += sizeOf(module);
  }
  const shared = [...groups.values()].filter(({ users }) => users.size > 1);
  joinSmallOnes(shared);
  const own = [...groups.values()].filter(({ users }) => users.size === 1);
  return [...own, ...shared].map(({ users, modules }) => ({ users, modules }));
};

/** Always the two whose union makes the screens load the least in vain. */
function joinSmallOnes(groups) {
  const waste = (a, b) =>
    a.size * [...b.users].filter((user) => !a.users.has(user)).length +
    b.size * [...a.users].filter((user) => !b.users.has(user)).length;
  for (;;) {
    groups.sort((a, b) => a.size - b.size);
    const [smallest, ...others] = groups;
    if (!smallest || smallest.size >= SMALLEST || others.length === 0) return;
    const partner = others.reduce((best, other) => (waste(smallest, other) < waste(smallest, best) ? other : best));
    for (const module of smallest.modules) partner.modules.add(module);
    partner.users = new Set([...partner.users, ...smallest.users]);
    partner.size += smallest.size;
    groups.shift();
  }
}
