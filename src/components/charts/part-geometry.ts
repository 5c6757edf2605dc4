import { type Box, positiveTotal, type Share } from './geometry';

/** How far from square the worst tile is when these areas stand in one row along a side. */
function worstRatio(row: readonly Share[], side: number): number {
  const depth = positiveTotal(row) / side;
  return Math.max(...row.map(({ value }) => Math.max(value / depth ** 2, depth ** 2 / value)));
}

/** Tiles as near to square as they can be, the largest first. A value of 0 or less gets none. */
export function squarifyTreemap(items: readonly Share[], width: number, height: number): (Box & { id: string })[] {
  const scale = (width * height) / positiveTotal(items);
  const left = items
    .map(({ id, value }) => ({ id, value: value * scale }))
    .filter(({ value }) => value > 0 && Number.isFinite(value))
    .sort((a, b) => b.value - a.value);
  const tiles: (Box & { id: string })[] = [];
  let [x, y] = [0, 0];
  while (left.length > 0) {
    const isColumn = width - x >= height - y;
    const side = isColumn ? height - y : width - x;
    const worstOf = (count: number) => worstRatio(left.slice(0, count), side);
    let count = 1;
    while (count < left.length && worstOf(count + 1) <= worstOf(count)) count += 1;
    const row = left.splice(0, count);
    const depth = positiveTotal(row) / side;
    let along = 0;
    for (const { id, value } of row) {
      const length = value / depth;
      tiles.push(
        isColumn
          ? { id, x, y: y + along, width: depth, height: length }
          : { id, x: x + along, y, width: length, height: depth },
      );
      along += length;
    }
    if (isColumn) x += depth;
    else y += depth;
  }
  return tiles;
}

/** Angles are degrees, clockwise from the top. A value of 0 or less gets no slice. */
export function pieSliceGeometry<Item extends Share>(items: readonly Item[]) {
  const shown = items.filter(({ value }) => value > 0);
  const angleAfter = (count: number) => (360 * positiveTotal(shown.slice(0, count))) / positiveTotal(shown);
  return shown.map((item, at) => ({ ...item, startAngle: angleAfter(at), endAngle: angleAfter(at + 1) }));
}

export function polarPoint(center: number, radius: number, angle: number) {
  const radians = (angle * Math.PI) / 180;
  return { x: center + radius * Math.sin(radians), y: center - radius * Math.cos(radians) };
}

interface Slice {
  center: number;
  outerRadius: number;
  innerRadius: number;
  startAngle: number;
  endAngle: number;
}

/** Each edge is two arcs: a single one can't close a whole ring. */
export function donutSlicePath({ center, outerRadius, innerRadius, startAngle, endAngle }: Slice): string {
  const at = (radius: number, angle: number) => {
    const { x, y } = polarPoint(center, radius, angle);
    return `${x.toFixed(2)},${y.toFixed(2)}`;
  };
  const edge = (radius: number, from: number, to: number) => {
    const arc = `A${radius},${radius} 0 0 ${to > from ? 1 : 0} `;
    return `${at(radius, from)}${arc}${at(radius, (from + to) / 2)}${arc}${at(radius, to)}`;
  };
  return `M${edge(outerRadius, startAngle, endAngle)}L${edge(innerRadius, endAngle, startAngle)}Z`;
}
