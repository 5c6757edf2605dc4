/*
 * Keeps the sockets of each outlet's devices in a room and tells that room what changed in the
 * store. The handshake settles who is calling and for which outlet, and the connection then joins
 * its room, registers its device or asks for what it missed. Every batch of store changes passes
 * through the same steps: access is brought up to date, changes are announced, and ended sessions
 * and memberships are cut off. What the steps know of a socket lies in socket.data, where
 * isBlocked and awaitsJob decide whether it may be in the room.
 */
import type { Server as HttpServer } from 'node:http';
import { Server, type Socket } from 'socket.io';
import { membershipOf, whoHolds } from './auth/access';
import { awaitsJob } from './auth/roles';
import { blockedDevices, noteDevice } from './auth/session-devices';
import { meetDevice } from './books/devices';
import type { Row } from './data/rows';
import type { FeedEntry, Store } from './data/store';
import { HttpError } from './http/errors';
import { asInput, type Input, optionalName } from './http/input';
import { printError } from './http/print';
import type { Services } from './services';
import { changeOf } from './sync/pull';

/** The event that tells of a change in a table. Devices hear of the other tables by "sync:start". */
const EVENTS: Record<string, string> = {
  products: 'product:update',
  inventory: 'inventory:update',
  inventory_balances: 'inventory:update',
  transactions: 'transaction:created',
  sales: 'sale:update',
  customers: 'customer:update',
  credit_transactions: 'credit:update',
  store_settings: 'settings:update',
  fiscal_events: 'fiscal:update',
};

/** Above this a pull is quicker than its events. */
const MOST_EVENTS = 40;
const CATCH_UP_PAGE = 200;
/**
 * That makes 1,000 entries; beyond them catchUp sends no events at all.
 */
const MOST_CAUGHT_UP = 5 * CATCH_UP_PAGE;

/**
 * Joining, leaving and sending all take the name from here, as a room spelt differently would
 * simply be empty.
 */
const roomOf = (storeId: string) => `outlet:${storeId}`;

/** Wakes the devices of an outlet when another one changed something. */
export function openRealtime(http: HttpServer, services: Services): Server {
  const io = new Server(http, { cors: { origin: '*' }, serveClient: false });

  io.use((socket, next) => {
    try {
      const { token, storeId } = asInput(socket.handshake.auth);
      if (typeof token !== 'string' || !token) return next(new Error('Authentication required'));
      const who = whoHolds(services, token);
      // An outlet named in the handshake goes before the one that the session holds. With neither,
      // the socket connects but gets no room and no listeners.
      const outletId = typeof storeId === 'string' ? storeId : who.storeId;
      const at = outletId ? membershipOf(services.store, who.user.id, outletId) : undefined;
      socket.data = {
        userId: who.user.id,
        sessionId: who.session.id,
        storeId: outletId,
        isBlocked: at && blockedDevices(services.store, at.outlet.id, who.session).length > 0,
        awaitsJob: at && awaitsJob(at.member),
      };
      next();
    } catch (error) {
      // Only the text of an HttpError reaches the device; any other failure is reported in general
      // words.
      next(error instanceof HttpError ? new Error(error.body.error) : new Error('The server failed.'));
    }
  });

  io.on('connection', (socket) => {
    const { storeId } = socket.data;
    if (!storeId) return;
    admit(socket);
    const on = (event: string, handle: (message: Input) => void) =>
      socket.on(event, (message: unknown) => {
        try {
          handle(asInput(message));
        } catch (error) {
          // Nothing above a socket's listener would catch it, and the process would end.
          printError(`${event} failed:`, error);
        }
      });
    on('device:register', (device) => register(services, socket, storeId, device.device_id));
    socket.on('disconnect', () => services.connected.delete(socket.id));
    on('sync:request', (request) => catchUp(services, socket, storeId, request.since));
  });

  // The order matters: access comes first, so that a device blocked by this batch has left the
  // room before the batch is announced, and one just let in hears it. Sockets are shut last.
  services.store.onChanged((entries) => {
    followAccess(io, services.store, entries);
    announce(io, services, entries);
    announceOffFeed(io, entries);
    endAccess(io, entries);
  });
  return io;
}

function register({ store, connected }: Services, socket: Socket, storeId: string, deviceId: unknown): void {
  const id = optionalName({ deviceId: typeof deviceId === 'string' ? deviceId : undefined }, 'deviceId');
  // The handshake kept only the session's id, so the row is read afresh and may be gone by now.
  const session = store.get('sessions', socket.data.sessionId);
  if (!id || !session) return;
  noteDevice(store, session, id);
  meetDevice(store, storeId, id, socket.data.userId);
  connected.set(socket.id, { storeId, deviceId: id });
  // Which device this is was perhaps unknown at the handshake, so the block is worked out again
  // once the session has it noted, and admit then acts on the result.
  socket.data.isBlocked = blockedDevices(store, storeId, session).length > 0;
  admit(socket);
}

