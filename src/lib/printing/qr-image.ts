import { encode } from 'uqr';

/** A QR code as the address of an SVG picture. It is drawn here, so it shows and prints without a network. */
export function evatQrDataUrl(payload: string, size = 180): string {
  const matrix = encode(payload, { border: 0 }).data;
  const cells = matrix.flatMap((row, y) => row.map((isDark, x) => (isDark ? `M${x} ${y}h1v1h-1z` : ''))).join('');
  const frame = `width="${size}" height="${size}" viewBox="0 0 ${matrix.length} ${matrix.length}"`;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" ${frame} shape-rendering="crispEdges"><rect width="100%" height="100%" fill="#fff"/><path d="${cells}"/></svg>`;
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;
}
