/*
 * Draws one pack on a canvas and gives it as a WebP picture. Small helpers build SVG paths,
 * `solid` paints and shades a body, and `badge` and `band` put the name on it. The table `shapes`
 * combines them, and only the chosen entry runs, after the ground and the shadow. Later paint
 * covers earlier paint, so each drawing goes from back to front.
 */
import type { Colours } from './looks';

// Packs on a square of 200, standing on the line 178. Tiles cut the square's edges off, so they keep to its middle.

type Context = CanvasRenderingContext2D;

/**
 * A new shape also needs a drawing in the record within `drawPackShot`, or the types don't check.
 */
export type Shape =
  | 'bottle'
  | 'jug'
  | 'tin'
  | 'flatTin'
  | 'can'
  | 'jar'
  | 'sachet'
  | 'sack'
  | 'box'
  | 'carton'
  | 'bar'
  | 'card'
  | 'book'
  | 'roll'
  | 'bucket'
  | 'bowl'
  | 'eggs'
  | 'loaf';

/**
 * Only plain data can go here, because it is serialised on its way into the page.
 */
export interface PackShot {
  name: string;
  shape: Shape;
  colours: Colours;
}

/** Runs in the page, so it names nothing outside of itself. Gives a data address. */
export function drawPackShot({ name, shape, colours: [body, trim, accent] }: PackShot): string {
  // 320 pixels are the square of 200 at the scale of 1.6 that is set below, so the two change
  // together.
  const canvas = Object.assign(document.createElement('canvas'), { width: 320, height: 320 });
  const found = canvas.getContext('2d');
  if (!found) throw new Error('There is no canvas.');
  const c: Context = found;
  const [PAPER, METAL] = ['#fffdf7', '#cfd5dc'];

  // The radius may be at most half the shorter side, or the straight edges run backwards. With a
  // width of 26 and a radius of 3 the top edge is 20 long.
  const rect = (x: number, y: number, w: number, h: number, r = 0) =>
    `M${x + r} ${y}h${w - 2 * r}q${r} 0 ${r} ${r}v${h - 2 * r}q0 ${r} ${-r} ${r}h${2 * r - w}q${-r} 0 ${-r} ${-r}v${2 * r - h}q0 ${-r} ${r} ${-r}z`;
  // Two half turns, because an arc that ends where it starts draws nothing.
  const oval = (x: number, y: number, rx: number, ry = rx) =>
    `M${x - rx} ${y}a${rx} ${ry} 0 1 0 ${2 * rx} 0a${rx} ${ry} 0 1 0 ${-2 * rx} 0z`;
  // Both ends bulge downwards by 8, so the body reaches 8 below `bottom`, and its top edge is
  // hollow until something covers it.
  const drum = (w: number, top: number, bottom: number) =>
    `M${100 - w / 2} ${top}V${bottom}a${w / 2} 8 0 0 0 ${w} 0V${top}a${w / 2} 8 0 0 1 ${-w} 0z`;
  const fill = (path: string, paint: string | CanvasGradient) => {
    c.fillStyle = paint;
    c.fill(new Path2D(path));
  };
  /** A body with what is printed on it, lit from the left. */
  const solid = (path: string, paint: string, width: number, print?: () => void, x = 100) => {
    // The clip cuts the print off at the body's edge, and `restore` lifts it again for what
    // follows. The print comes before the light, so that it is shaded too.
    c.save();
    c.clip(new Path2D(path));
    fill(path, paint);
    print?.();
    // The light spreads over `width`, not over the path. Flat faces pass 400 to escape the
    // shading: the box from 48 to 134 then lies between 0.37 and 0.59 of the gradient, where it is
    // clear.
    const light = c.createLinearGradient(x - width / 2, 0, x + width / 2, 0);
    const stops = {
      0: '#00000026',
      0.1: '#ffffff14',
      0.19: '#ffffff52',
      0.32: '#ffffff00',
      0.72: '#00000000',
      1: '#00000045',
    };
    // The keys 0 and 1 come out first, as whole numbers do, but each stop is placed by its offset
    // and not by its turn.
    for (const [at, colour] of Object.entries(stops)) light.addColorStop(Number(at), colour);
    fill(path, light);
    c.restore();
  };
  // The accent shows as a stripe above the trim, which starts 6 lower. Both run down to 200, so
  // this belongs in a print, where the clip ends them.
  const wave = (y: number) => {
    fill(`M0 ${y}q50 -22 100 -2t100 -8V200H0z`, accent);
    fill(`M0 ${y + 6}q50 -22 100 -2t100 -8V200H0z`, trim);
  };
  // Drops the size or price from the name: "Golden palm oil 5 l" leaves "Golden palm oil".
  const words = name.replace(/ GHS.*| \d.*| A4/, '').split(' ');
  const text = (y: number, width: number, colour = trim, x = 100) => {
    // A brand stands large above what it is; in a name without one the last word counts.
    const brand = words.length > 1 && /^[A-Z&]/.test(words[1] ?? '') ? 2 + Number(words[1] === '&') : 1;
    // "Golden palm oil" gives "Golden" above "PALM OIL". Where nothing follows the brand, the
    // empty second line is dropped.
    const lines = [words.slice(0, brand).join(' '), words.slice(brand).join(' ').toUpperCase()].filter(Boolean);
    Object.assign(c, { textAlign: 'center', textBaseline: 'middle', fillStyle: colour });
    lines.forEach((line, index) => {
      const font = (size: number) => `800 ${size}px Label`;
      c.font = font(10);
      // Measured at 10 pixels, then enlarged to fill the width and a tenth more, up to the limit
      // of 19 or 11. A first line that measures 44 gets 64 * 11 / 44 = 16 pixels for a width of
      // 64, and `fillText` squeezes its 70 into the 64.
      c.font = font(Math.min(index === 0 ? 19 : 11, (width * 11) / c.measureText(line).width));
      // Two lines stand at 7 above and 9 below `y`; a single one stands on it.
      c.fillText(line, x, y + (lines.length === 1 ? 0 : index * 16 - 7), width);
    });
  };
  // `x` lets the badge follow a face that isn't in the middle, such as the box's at 91.
  const badge = (y: number, width: number, x = 100) => {
    fill(rect(x - width / 2 - 2, y - 24, width + 4, 48, 14), accent);
    fill(rect(x - width / 2, y - 22, width, 44, 12), PAPER);
    text(y, width - 10, trim, x);
  };
  // Three drums, each a little lower than the last, leave rims of trim and accent. At 130 they are
  // wider than the widest tin, 128, so the clip hides their ends.
  const band = (y: number, width: number) => {
    fill(drum(130, y - 32, y + 22), trim);
    fill(drum(130, y - 29, y + 19), accent);
    fill(drum(130, y - 27, y + 17), PAPER);
    text(y + 2, width - 10);
  };
  const sun = (x: number, y: number, r: number) => {
    fill(oval(x, y, r), accent);
    fill(`M${x - r * 0.5} ${y + r * 0.5}q0 ${-r} ${r} ${-r}q0 ${r} ${-r} ${r}z`, trim);
  };
  // The lid is drawn last, as it has to cover the hollow top edge of the drum. The label sits
  // midway between the top and the ground: at 107 + 2 for a can whose top is 36.
  const tin = (w: number, top: number) => {
    const middle = (top + 178) / 2;
    solid(drum(w + 3, 166, 171), METAL, w);
    solid(drum(w, top, 168), body, w, () => band(middle + 2, w));
    fill(oval(100, top, w / 2 + 1.5, 9.5), '#aab2bc');
    fill(oval(100, top, w / 2 - 2, 7), '#e9edf1');
    fill(oval(100 - w / 6, top, w / 8, 2.6), '#b4bcc6');
  };

  const shapes: Record<Shape, () => void> = {
    bottle() {
      const outline = 'M90 34h20v10c0 14 21 22 21 42v82q0 10 -10 10h-42q-10 0 -10 -10v-82c0 -20 21 -28 21 -42z';
      solid(outline, body, 62, () => {
        fill(rect(60, 30, 80, 24), '#ffffff73');
        band(120, 62);
      });
      solid(rect(87, 22, 26, 15, 3), trim, 26);
    },
    jug() {
      const outline = 'M66 46h26l6 6h30q18 0 18 18v96q0 12 -12 12h-68q-12 0 -12 -12v-94q0 -14 12 -20z';
      solid(outline, body, 92, () => {
        wave(160);
        badge(118, 74);
      });
      fill(rect(102, 61, 33, 13, 6), '#00000059');
      solid(rect(64, 31, 30, 16, 3), trim, 30, undefined, 79);
    },
    tin: () => tin(92, 52),
    flatTin: () => tin(128, 92),
    can: () => tin(68, 36),
    jar() {
      solid(rect(56, 62, 88, 116, 20), body, 88, () => band(124, 88));
      solid(rect(60, 42, 80, 24, 5), trim, 80, () => fill(rect(60, 59, 80, 3), accent));
    },
    sachet() {
      solid('M48 34h104v12q-7 60 0 120v12h-104v-12q7 -60 0 -120z', body, 104, () => {
        wave(148);
        sun(100, 65, 12);
        badge(108, 80);
        // Fine dark lines at both ends, 4 apart, make the pressed seams.
        for (let x = 49; x < 152; x += 4) for (const y of [34, 168]) fill(rect(x, y, 1.5, 10), '#00000033');
      });
    },
    sack() {
      const outline = 'M52 32q48 10 96 0l-4 16q12 60 7 118q0 12 -14 12h-74q-14 0 -14 -12q-5 -58 7 -118z';
      solid(outline, body, 104, () => {
        wave(154);
        fill('M40 28h120v18q-60 12 -120 0z', trim);
        sun(100, 72, 12);
        badge(114, 80);
      });
    },
    box() {
      fill('M134 44l18 -12v134l-18 12z', trim);
      fill('M48 44l20 -12h84l-18 12z', accent);
      solid(rect(48, 44, 86, 134), body, 400, () => {
        wave(154);
        sun(91, 66, 12);
        badge(110, 74, 91);
      });
    },
    carton() {
      fill('M124 58l10 -24l10 16v120l-20 8z', trim);
      fill('M58 58l14 -24h62l-10 24z', accent);
      fill(rect(72, 26, 62, 9, 1), trim);
      fill(oval(97, 46, 9, 6), PAPER);
      solid(rect(58, 58, 66, 120), body, 400, () => {
        wave(162);
        sun(91, 142, 14);
        badge(96, 58, 91);
      });
    },
    bar() {
      // Moves the turning point to 100, 124 and back, so the bar tilts about its own middle. The
      // turn needn't be undone, because nothing is drawn after the shape.
      c.translate(100, 124);
      c.rotate(-0.2);
      c.translate(-100, -124);
      solid(rect(22, 88, 156, 66, 3), trim, 600);
      solid(rect(33, 84, 134, 74, 9), body, 400, () => {
        wave(146);
        badge(119, 100);
      });
    },
    card() {
      solid(rect(54, 32, 92, 146, 9), body, 400, () => {
        wave(150);
        badge(82, 78);
        sun(100, 134, 19);
      });
      fill(rect(88, 40, 24, 6, 3), PAPER);
    },
    book() {
      fill(rect(56, 40, 96, 138, 5), '#e4ded0');
      fill(rect(48, 34, 99, 141, 5), body);
      fill(rect(48, 34, 12, 141, 3), trim);
      badge(84, 70, 103);
      for (const y of [130, 140, 150]) fill(rect(74, y, 58, 2.5, 1), '#ffffff99');
    },
    roll() {
      solid(drum(96, 62, 168), '#fbfbfd', 96, () => {
        fill(drum(96, 84, 160), body);
        band(126, 96);
      });
      fill(oval(100, 62, 48, 11), '#eceef3');
      fill(oval(100, 62, 15, 4), '#a98a63');
    },
    bucket() {
      Object.assign(c, { strokeStyle: '#8d96a1', lineWidth: 3 });
      c.stroke(new Path2D('M48 76c0 -60 104 -60 104 0'));
      solid('M48 76h104l-13 94q-39 16 -78 0z', body, 104, () => badge(128, 68));
      solid(rect(43, 70, 114, 13, 5), trim, 114);
    },
    bowl() {
      const heap = [60, 112, 87, 114, 114, 114, 140, 112, 73, 92, 100, 92, 127, 92, 87, 71, 113, 71];
      // The pairs of x and y are taken from the end, so the top of the heap is painted first and
      // the front row covers it.
      for (let at = heap.length - 2; at >= 0; at -= 2) {
        const [x = 0, y = 0] = heap.slice(at);
        solid(oval(x, y, 16), body, 32, undefined, x);
        fill(oval(x + 2, y - 11, 4, 2), '#2f7d32');
      }
      solid('M34 118h132q-4 60 -46 60h-40q-42 0 -46 -60z', '#c9975b', 132, () => text(146, 84, '#fffdf7'));
      solid(rect(30, 114, 140, 10, 5), '#9c6b36', 140);
    },
    eggs() {
      // The remainder tells the rows apart: 80 and 120 stand behind at 92, the others in front at
      // 112. The order of the list paints the back row first.
      for (const x of [80, 120, 60, 100, 140]) solid(oval(x, x % 40 ? 112 : 92, 19, 25), '#e9b98a', 38, undefined, x);
      solid('M32 122h136l-10 56h-116z', body, 400, () => badge(150, 84));
    },
    loaf() {
      solid('M36 168v-52q-12 -36 26 -38h76q38 2 26 38v52q0 10 -10 10h-108q-10 0 -10 -10z', '#d99a4e', 136, () => {
        for (const x of [66, 100, 134]) fill(oval(x, 90, 9, 4), '#f6dcaa');
        badge(138, 92);
      });
    },
  };

  c.scale(1.6, 1.6);
  fill(rect(0, 0, 200, 200), '#ffffff');
  // Two more digits make the body's colour a tint of about 13%, which works only with colours
  // written as six digits.
  fill(rect(0, 0, 200, 200), `${body}21`);
  fill(oval(100, 100, 62), '#ffffff8c');
  c.translate(100, 100);
  c.scale(0.72, 0.72);
  c.translate(-100, -102);
  c.filter = 'blur(5px)';
  fill(oval(102, 178, 54, 6), '#00000047');
  // Without this the pack would be blurred like its shadow.
  c.filter = 'none';
  shapes[shape]();
  return canvas.toDataURL('image/webp', 0.8);
}
