/*
 * Collects screenshots of one page in memory as captioned figures, then lays them out as a grid in
 * a second page and photographs that page into a single PNG. Callers take pictures as they go and
 * write the sheet once, at the end. Without a folder in the environment the writing step does
 * nothing.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '@playwright/test';

/** Where `npm run tour` wants the pictures; without it none are taken. */
export const TOUR_FOLDER = process.env.TOUR_FOLDER;
export const TOUR_THEME = process.env.TOUR_THEME ?? 'light';

/** Pictures of a page, written as one sheet to look through. */
export function keepPictures(page: Page, name: string) {
  const figures: string[] = [];
  // Read once, when the keeper is made. A width of 390 gives six columns and 1280 gives three; a
  // page without a viewport size counts as 0, so as a phone.
  const isPhone = (page.viewportSize()?.width ?? 0) < 600;
  return {
    async take(label: string): Promise<void> {
      const picture = (await page.screenshot()).toString('base64');
      const caption = `${label} → ${new URL(page.url()).pathname}`.replaceAll('<', '&lt;');
      figures.push(`<figure><figcaption>${caption}</figcaption><img src="data:image/png;base64,${picture}"></figure>`);
    },
    async writeSheets(): Promise<void> {
      if (!TOUR_FOLDER) return;
      mkdirSync(TOUR_FOLDER, { recursive: true });
      const sheet = await page.context().newPage();
      await sheet.setViewportSize({ width: 2200, height: 400 });
      await sheet.setContent(`<style>
        body { display: grid; grid-template-columns: repeat(${isPhone ? 6 : 3}, 1fr); gap: 12px; background: #888; font: 14px sans-serif }
        figure { margin: 0; min-width: 0 } img { width: 100% } figcaption { color: white; white-space: nowrap; overflow: hidden }
      </style>${figures.join('')}`);
      // The viewport is only 400 high, so the full page is needed to get the rows below it.
      await sheet.screenshot({ path: join(TOUR_FOLDER, `${TOUR_THEME}-${name}.png`), fullPage: true });
      await sheet.close();
    },
  };
}
