/** The page itself draws the splash while its scripts load: `public/index.html`. */
export function holdSplash(): void {}

export function hideSplash(): void {
  globalThis.document?.getElementById('splash')?.remove();
}
