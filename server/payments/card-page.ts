/*
 * Serves the page on which a card payment is approved or declined, and makes the address that
 * leads there. The page's script takes the reference from its own query, loads that payment from
 * `/provider/cards/`, and posts the decision to the same address. Both answers go through `show`,
 * so what the customer sees after a decision is what the server says, not what was clicked.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { ownAddress } from '../http/own-address';

/** Named like a file, so that the installed application's service worker leaves it to the network. */
const PATH = '/provider/card.html';

export const cardPageUrl = (request: IncomingMessage, reference: string): string =>
  `${ownAddress(request)}${PATH}?reference=${reference}`;

/**
 * The form starts hidden and appears while the payment is `pending`; a settled payment, or an
 * answer with an error, offers no buttons. Amounts come in cents: 1250 is shown as 12.50 after the
 * currency. Texts are set through `textContent`, so markup in an outlet's name stays plain text.
 */
const PAGE = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Card payment</title>
<style>
  body { font: 16px system-ui, sans-serif; background: #f5f7fb; color: #1f2430; margin: 0; padding: 16px }
  main { max-width: 360px; margin: 10vh auto; padding: 24px; background: #fff; border-radius: 16px; text-align: center }
  h1 { font-size: 36px; margin: 8px 0 }
  button { width: 100%; min-height: 48px; margin-top: 12px; font: inherit; border: 1px solid #d9def0; border-radius: 12px; background: #fff }
  button[value=approve] { background: #1235b3; color: #fff; font-weight: 700 }
</style>
<main>
  <p id="outlet"></p>
  <h1 id="amount">Card payment</h1>
  <p id="status" role="status"></p>
  <form hidden><button value="approve">Pay</button><button value="decline">Decline</button></form>
</main>
<script>
  const call = '/provider/cards/' + encodeURIComponent(new URLSearchParams(location.search).get('reference'));
  const form = document.querySelector('form');
  const say = (id, text) => { document.getElementById(id).textContent = text; };
  async function show(request) {
    const payment = await (await request).json();
    form.hidden = payment.status !== 'pending';
    if (payment.error) return say('status', payment.error);
    say('outlet', payment.outlet);
    say('amount', payment.currency + ' ' + (payment.amount_cents / 100).toFixed(2));
    say('status', form.hidden ? payment.message + ' Go back to the till.' : 'A stand-in for the card provider. No money moves.');
  }
  form.onsubmit = (event) => {
    event.preventDefault();
    show(fetch(call, { method: 'POST', body: JSON.stringify({ decision: event.submitter.value }) }));
  };
  show(fetch(call));
</script>
</html>`;

/** The page on which a customer pays by card. False when the request is for something else. */
export function answerCardPage(path: string, response: ServerResponse): boolean {
  if (path !== PATH) return false;
  // One fixed text serves all payments, as the script fetches the details itself.
  response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' }).end(PAGE);
  return true;
}
