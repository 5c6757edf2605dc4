// A map of any part of the world, to scale: the projection and the zoom steps are those that tile servers draw in.

export interface MapPosition {
  lat: number;
  lng: number;
}

export interface MapSize {
  width: number;
  height: number;
}

/** Its middle as shares of the world's width, from the north-west corner. The zoom may lie between two steps. */
export interface MapView {
  x: number;
  y: number;
  zoom: number;
}

const TILE = 256;
const EQUATOR_METERS = 40_075_017;
/** Where the square world ends. */
const MOST_NORTH = 85.05;
const FARTHEST = 2;
export const CLOSEST = 18;
/** Nearer than this, a single place would stand alone on an empty ground. */
const CLOSEST_FIT = 16;

const worldWidth = (zoom: number) => TILE * 2 ** zoom;
const within = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));

function project({ lat, lng }: MapPosition) {
  const north = (within(lat, -MOST_NORTH, MOST_NORTH) * Math.PI) / 180;
  return { x: lng / 360 + 0.5, y: 0.5 - Math.log(Math.tan(Math.PI / 4 + north / 2)) / (2 * Math.PI) };
}

export type MapEdges = Readonly<Record<'left' | 'right' | 'top' | 'bottom', number>>;

/** As close as the size allows, with the edges left free. */
export function fitMap(positions: readonly MapPosition[], { width, height }: MapSize, edges: MapEdges): MapView {
  const points = positions.map(project);
  const [left, right] = [Math.min(...points.map(({ x }) => x)), Math.max(...points.map(({ x }) => x))];
  const [top, bottom] = [Math.min(...points.map(({ y }) => y)), Math.max(...points.map(({ y }) => y))];
  const shareOf = (pixels: number, span: number) => Math.max(1, pixels) / TILE / span;
  const across = shareOf(width - edges.left - edges.right, right - left);
  const zoom = Math.log2(Math.min(across, shareOf(height - edges.top - edges.bottom, bottom - top)));
  const middle = { x: (left + right) / 2, y: (top + bottom) / 2, zoom: within(zoom, FARTHEST, CLOSEST_FIT) };
  return moveMap(middle, (edges.left - edges.right) / 2, (edges.top - edges.bottom) / 2);
}

export const zoomMap = (view: MapView, steps: number): MapView => ({
  ...view,
  zoom: within(view.zoom + steps, FARTHEST, CLOSEST),
});

/** Moves the ground by so many pixels. */
export const moveMap = (view: MapView, across: number, down: number): MapView => ({
  ...view,
  x: within(view.x - across / worldWidth(view.zoom), 0, 1),
  y: within(view.y - down / worldWidth(view.zoom), 0, 1),
});

export const centreMap = (view: MapView, position: MapPosition): MapView => ({ ...view, ...project(position) });

/** In pixels from the top left corner of the map. */
export function placeOnMap(position: MapPosition, view: MapView, { width, height }: MapSize) {
  const { x, y } = project(position);
  const world = worldWidth(view.zoom);
  return { left: width / 2 + (x - view.x) * world, top: height / 2 + (y - view.y) * world };
}

export function isOnMap(position: MapPosition, view: MapView, size: MapSize, edge = 0): boolean {
  const { left, top } = placeOnMap(position, view, size);
  return left >= edge && top >= edge && left <= size.width - edge && top <= size.height - edge;
}

/** A round distance, and how long it is on this map. */
export function mapScale({ y, zoom }: MapView, longest: number): { label: string; width: number } {
  const north = 2 * Math.atan(Math.exp((0.5 - y) * 2 * Math.PI)) - Math.PI / 2;
  const metersAPixel = (EQUATOR_METERS * Math.cos(north)) / worldWidth(zoom);
  const power = 10 ** Math.floor(Math.log10(longest * metersAPixel));
  const meters = power * ([5, 2].find((digit) => digit * power <= longest * metersAPixel) ?? 1);
  return { label: meters < 1000 ? `${meters} m` : `${meters / 1000} km`, width: meters / metersAPixel };
}

export interface MapTile {
  url: string;
  left: number;
  top: number;
  size: number;
}

/** The pictures of the ground that lie in the view. `address` has {z}, {x} and {y}. */
export function mapTiles(address: string, view: MapView, { width, height }: MapSize): MapTile[] {
  const z = Math.round(view.zoom);
  const size = TILE * 2 ** (view.zoom - z);
  const count = 2 ** z;
  const from = (middle: number, extent: number) => Math.max(0, Math.floor(middle * count - extent / 2 / size));
  const to = (middle: number, extent: number) => Math.min(count - 1, Math.floor(middle * count + extent / 2 / size));
  const tiles: MapTile[] = [];
  for (let y = from(view.y, height); y <= to(view.y, height); y++) {
    for (let x = from(view.x, width); x <= to(view.x, width); x++) {
      const url = address.replace('{z}', `${z}`).replace('{x}', `${x}`).replace('{y}', `${y}`);
      tiles.push({
        url,
        size,
        left: width / 2 + (x - view.x * count) * size,
        top: height / 2 + (y - view.y * count) * size,
      });
    }
  }
  return tiles;
}

/** Pins nearer to each other than `distance` pixels share one place: that of the first, or of the chosen one. */
export function groupPins<Pin extends { id: string; position: MapPosition }>(
  pins: readonly Pin[],
  { zoom, distance, firstId }: { zoom: number; distance: number; firstId?: string | null },
): { lead: Pin; pins: Pin[] }[] {
  const groups: { lead: Pin; x: number; y: number; pins: Pin[] }[] = [];
  const near = distance / worldWidth(zoom);
  const chosen = pins.find(({ id }) => id === firstId);
  if (chosen) groups.push({ lead: chosen, ...project(chosen.position), pins: [] });
  for (const pin of pins) {
    const { x, y } = project(pin.position);
    const group = groups.find((other) => Math.hypot(other.x - x, other.y - y) < near);
    if (group) group.pins.push(pin);
    else groups.push({ lead: pin, x, y, pins: [pin] });
  }
  return groups;
}

/** Whether pins that share a place have their own on a closer map. On the closest one, a chosen pin may join two others. */
export const canPart = (
  pins: readonly { id: string; position: MapPosition }[],
  { zoom, distance }: { zoom: number; distance: number },
): boolean => zoom < CLOSEST && groupPins(pins, { zoom: CLOSEST, distance }).length > 1;
