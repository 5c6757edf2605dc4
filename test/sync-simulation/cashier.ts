import type { Act, Entry, OnScreen } from './acts/act';
import { Crashed, type Device } from './device';
import type { Request } from './ledger/outcomes';
import type { Random } from './random';
import type { Person, StoppedChange } from './till';

/** What a person is told in plain words, and tries again later. */
const TOLD = ['ApiError', 'OfflinePasscodeError', 'OfflineReadOnlyError'];

const CUSTOMERS_SQL = 'SELECT id FROM customers WHERE deleted_at IS NULL AND is_default = 0 AND is_active = 1';
const STANDING_SALES_SQL = `SELECT id FROM transactions WHERE payment_status <> 'voided' AND total_cents > 0
  AND id IN (SELECT transaction_id FROM transaction_items)
  AND id IN (SELECT id FROM sales WHERE fulfillment_status = 'not_required')`;
const DELIVERED_SQL = `SELECT id FROM sales WHERE fulfillment_status = 'delivered' AND lifecycle_status <> 'returned'
  AND id IN (SELECT id FROM transactions WHERE customer_id IS NOT NULL)`;
const ORDERS_SQL = `SELECT id FROM sales WHERE fulfillment_status IN ('placed', 'packed', 'shipped')
  AND id IN (SELECT id FROM transactions)`;
const OWING_SQL = `SELECT id FROM sales WHERE buyer_payment_status IN ('unpaid', 'partially_paid') AND total_cents > 0
  AND lifecycle_status NOT IN ('cancelled', 'voided', 'returned')`;

const PARKED_SQL = `SELECT entity_id FROM sync_queue WHERE sync_status = 'failed'
  AND retry_policy_reason IN ('needs_review', 'version_conflict')
  AND entity_type IN ('customers', 'products', 'product_categories')`;

const OWED_SQL = "SELECT key FROM app_state WHERE key GLOB '*_reload_owed:*' OR key GLOB 'sync:recovery_state:*'";

/** Whoever works at a device just now. They go by what it reported as recorded. */
export class Cashier {
  readonly entries: Entry[] = [];
  /** What was being written when the device crashed. */
  private inDoubt: Act | null = null;

  constructor(
    readonly device: Device,
    private readonly team: readonly Person[],
    private readonly random: Random,
    private readonly log: (text: string) => void,
    /** Of everybody, one after the other. */
    readonly requests: Request[],
  ) {}

  get givenUp(): Set<string> {
    return this.device.computer.givenUp;
  }

  private get person(): Person {
    return this.device.computer.person;
  }

  private set person(person: Person) {
    this.device.computer.person = person;
  }

  /** Gets the device to where somebody can sell, whatever state it was in. */
  async begin(): Promise<void> {
    const { device } = this;
    if (!device.isOn) {
      if (this.random.chance(0.15)) this.person = this.random.pick(this.team);
      await device.start();
    }
    const { person, storeId } = device.computer;
    await device.run((till) => till.signIn(person, storeId));
    await this.seeWhatCameOfIt();
  }

  async look(): Promise<OnScreen> {
    const idsOf = async (sql: string) => (await this.device.read(`${sql} ORDER BY id`)).map(({ id }) => String(id));
    return {
      customers: await idsOf(CUSTOMERS_SQL),
      shelves: await idsOf(`SELECT id FROM product_categories WHERE store_id = '${this.device.computer.storeId}'`),
      debtors: await idsOf(`${CUSTOMERS_SQL} AND credit_balance_cents > 0`),
      sales: await idsOf(STANDING_SALES_SQL),
      orders: await idsOf(ORDERS_SQL),
      delivered: await idsOf(DELIVERED_SQL),
      owing: await idsOf(OWING_SQL),
      cheques: await idsOf("SELECT id FROM credit_transactions WHERE type = 'cheque' AND deleted_at IS NULL"),
    };
  }

  async sync(): Promise<void> {
    const { status, errorMessage } = await this.device.run((till) => till.sync());
    this.log(`has synced: ${status} ${errorMessage ?? ''}`);
  }

  /** Some changes only go once their author is back. False when there is none, or when it is who works here. */
  async callMissingAuthor(): Promise<boolean> {
    const [waiting] = await this.device.read(
      "SELECT created_by_user_id AS id FROM sync_queue WHERE sync_status <> 'synced' AND retry_policy_reason = 'gate_b_waiting'",
    );
    const author = this.team.find(({ id }) => id === waiting?.id);
    if (!author || author === this.person) return false;
    this.log(`calls ${author.id}`);
    this.person = author;
    await this.device.run((till) => till.signOut());
    return true;
  }

  /** Shares wait some minutes for their payment, and days for one that was given up. False when none waits. */
  async outwaitPayment(): Promise<boolean> {
    const waiting = await this.device.read(
      `SELECT payload ->> 'credit_transaction_id' AS id FROM sync_queue
       WHERE sync_status <> 'synced' AND retry_policy_reason = 'allocation_parent_wait'`,
    );
    if (!waiting.some(({ id }) => this.givenUp.has(String(id)))) return waiting.length > 0;
    this.log('lets four days pass');
    this.device.computer.clockOffsetMs += 4 * 24 * 60 * 60_000;
    return true;
  }

  /** After a reload or a download that failed or was put off, the device pauses for some minutes. */
  async awaitsReload(): Promise<boolean> {
    return (await this.device.read(OWED_SQL)).length > 0;
  }

  async do(act: Act): Promise<void> {
    this.log(act.title);
    this.inDoubt = act;
    if (act.request) this.requests.push(act.request);
    await this.device.run(act.run);
    await this.seeWhatCameOfIt();
  }

  private async seeWhatCameOfIt(): Promise<void> {
    const { find } = this.inDoubt ?? {};
    const entry = find && (await this.device.run(find));
    this.inDoubt = null;
    if (!entry) return;
    this.log(`sees ${JSON.stringify(entry)}`);
    this.entries.push(entry);
  }

  /** False when the device crashed or had to say no; anything else that goes wrong is a fault of the application. */
  async attempt(work: () => Promise<void>): Promise<boolean> {
    try {
      await work();
      return true;
    } catch (error) {
      if (!(error instanceof Crashed) && !(error instanceof Error && TOLD.includes(error.name))) throw error;
      this.log(`can't go on: ${error.message}`);
      return false;
    }
  }

  /** Nobody decides for days: the device then gives way by itself, and may forget that it did. */
  async leaveConflicts(): Promise<void> {
    for (const { entity_id } of await this.device.read(PARKED_SQL)) this.givenUp.add(String(entity_id));
  }

  /** Looks at what the device shows as stopped, and decides about the first. False when there is nothing. */
  async decide(): Promise<boolean> {
    const [stopped] = await this.device.run((till) => till.listStopped());
    if (!stopped) return false;
    const choice = this.choose(stopped);
    this.log(`decides ${choice} for ${stopped.id} ${stopped.table}: ${stopped.why}`);
    if (['keepServer', 'keep_as_credit'].includes(choice)) this.givenUp.add(stopped.recordId);
    await this.device.run((till) => till.decide(stopped.id, choice));
    return true;
  }

  private choose({ id, why, choices }: StoppedChange) {
    if (!why || choices.length === 0) throw new Error(`${this.device.name}: nobody learns why ${id} stopped`);
    return this.random.pick(choices);
  }
}
