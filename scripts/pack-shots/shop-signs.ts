/**
 * Describes and draws a square logo and a wide banner for each shop. `file` is only for the
 * caller, who passes the rest to `drawShopSign` in the page, where equal sides are what marks a
 * logo. The font `Label` must be loaded there beforehand.
 */
interface ShopSign {
  text: string;
  ground: string;
  width: number;
  height: number;
}

const signsOf = (kind: string, text: string, ground: string) => [
  { file: `${kind}-logo.webp`, text: 'A', ground, width: 192, height: 192 },
  { file: `${kind}-banner.webp`, text, ground, width: 800, height: 450 },
];

export const SHOP_SIGNS = [
  ...signsOf('wholesale', 'Adom Wholesale', '#14643c'),
  ...signsOf('corner', 'Adom Corner Shop', '#b4431c'),
];

/** Runs in the page: a name under an awning. */
export function drawShopSign({ text, ground, width, height }: ShopSign): string {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('No canvas');
  pen.fillStyle = ground;
  pen.fillRect(0, 0, width, height);
  const isLogo = width === height;
  // Odd numbers, so that the awning begins and ends in yellow.
  const stripes = isLogo ? 5 : 11;
  for (let at = 0; at < stripes; at++) {
    pen.fillStyle = at % 2 ? '#ffffff' : '#f6c343';
    pen.beginPath();
    // Only the lower corners are round. 40 is too much for a stripe, so the canvas reduces it: a
    // logo's stripe of 38.4 gets 19.2, a half circle.
    pen.roundRect((at * width) / stripes, 0, width / stripes, height * 0.3, [0, 0, 40, 40]);
    pen.fill();
  }
  pen.fillStyle = '#ffffff';
  pen.font = `800 ${isLogo ? 112 : 72}px Label`;
  pen.textAlign = 'center';
  pen.textBaseline = 'middle';
  pen.fillText(text, width / 2, height * 0.64);
  return canvas.toDataURL('image/webp', 0.85);
}
