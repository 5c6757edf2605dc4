// @vitest-environment jsdom
// @vitest-environment-options {"url": "https://app.vesk.example/merchant?qvStaff=1&qvOrigin=https%3A%2F%2Fconsole.quarvel.example%2Fdesk"}
import { beforeEach, describe, expect, it, vi } from 'vitest';

const CONSOLE = 'https://console.quarvel.example';
const TOKEN = 'x'.repeat(20);
/**
 * A complete, acceptable message; each case overrides just the field it is about. The empty role
 * is deliberate: it has to come out as 'owner'.
 */
const message = (changes = {}) => ({
  type: 'vesk-qv-merchant-desk',
  token: TOKEN,
  merchantId: 'm-1',
  canWrite: true,
  owner: { id: 'o-1', username: 'ama', role: '' },
  ...changes,
});

const parent = { postMessage: vi.fn() };

/**
 * The module reads the address and starts listening while it is imported, so every test needs a
 * new copy, and the parent must be replaced before the import or the page would not count as
 * framed. Earlier copies keep their listeners on the shared window, so an exact list of posted
 * messages holds only while a single copy has been loaded.
 */
async function openFramedPage() {
  vi.resetModules();
  parent.postMessage.mockClear();
  Object.defineProperty(window, 'parent', { value: parent, configurable: true });
  const embed = await import('./staff-embed');
  const receive = (data: unknown, origin = CONSOLE, source: unknown = parent) => {
    const event = new MessageEvent('message', { data, origin });
    // The source is defined afterwards because this parent is a plain object, not a real window.
    Object.defineProperty(event, 'source', { value: source });
    window.dispatchEvent(event);
    // Dispatching is synchronous, so the session already reflects the message here.
    return embed.getQvStaffSession();
  };
  return { ...embed, receive };
}

describe('a page framed by the staff console', () => {
  let page: Awaited<ReturnType<typeof openFramedPage>>;
  beforeEach(async () => {
    page = await openFramedPage();
  });

  it('asks for a session, takes it once and says so each time', () => {
    const listener = vi.fn();
    page.subscribeQvStaffSession(listener);
    page.receive(message());
    page.receive(message());
    const status = (state: string, merchantId: string | null) => [
      { type: 'vesk-qv-merchant-desk-status', state, merchantId },
      CONSOLE,
    ];
    // 'waiting' was posted during the import. The repeated message has the same token and
    // merchant, so it is answered with 'ready' again but leaves the session as it is and calls no
    // listener.
    expect(parent.postMessage.mock.calls).toEqual([
      status('waiting', null),
      status('ready', 'm-1'),
      status('ready', 'm-1'),
    ]);
    expect(listener).toHaveBeenCalledTimes(1);
    expect(page.getQvStaffToken()).toBe(TOKEN);
    expect(page.getQvStaffSession()?.owner).toEqual({
      id: 'o-1',
      username: 'ama',
      phone: null,
      email: null,
      role: 'owner',
    });

    // The same token for another merchant makes a new session.
    page.receive(message({ merchantId: 'm-2' }));
    expect(listener).toHaveBeenCalledTimes(2);
    const late = vi.fn();
    page.subscribeQvStaffSession(late);
    expect(late).toHaveBeenCalledTimes(1);
  });

  // Each row breaks one condition and keeps the others valid; 19 characters is one below the
  // minimum token length.
  it.each([
    ['an origin off the list', message(), 'https://evil.example', parent],
    ['another window', message(), CONSOLE, {}],
    ['a short token', message({ token: 'x'.repeat(19) }), CONSOLE, parent],
    ['no organisation', message({ merchantId: '' }), CONSOLE, parent],
    ['no owner', message({ owner: { username: 'ama' } }), CONSOLE, parent],
    ['another message', message({ type: 'hello' }), CONSOLE, parent],
  ])('takes no session from %s', (_name, data, origin, source) => {
    expect(page.receive(data, origin, source)).toBeNull();
  });

  // The first load, in beforeEach, saved the query in sessionStorage. The second finds no qvStaff
  // in the address and falls back to that copy, which also supplies the origin for its status.
  it('is the console’s after a reload on another page of it', async () => {
    const { href } = window.location;
    window.history.replaceState({}, '', '/merchant/catalogs');
    const reloaded = await openFramedPage();
    // Restored before the assertions, so a failure here can't leave later tests on the wrong
    // address.
    window.history.replaceState({}, '', href);
    expect(reloaded.isQvStaffEmbedRequest()).toBe(true);
    expect(parent.postMessage).toHaveBeenCalledWith(expect.objectContaining({ state: 'waiting' }), CONSOLE);
  });

  it('writes only when the console says exactly so', () => {
    // The text 'true' is not the boolean, so it grants no writing.
    page.receive(message({ canWrite: 'true' }));
    expect(page.qvStaffCanWrite()).toBe(false);
    expect(['view_sales', 'export', 'refund'].map((action) => page.qvStaffAllowsAction(false, action))).toEqual([
      true,
      true,
      false,
    ]);
  });
});
