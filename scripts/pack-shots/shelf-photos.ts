/*
 * Lays out pack pictures as rows of shelves in a web page and saves a screenshot for each group of
 * goods. The packs' pictures must already be in `DEMO_PICTURES`, where the photos go as well. The
 * page's content and size are replaced and stay so.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { demoProducts, pictureFileOf } from '../../server/demo/products';
import { DEMO_PICTURES } from '../../server/http/media';

/** What sales reps photograph in the shops: three shelves, filled with what the demo merchant sells. */
const SHELVES: Record<string, RegExp> = {
  'shelf-drinks.jpg': /water|kola|malt|juice|drink|milk/i,
  'shelf-groceries.jpg': /rice|oil|tomato|sardines|sugar|noodle|beans|flour/i,
  'shelf-toiletries.jpg': /soap|paste|tissue|wipes|powder|detergent|shampoo/i,
};

const [BOARDS, FACINGS] = [3, 9];

export async function photographShelves(page: Page): Promise<void> {
  await page.setViewportSize({ width: 960, height: 720 });
  for (const [file, goods] of Object.entries(SHELVES)) {
    const families = [...new Set(demoProducts().map(({ family }) => family))].filter((family) => goods.test(family));
    const packs = families.map((family) => {
      const picture = readFileSync(join(DEMO_PICTURES, pictureFileOf(family))).toString('base64');
      return `<img src="data:image/webp;base64,${picture}">`;
    });
    // Each pack stands twice in a row, and each board starts three packs further on. Board 1,
    // place 4 gives 3 + 2 = 5, which is pack 1 of four.
    const facing = (board: number, place: number) => packs[(board * 3 + Math.floor(place / 2)) % packs.length] ?? '';
    const boards = Array.from({ length: BOARDS }, (_, board) => {
      // The empty `i` is as wide as a pack and leaves a gap: at place 8 of board 1 and place 7 of
      // board 2.
      const row = Array.from({ length: FACINGS }, (_, place) =>
        board + place === 9 ? '<i></i>' : facing(board, place),
      );
      return `<div>${row.join('')}</div>`;
    });
    // Multiplying lets the pictures' light grounds melt into the shelf. Nine packs at 12% less 1%
    // take 99% of the row.
    await page.setContent(`<style>
      body { margin: 0; height: 720px; background: linear-gradient(#8d8172, #5f5548); display: flex; flex-direction: column }
      div { flex: 1; display: flex; align-items: end; padding: 0 14px; border-bottom: 16px solid #d8c9ae; box-shadow: inset 0 22px 26px -12px #0008 }
      img, i { width: 12%; margin-right: -1%; mix-blend-mode: multiply; filter: brightness(1.25) }
    </style>${boards.join('')}`);
    await page.screenshot({ path: join(DEMO_PICTURES, file), type: 'jpeg', quality: 62 });
  }
}
