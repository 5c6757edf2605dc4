import type { IncomingMessage, ServerResponse } from 'node:http';
import type { StoreRow } from '../data/rows';
import { ownAddress } from './own-address';

/** Named like a file, so that the installed application's service worker leaves it to the network. */
const PATH = '/marketplace/store.html';

/** Where shoppers would find the outlet. The marketplace itself is no part of this server. */
export const storefrontUrl = (request: IncomingMessage, outlet: StoreRow): string =>
  `${ownAddress(request)}${PATH}?store=${encodeURIComponent(outlet.store_code)}`;

const PAGE = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Store</title>
<style>
  body { font: 16px system-ui, sans-serif; background: #f5f7fb; color: #1f2430; margin: 0; padding: 16px }
  main { max-width: 480px; margin: 10vh auto; padding: 24px; background: #fff; border-radius: 16px; text-align: center }
</style>
<main><h1 id="name"></h1><p id="about" role="status"></p></main>
<script>
  const code = new URLSearchParams(location.search).get('store') ?? '';
  fetch('/marketplace/stores/' + encodeURIComponent(code)).then((answer) => answer.json()).then((store) => {
    document.getElementById('name').textContent = store.name ?? '';
    document.getElementById('about').textContent = store.error ?? store.about;
  });
</script>
</html>`;

/** A stand-in for the outlet's page on the marketplace. False when the request is for something else. */
export function answerStorefrontPage(path: string, response: ServerResponse): boolean {
  if (path !== PATH) return false;
  response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' }).end(PAGE);
  return true;
}
