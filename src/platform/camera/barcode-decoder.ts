import { prepareZXingModule } from 'barcode-detector';
import wasmUrl from 'zxing-wasm/reader/zxing_reader.wasm';

/** A browser without a decoder of its own gets one. Left to itself that comes from a CDN, and a till may be offline. */
export function prepareBarcodeDecoder(): void {
  prepareZXingModule({ overrides: { locateFile: () => wasmUrl } });
}
