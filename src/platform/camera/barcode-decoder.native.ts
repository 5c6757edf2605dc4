/** A device's camera module decodes by itself. */
export function prepareBarcodeDecoder(): void {}
