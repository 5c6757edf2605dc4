/*
 * Sorts the rows of a draft into groups by the shape of their packaging, so that one answer can
 * serve many rows. Each row gets a plan, the plan gives a key, and rows with equal keys share a
 * group, provided they pass the eligibility check. The plan is worked out once per row and handed
 * on, because the helpers would otherwise compute it again by default.
 */
import type { PackagingPlan } from './packaging';
import type { ProfileChoice } from './profile';
import type { BulkProductRow } from './row';
import { rowPackaging } from './row-packaging';
import { type PackagingOptions, packagingRowProblem } from './row-problems';

// Rows whose units have the same names are settled together.

interface StackGroup {
  key: string;
  label: string;
  kind: 'stack' | 'single' | 'unclear';
  rowIds: string[];
  levelCount: number;
  unitNames: string[];
}

export const packagingPlan = (row: BulkProductRow): PackagingPlan => rowPackaging(row);

const KINDS = ['stack', 'single', 'unclear'] as const;

/**
 * An empty key means the row takes no part in grouping. An explicit single unit is tested before
 * the plan, so it wins even over a plan with an error.
 */
export function stackShapeGroupKey(row: BulkProductRow, plan = packagingPlan(row)): string {
  if (row.publishedProductId || !row.name.trim()) return '';
  if (row.packaging?.singleUnit !== undefined) return 'kind:single';
  if (plan.error || !plan.levels.length) return 'kind:unclear';
  if (plan.levels.length === 1) return 'kind:single-stack';
  // Sizes are left out on purpose of the key: levels Carton and Bottle give
  // 'stack:2:carton|bottle' whether 12 or 24 go in a carton. Case and outer spaces do not split a
  // group.
  return `stack:${plan.levels.length}:${plan.levels.map(({ name }) => name.trim().toLowerCase()).join('|')}`;
}

/**
 * Needs at least one name; the label function below returns early when a plan has no levels.
 */
export const levelsLabel = (names: readonly string[]): string =>
  names.length > 1 ? names.join(' → ') : `1 ${names[0]}`;

export function stackShapeGroupLabel(row: BulkProductRow, plan = packagingPlan(row)): string {
  if (!row.packaging || row.packaging.singleUnit !== undefined) return 'Single items';
  if (plan.error || !plan.levels.length) return 'Unclear pack size';
  return levelsLabel(plan.levels.map(({ name }) => name));
}

export function rowEligibleForStackGrouping(
  row: BulkProductRow,
  profile: ProfileChoice,
  plan = packagingPlan(row),
  options?: PackagingOptions,
): boolean {
  const key = stackShapeGroupKey(row, plan);
  if (!key) return false;
  // Under 'mix', a row with one level or none is left out unless a single unit was set on it.
  if (profile === 'mix' && row.packaging?.singleUnit === undefined && plan.levels.length <= 1) return false;
  const code = packagingRowProblem(row, options)?.code;
  // Stacks and one-level plans qualify even without a problem, while single and unclear rows need
  // a pack or units problem.
  return code === 'pack' || code === 'units' || key.startsWith('stack:') || key === 'kind:single-stack';
}

export function groupRowsByStackShape(
  rows: readonly BulkProductRow[],
  profile: ProfileChoice,
  options?: PackagingOptions,
): StackGroup[] {
  // The two extra fields hold the first row's sizes and label for comparison, and are stripped
  // before the groups are returned.
  const groups = new Map<string, StackGroup & { factors: string; first: string }>();
  for (const row of rows) {
    const plan = packagingPlan(row);
    if (!rowEligibleForStackGrouping(row, profile, plan, options)) continue;
    const key = stackShapeGroupKey(row, plan);
    const factors = plan.levels.map(({ factor }) => factor).join('x');
    const unitNames = plan.levels.map(({ name }) => name);
    const group = groups.get(key);
    if (!group) {
      const label = stackShapeGroupLabel(row, plan);
      const kind = key.startsWith('stack:') ? 'stack' : key === 'kind:unclear' ? 'unclear' : 'single';
      const levelCount = Math.max(1, unitNames.length);
      groups.set(key, { key, label, kind, rowIds: [row.id], levelCount, unitNames, factors, first: label });
      continue;
    }
    group.rowIds.push(row.id);
    // Built from the first label, so the suffix appears once however many rows differ.
    if (factors !== group.factors) group.label = `${group.first} (mixed sizes)`;
    if (unitNames.length > group.unitNames.length) group.unitNames = unitNames;
  }
  // Stacks come first, then singles, then unclear ones, with larger groups ahead within a kind.
  // Ties keep the order in which the groups first appeared.
  return [...groups.values()]
    .map(({ factors: _, first: __, ...group }) => group)
    .sort((a, b) => KINDS.indexOf(a.kind) - KINDS.indexOf(b.kind) || b.rowIds.length - a.rowIds.length);
}

/**
 * With no groups the joined text is empty, which brings up the fallback wording.
 */
export const summarizeStackGroups = (groups: readonly StackGroup[]): string =>
  groups.map(({ rowIds, label }) => `${rowIds.length} ${label}`).join(' · ') || 'No groups yet';

export const unitsStageBucketCounts = ({ pack, units }: { pack: number; units: number }) => ({ pack, units });
