import { BarcodeDetector, prepareZXingModule } from 'barcode-detector';
import wasmUrl from 'zxing-wasm/reader/zxing_reader.wasm';

/** A browser without a decoder of its own gets one. Left to itself that comes from a CDN, and a till may be offline. */
export function prepareBarcodeDecoder(): void {
  prepareZXingModule({ overrides: { locateFile: () => wasmUrl } });
  const own = globalThis.BarcodeDetector;
  if (own !== BarcodeDetector) globalThis.BarcodeDetector = untilItReads(own);
}

/** Chrome on Android leaves the reading to Play services. While these lack their library for it, it finds nothing. */
function untilItReads(Own: typeof BarcodeDetector): typeof BarcodeDetector {
  let hasRead = false;
  return class extends Own {
    readonly #other: BarcodeDetector;

    constructor(options?: BarcodeDetectorOptions) {
      super(options);
      this.#other = new BarcodeDetector(options);
    }

    override async detect(image: Parameters<BarcodeDetector['detect']>[0]): Promise<DetectedBarcode[]> {
      const answer = super.detect(image);
      if (hasRead) return answer;
      const found = await answer.catch(() => []);
      hasRead = found.length > 0;
      return hasRead ? found : this.#other.detect(image).catch(() => answer);
    }
  };
}
