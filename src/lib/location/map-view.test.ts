/*
 * Checks the map's arithmetic in pixels, without drawing anything. Views come from fitting or
 * centring on real coordinates, and places are projected back through them, so an error in either
 * direction shows up as a shifted pixel. Pins are then grouped at several zooms to see when they
 * merge and part.
 */
import { expect, it } from 'vitest';
import {
  CLOSEST,
  canPart,
  centreMap,
  fitMap,
  groupPins,
  isOnMap,
  mapScale,
  mapTiles,
  moveMap,
  placeOnMap,
  zoomMap,
} from './map-view';

const SIZE = { width: 800, height: 600 };
/**
 * These leave 700 by 530 pixels free, from 20 to 720 across and from 50 to 580 down.
 */
const EDGES = { left: 20, right: 80, top: 50, bottom: 20 };
const MAKOLA = { lat: 5.5475, lng: -0.2086 };
const OSU = { lat: 5.5566, lng: -0.1826 };
const KUMASI = { lat: 6.6885, lng: -1.6244 };
const inches = ({ left, top }: { left: number; top: number }) => [Math.round(left), Math.round(top)];

it('shows all places, as close as the free room allows', () => {
  const view = fitMap([OSU, KUMASI], SIZE, EDGES);
  const [osu, kumasi] = [placeOnMap(OSU, view, SIZE), placeOnMap(KUMASI, view, SIZE)];
  // Height is the tighter limit for this pair, so the northern and southern places touch the free
  // room's edges, while the sides keep some slack.
  expect([Math.round(kumasi.top), Math.round(osu.top)]).toEqual([50, 580]);
  expect([kumasi.left > 20, osu.left < 720]).toEqual([true, true]);
  // Two equal positions span nothing, so the zoom comes out infinite and is cut to 16. The place
  // lies in the middle of the free room, (20 + 720) / 2 = 370 and (50 + 580) / 2 = 315, not of the
  // map.
  const alone = fitMap([MAKOLA, MAKOLA], SIZE, EDGES);
  expect([alone.zoom, inches(placeOnMap(MAKOLA, alone, SIZE))]).toEqual([16, [370, 315]]);
});

it('is true to scale, also after it was moved and enlarged', () => {
  // 2,880 m apart from west to east.
  const view = zoomMap(moveMap(fitMap([MAKOLA, OSU], SIZE, EDGES), 100, -40), -1);
  // The pair lies about 350 pixels apart here, some 8.2 m a pixel. 200 pixels are then about 1,650
  // m, and the longest round distance within that is 1 km.
  const { label, width } = mapScale(view, 200);
  const apart = placeOnMap(OSU, view, SIZE).left - placeOnMap(MAKOLA, view, SIZE).left;
  expect(label).toBe('1 km');
  expect((apart / width) * 1000).toBeCloseTo(2880, -1);
  expect(isOnMap(KUMASI, view, SIZE)).toBe(false);
  expect(inches(placeOnMap(KUMASI, centreMap(view, KUMASI), SIZE))).toEqual([400, 300]);
});

it('lays the pictures of the ground where their places are', () => {
  // The tile of zoom 12 that holds Accra's centre.
  const view = { ...centreMap({ x: 0, y: 0, zoom: 12.3 }, MAKOLA) };
  const tiles = mapTiles('https://tiles.example/{z}/{x}/{y}.png', view, SIZE);
  // The far edges are exclusive, so a middle on a seam belongs to one tile only.
  const middle = tiles.find(
    ({ left, top, size }) => left <= 400 && left + size > 400 && top <= 300 && top + size > 300,
  );
  expect(middle?.url).toBe('https://tiles.example/12/2045/1984.png');
  expect(tiles.length).toBeLessThanOrEqual(20);
});

it('gives one place to pins that would lie on each other, and the chosen one stands for them', () => {
  const pins = [MAKOLA, OSU, MAKOLA].map((position, index) => ({ id: String(index), position }));
  const grouped = (zoom: number, firstId?: string) =>
    groupPins(pins, { zoom, distance: 26, firstId }).map(({ lead, pins: all }) => [lead.id, all.map(({ id }) => id)]);
  expect(grouped(14)).toEqual([
    ['0', ['0', '2']],
    ['1', ['1']],
  ]);
  // The chosen pin leads and its group comes first, but the members keep the order of the input.
  expect(grouped(14, '2')).toEqual([
    ['2', ['0', '2']],
    ['1', ['1']],
  ]);
  expect(grouped(5)).toEqual([['0', ['0', '1', '2']]]);
});

it('takes pins apart as long as a closer map helps', () => {
  // About 10 m from one to the next: as good as touching on the closest map.
  const row = [0, 1, 2].map((step) => ({ id: String(step), position: { lat: 5.55 + step * 0.0001, lng: -0.2 } }));
  const parts = (zoom: number, pins = row) => canPart(pins, { zoom, distance: 26 });
  // On the closest map neighbours are about 19 pixels apart and the outer two about 37. Distance
  // counts from the lead, so with a limit of 26 the third pin gets its own place, while two alone
  // never part.
  expect([parts(16), parts(CLOSEST), parts(16, row.slice(0, 2))]).toEqual([true, false, false]);
});
