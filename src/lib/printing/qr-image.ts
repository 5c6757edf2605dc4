import { encode } from 'uqr';

/** The dark modules as one SVG path, a unit a module, without a quiet zone. */
export function qrDrawing(payload: string): { modules: number; path: string } {
  const matrix = encode(payload, { border: 0 }).data;
  const path = matrix.flatMap((row, y) => row.map((isDark, x) => (isDark ? `M${x} ${y}h1v1h-1z` : ''))).join('');
  return { modules: matrix.length, path };
}

/** A QR code as the address of an SVG picture. It is drawn here, so it shows and prints without a network. */
export function evatQrDataUrl(payload: string, size = 180): string {
  const { modules, path } = qrDrawing(payload);
  const frame = `width="${size}" height="${size}" viewBox="0 0 ${modules} ${modules}"`;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" ${frame} shape-rendering="crispEdges"><rect width="100%" height="100%" fill="#fff"/><path d="${path}"/></svg>`;
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;
}