/** A device is told nothing for as long as the owner has it blocked, or its user has no job. */
function admit(socket: Socket): void {
  const room = roomOf(socket.data.storeId);
  // Can be called at any time and as often as needed, since joining or leaving twice changes
  // nothing.
  void (socket.data.isBlocked || socket.data.awaitsJob ? socket.leave(room) : socket.join(room));
}

function followAccess(io: Server, store: Store, entries: readonly FeedEntry[]): void {
  for (const { table, row } of entries) {
    if (table !== 'store_devices' && table !== 'store_members') continue;
    for (const socket of io.sockets.sockets.values()) {
      const { sessionId, userId, storeId } = socket.data;
      const session = store.get('sessions', sessionId);
      if (!session || storeId !== row.store_id) continue;
      if (table === 'store_devices') {
        // The old value is kept so that the signal goes out once, when the block begins. It goes
        // to the socket itself, which admit is about to take out of the room.
        const wasBlocked = socket.data.isBlocked;
        socket.data.isBlocked = blockedDevices(store, storeId, session).length > 0;
        // The last that it hears: the refusal of this sync shuts it, in place of its next one in minutes.
        if (socket.data.isBlocked && !wasBlocked) socket.emit('sync:start');
      } else if (userId === row.user_id) socket.data.awaitsJob = awaitsJob(row);
      else continue;
      admit(socket);
    }
  }
}

function announce(io: Server, services: Services, entries: readonly FeedEntry[]): void {
  const byOutlet = new Map<string, FeedEntry[]>();
  for (const entry of entries) {
    // A change that concerns two outlets is put in both lists, and each outlet gets its own events
    // for it.
    for (const storeId of entry.storeIds) {
      const changes = byOutlet.get(storeId);
      if (changes) changes.push(entry);
      else byOutlet.set(storeId, [entry]);
    }
  }
  for (const [storeId, changes] of byOutlet) {
    const room = io.to(roomOf(storeId));
    const known = changes.filter((entry) => hasEvent(entry) && !isBookedElsewhere(entry, storeId));
    // Of 10 changes with 8 known, the room gets one 'sync:start' for the rest and 8 events. With
    // 40 known it gets 40 events, with 41 only the 'sync:start'.
    if (known.length < changes.length || known.length > MOST_EVENTS) room.emit('sync:start');
    if (known.length > MOST_EVENTS) continue;
    for (const entry of known) room.emit(...eventOf(services, storeId, entry));
  }
}

/** On no feed: with each sync a device counts its messages, and hears whether it may upload again. */
function announceOffFeed(io: Server, entries: readonly FeedEntry[]): void {
  for (const { table, row, before } of entries) {
    // True only for the change that lifts the quarantine, not for later changes to the same
    // device.
    const mayUploadAgain = table === 'store_devices' && before?.push_quarantined_at && !row.push_quarantined_at;
    if (table === 'staff_messages' || mayUploadAgain) io.to(roomOf(String(row.store_id))).emit('sync:start');
  }
}

/** Only these events can say that a row is gone. Any other would have a device write the row once more. */
const TELL_OF_DELETION = ['products', 'sales'];

/**
 * A deleted customer, for example, has no event of its own and so leads to a 'sync:start' in
 * announce.
 */
const hasEvent = (entry: FeedEntry): boolean =>
  entry.row.deleted_at ? TELL_OF_DELETION.includes(entry.table) : entry.table in EVENTS || isUnlisting(entry);

/** An event speaks of the outlet that it is sent to. What another one has moved in a shared warehouse comes by a pull. */
const isBookedElsewhere = ({ table, row }: FeedEntry, storeId: string): boolean =>
  table === 'inventory_balances' && row.store_id !== storeId;

/**
 * The row must have been active before; one that is new and inactive was never listed and needs no
 * event.
 */
const isUnlisting = ({ table, row, previous }: FeedEntry): boolean =>
  table === 'store_products' && !row.is_active && Boolean(previous?.row.is_active);

