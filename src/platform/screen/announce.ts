let region: HTMLElement | undefined;

/** Says what has just happened to whoever can't see it. What stands on the screen in words is a live region itself. */
export function announce(text: string): void {
  if (typeof document === 'undefined') return;
  if (!region) {
    region = document.createElement('div');
    region.ariaLive = 'polite';
    region.style.cssText = 'position:fixed;width:1px;height:1px;overflow:hidden;opacity:0;pointer-events:none';
    document.body.append(region);
  }
  // The same words again are news again.
  const words = document.createElement('span');
  words.textContent = text;
  region.replaceChildren(words);
}
