import type { PageLook } from './page-look';

export type { PageLook } from './page-look';

/** A device has no page around the application, and draws the focus of its own keyboards. */
export function paintPage(_look: PageLook): void {}