function eventOf({ store }: Services, storeId: string, entry: FeedEntry): [name: string, payload: object] {
  const { row, table, deviceId } = entry;
  const change = changeOf(store, entry);
  const isStock = table === 'inventory' || table === 'inventory_balances';
  // Stock rows are known to devices by their product. A row without an id of its own goes by the
  // outlet's id.
  const about = {
    id: isStock ? row.product_id : (row.id ?? storeId),
    store_id: storeId,
    version: row.version,
    timestamp: entry.time,
    origin_device_id: deviceId ?? null,
  };
  // Has to stand before the general case for products, which would send the deleted row as an
  // update. Retired means that the product itself is gone, unlisted that this outlet no longer has
  // it.
  if (table === 'products' && row.deleted_at) {
    return ['product:delete', { ...about, retired: true, unlisted: false, deleted_at: row.deleted_at }];
  }
  if (table === 'store_products') {
    return ['product:delete', { ...about, id: row.product_id, retired: false, unlisted: true, deleted_at: entry.time }];
  }
  if (table === 'products') {
    // A product's own row doesn't know what lies at this outlet.
    const { stock_quantity: _, ...changes } = row;
    return ['product:update', { ...about, changes }];
  }
  if (table === 'sales') {
    // Lines of the same sale that belong to another outlet are left out.
    const items = store.having('sale_items', 'sale_id', row.id).filter((line) => line.store_id === storeId);
    return ['sale:update', { ...about, changes: { ...row, items } }];
  }
  if (table === 'fiscal_events') {
    const { sale_id, status, doc_type, mode, reprint_needed } = row;
    return ['fiscal:update', { ...about, sale_id, status, doc_type, mode, reprint_needed }];
  }
  if (table === 'inventory_balances') {
    const changes = { location_quantity: row.quantity_base };
    return ['inventory:update', { ...about, location_id: row.location_id, changes }];
  }
  if (table === 'inventory') return ['inventory:update', { ...about, changes: { stock_quantity: row.quantity } }];
  // Settings are sent as the changed columns alone.
  const changes = table === 'store_settings' ? changedColumns(entry) : change.data;
  return [EVENTS[table] ?? 'sync:start', { ...about, customerId: row.customer_id, changes }];
}

function changedColumns({ row, previous }: FeedEntry): Row {
  // Values are compared with !==, so an object rebuilt with the same content counts as changed.
  // Without a previous row every column that has a value is sent.
  return Object.fromEntries(Object.entries(row).filter(([column, value]) => previous?.row[column] !== value));
}

/** What happened since a device was last there, for the minutes until its next pull. */
function catchUp({ store }: Services, socket: Socket, storeId: string, since: unknown): void {
  const after = typeof since === 'string' ? Date.parse(since) : since;
  // A time that can't be read gets no answer, and neither does a socket outside its room, which
  // keeps a blocked device from fetching here what it isn't told.
  if (typeof after !== 'number' || !Number.isFinite(after) || !socket.rooms.has(roomOf(storeId))) return;
  // The history doesn't reach back that far, so a list of events would have gaps and the device is
  // told to start over.
  if (store.historyBegins && after < Date.parse(store.historyBegins)) {
    const cursor = store.cursorAt();
    socket.emit('sync:catchup', { events: [], bootstrap_required: true, code: 'CURSOR_PAST_RETENTION', cursor });
    return;
  }
  // Held between 0 and now, which gives toISOString a date it can write. Times in this form sort
  // as text, as the filter below needs.
  const from = new Date(Math.max(0, Math.min(after, store.now().getTime()))).toISOString();
  const missed = store
    .changesAfter(store.feedStart, storeId, Number.POSITIVE_INFINITY)
    .filter((entry) => entry.time > from);
  if (missed.length > MOST_CAUGHT_UP) {
    // The last page has a device pull.
    socket.emit('sync:catchup', { events: [], cursor: store.cursorAt(), hasMore: false });
    return;
  }
  // 450 missed entries go out as 200, 200 and 50, with hasMore true, true and false. Each cursor
  // stands at the last entry of its page. If nothing was missed, nothing is sent.
  for (let start = 0; start < missed.length; start += CATCH_UP_PAGE) {
    const shown = missed.slice(start, start + CATCH_UP_PAGE);
    socket.emit('sync:catchup', {
      events: shown.map((entry) => {
        const { table, operation, entity_id: rowId, data, server_timestamp: timestamp } = changeOf(store, entry);
        return { table, operation, rowId, data, timestamp };
      }),
      cursor: store.cursorAt(shown.at(-1)?.position),
      hasMore: start + CATCH_UP_PAGE < missed.length,
    });
  }
}

/** Whoever was signed out or shut out hears no more. */
function endAccess(io: Server, entries: readonly FeedEntry[]): void {
  for (const { table, row } of entries) {
    const endedSession = table === 'sessions' && row.revoked_at;
    const endedMember = table === 'store_members' && row.status !== 'active';
    if (!endedSession && !endedMember) continue;
    for (const socket of io.sockets.sockets.values()) {
      const { sessionId, userId, storeId } = socket.data;
      // An ended session shuts only its own sockets. An ended membership shuts all of that
      // person's sockets at this outlet, while those at other outlets stay open.
      const isTheirs = endedSession ? sessionId === row.id : userId === row.user_id && storeId === row.store_id;
      if (isTheirs) socket.disconnect(true);
    }
  }
}
