/*
 * Builds the link to an invitation and serves the page it opens. The page is one fixed text: the
 * token stays in the query, where the page's own script reads it and puts it into the path of its
 * calls. The script first asks for the invitation and shows it, then posts the form to `/code` and
 * after that to `/join`. An invitation that already has a status is shown without the form.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { ownAddress } from './own-address';

/** Named like a file, so that the installed application's service worker leaves it to the network. */
const PATH = '/marketplace/join.html';

/**
 * Scheme and host are those of the request at hand. The token goes in unescaped, so it must hold
 * only characters that stand for themselves in a query: the page would read `a+b` as `a b`.
 */
export const joinPageUrl = (request: IncomingMessage, token: string): string =>
  `${ownAddress(request)}${PATH}?invite=${token}`;

/**
 * Whether the label `check` is hidden decides what a submit does: hidden, it posts to `/code`;
 * shown, to `/join`. The code field becomes required only once it is shown, because a browser
 * won't submit a form while a required field in it is empty, even one nobody can see. Names and
 * errors go in through `textContent`, so markup in them stays text. In this template literal the
 * server would fill in a dollar sign with a brace, so the script joins its texts with `+`.
 */
const PAGE = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="color-scheme" content="light dark">
<title>Invitation</title>
<style>
  body { font: 16px/1.5 system-ui, sans-serif; background: #f5f7fb; color: #1f2430; margin: 0; padding: 16px }
  main { max-width: 400px; margin: 6vh auto; padding: 24px; background: #fff; border: 1px solid #d9def0; border-radius: 16px }
  h1 { font-size: 24px; line-height: 1.25; margin: 0 0 8px }
  p { margin: 0 0 12px }
  label { display: block; font-weight: 600; margin-top: 16px }
  input { box-sizing: border-box; width: 100%; min-height: 48px; margin-top: 6px; padding: 0 14px; font: inherit; border: 1px solid #8b93ad; border-radius: 12px }
  button { width: 100%; min-height: 48px; margin-top: 20px; font: inherit; font-weight: 700; color: #fff; background: #1235b3; border: 0; border-radius: 12px }
  button:disabled { opacity: .5 }
  #problem { color: #b42318; margin: 12px 0 0 }
  @media (prefers-color-scheme: dark) {
    body { background: #0b0f1a; color: #eef1f8 }
    main { background: #1f2836; border-color: #323d50 }
    input { background: #0f1522; color: inherit; border-color: #7c879f }
    button { background: #3b66f5 }
    #problem { color: #ff9d92 }
  }
</style>
<main>
  <h1 id="title">Invitation</h1>
  <p id="about" role="status"></p>
  <form hidden>
    <label>Your name <input name="name" autocomplete="name" maxlength="80" required></label>
    <label>Phone number <input name="phone" type="tel" autocomplete="tel" required></label>
    <label id="check" hidden>Code from the text message <input name="code" inputmode="numeric" autocomplete="one-time-code" maxlength="6"></label>
    <p id="problem" role="alert"></p>
    <button>Text me a code</button>
  </form>
</main>
<script>
  const call = '/marketplace/partner-invites/' + encodeURIComponent(new URLSearchParams(location.search).get('invite') ?? '');
  const [form, button] = [document.querySelector('form'), document.querySelector('button')];
  const say = (id, text) => { document.getElementById(id).textContent = text; };
  const ask = async (path, body) => {
    const answer = await fetch(call + path, body && { method: 'POST', body: JSON.stringify(body) });
    const said = await answer.json();
    if (!answer.ok) throw new Error(said.error);
    return said;
  };
  const show = (invite) => {
    say('title', 'Join ' + invite.partner_name);
    say('about', invite.status === 'joined'
      ? 'You are a member. Give your phone number at ' + invite.store_name + ' to buy at your prices.'
      : invite.status === 'waiting'
        ? 'Thank you. ' + invite.store_name + ' will look at your request.'
        : 'Members buy at prices of their own at ' + invite.store_name + '.' + (invite.requires_approval ? ' The shop looks at each request.' : ''));
    form.hidden = Boolean(invite.status);
  };
  ask('').then(show).catch((error) => say('about', error.message));
  form.onsubmit = async (event) => {
    event.preventDefault();
    const answers = Object.fromEntries(new FormData(form));
    const check = document.getElementById('check');
    say('problem', '');
    button.disabled = true;
    try {
      if (check.hidden) {
        await ask('/code', answers);
        check.hidden = false;
        form.code.required = true;
        form.code.focus();
        button.textContent = 'Join';
      } else show(await ask('/join', answers));
    } catch (error) {
      say('problem', error.message);
    }
    button.disabled = false;
  };
  // Another number needs a code of its own.
  form.phone.oninput = () => {
    document.getElementById('check').hidden = true;
    form.code.required = false;
    form.code.value = '';
    button.textContent = 'Text me a code';
  };
</script>
</html>`;

/** The page that an invitation link opens. False when the request is for something else. */
export function answerJoinPage(path: string, response: ServerResponse): boolean {
  // The path comes without its query, so the token plays no part here, and an unknown one gets the
  // page too.
  if (path !== PATH) return false;
  response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' }).end(PAGE);
  // Ends the caller's search: the response is finished, and another answer would write a second
  // head to it.
  return true;
}
