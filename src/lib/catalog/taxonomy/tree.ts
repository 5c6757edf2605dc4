import { groupBy } from '@/lib/values/group-by';

/** A category of the marketplace's tree that holds products. */
export interface TaxonomyLeaf {
  id: string;
  name: string;
  /** From the channel down to the leaf, joined by " / ". */
  breadcrumb_path?: string | null;
  slug?: string | null;
  channel_id?: string | null;
  parent_id?: string | null;
}

export interface ChannelTaxonomyIndex {
  /** "global" for all channels. */
  channelId: string;
  channelName: string;
  leaves: readonly TaxonomyLeaf[];
  /** By depth and segment, as in "1:dairy". */
  leavesByDepthSegment: ReadonlyMap<string, readonly TaxonomyLeaf[]>;
  /** What stands directly below a path, by `pathKey`. */
  siblingsByParentPath: ReadonlyMap<string, readonly string[]>;
  fetchedAt: number;
}

export const GLOBAL_CHANNEL = { id: 'global', name: 'All channels' };

export const pathKey = (segments: readonly string[]): string => segments.join('\u0000');

export const parseBreadcrumbPath = (path: string | null | undefined): string[] =>
  (path ?? '')
    .split(' / ')
    .map((segment) => segment.trim())
    .filter(Boolean);

/** A leaf without a path stands at the top. */
function segmentsOf({ breadcrumb_path, name }: TaxonomyLeaf): string[] {
  const segments = parseBreadcrumbPath(breadcrumb_path);
  return segments.length > 0 ? segments : [name];
}

export function buildChannelTaxonomyIndex(
  channelId: string,
  channelName: string,
  leaves: readonly TaxonomyLeaf[],
  fetchedAt: number,
): ChannelTaxonomyIndex {
  const places = leaves.flatMap((leaf) =>
    segmentsOf(leaf).map((segment, depth, path) => ({ leaf, segment, depth, parent: pathKey(path.slice(0, depth)) })),
  );
  const byDepth = groupBy(places, ({ depth, segment }) => `${depth}:${segment.toLowerCase()}`);
  const byParent = groupBy(places, ({ parent }) => parent);
  const once = (found: readonly { leaf: TaxonomyLeaf }[]) => [
    ...new Map(found.map(({ leaf }) => [leaf.id, leaf])).values(),
  ];
  return {
    channelId,
    channelName,
    leaves,
    leavesByDepthSegment: new Map([...byDepth].map(([key, found]) => [key, once(found)])),
    siblingsByParentPath: new Map(
      [...byParent].map(([key, found]) => [
        key,
        [...new Set(found.map(({ segment }) => segment))].sort((a, b) => a.localeCompare(b)),
      ]),
    ),
    fetchedAt,
  };
}

/** The name of the leaf's category, for lists that have no room for the path. */
export function leafCategoryName(leaf: TaxonomyLeaf): string {
  const segments = segmentsOf(leaf);
  return (segments.length > 2 ? segments[1] : segments.at(-1)) ?? leaf.name;
}

/** The path without its channel, which says little beside a product. */
export function leafLabel(leaf: TaxonomyLeaf): string {
  const segments = segmentsOf(leaf);
  return (segments.length > 1 ? segments.slice(1) : segments).join(' / ');
}
