/*
 * Starts, reports, cancels and settles payments by wallet, card page and cash. A charge is checked
 * in full by purposeOf and then saved as a pending payment that carries what it is for, so the
 * sale or account can be dealt with once the money arrives. Routes that read a payment go through
 * asItStands first and act on the state it returns. A wallet prompt needs a proof from
 * verify-number, given for the same details. The card page has its own two routes at the end,
 * which work without a cashier.
 */
import { createHmac, randomBytes, randomUUID } from 'node:crypto';
import { type AtOutlet, atOutlet, ownRow, signedIn } from '../../auth/access';
import { refuseClosingOutlet } from '../../books/closing';
import { TENDER_POLICY, tendersOf } from '../../books/money/tenders';
import type { Row } from '../../data/rows';
import type { Store } from '../../data/store';
import { badRequest, conflict, HttpError, notFound } from '../../http/errors';
import { asInput, type Input, optionalCents, optionalText, requiredCents, requiredText } from '../../http/input';
import type { Call, Router } from '../../http/router';
import { cardPageUrl } from '../../payments/card-page';
import { readOrder } from '../../payments/order';
import { asItStands, endPayment, PAYMENTS, paySale, stillOwed, takeMoney } from '../../payments/settle';
import { readWallet, type Wallet, walletOf } from '../../payments/wallets';
import type { Services } from '../../services';

const ONLINE_METHODS = [
  { id: 'mobile_money', name: 'Mobile Money', enabled: true, description: 'MTN, Telecel, AirtelTigo' },
  { id: 'card', name: 'Card', enabled: true, description: 'Debit or credit card' },
];

const WALLET_CHECK_HOLDS_MS = 5 * 60_000;

/**
 * The one shape in which wallet routes and the verify route report a payment. A flagged double
 * payment is neither pending nor a success and is told apart by its own field.
 */
function answerOf(payment: Row) {
  const isPaid = payment.status === 'paid';
  const funds = payment.method === 'mobile_money' ? 'in_escrow' : 'received';
  return {
    success: isPaid || payment.status === 'pending',
    status: payment.status,
    pending: payment.status === 'pending',
    double_payment_flagged: payment.status === 'double_payment_flagged',
    store_funds_status: isPaid ? funds : 'not_received',
    payment_ref: payment.id,
    sale_id: payment.sale_id ?? null,
    amount_cents: payment.amount_cents,
    message: payment.message,
  };
}

/**
 * What the card and wallet routes boil a request down to before a charge is started.
 */
interface Charge {
  method: 'card' | 'mobile_money';
  amountCents: number;
  /** More than the amount when store credit pays the rest. */
  totalCents: number;
  /**
   * The fields that describe the sale: the metadata for /payments/initiate, the body itself for a
   * direct prompt.
   */
  sale: Input;
  items: unknown;
  wallet?: Wallet;
  /**
   * The caller's idempotency key, set by direct prompts only.
   */
  key?: string;
}

export function paymentCalls(routes: Router, services: Services): void {
  const { store, now } = services;
  // Made anew when the routes are registered and kept in memory only, so proofs given before a
  // restart no longer match and the wallet has to be checked again.
  const proofKey = randomBytes(32);

  const asCashier = (call: Call, storeId: string) => atOutlet(services, call, storeId, 'sales:create');

  // The payment's own row tells which outlet the caller must have access to, so it is read before
  // the cashier's rights are checked.
  function askedPayment(call: Call): Row {
    signedIn(services, call);
    const payment = store.get(PAYMENTS, call.params.reference ?? '');
    if (!payment) throw notFound('There is no such payment.');
    asCashier(call, String(payment.store_id));
    return asItStands(store, payment);
  }

  /** What the money is for. Everything that could refuse it is asked now, before anybody is charged. */
  function purposeOf(at: AtOutlet, id: string, charge: Charge): Row {
    // There are three outcomes: money for an existing sale, money onto a named customer's account,
    // or a new sale. A new sale paid in full keeps its order on the payment and uses the payment's
    // id as sale_id.
    const { method, amountCents, totalCents, sale, items } = charge;
    const customerId = optionalText(sale, 'customer_id');
    const customer = customerId ? ownRow(store, at.outlet, 'customers', customerId, 'customer') : undefined;
    // The default customer is not a named one: it can neither pay onto an account nor use store
    // credit.
    const isNamed = customer !== undefined && !customer.is_default;
    const payer = {
      customer_id: customerId ?? null,
      notes: optionalText(sale, 'notes') ?? null,
      visit_id: optionalText(sale, 'visit_id') ?? null,
    };
    const tenders = tendersOf(store, at.outlet.id);
    const saleId = optionalText(sale, 'sale_id');
    // A sale_id wins over items: with both given, the money goes to the existing sale.
    const isNewSale = !saleId && Array.isArray(items) && items.length > 0;
    // Tenders enabled for the ledger count only when an old sale or an account is paid, not for a
    // new sale.
    if (![...tenders.allowed_methods, ...(isNewSale ? [] : tenders.ledger_enabled)].includes(method)) {
      throw new HttpError(422, { error: 'This outlet does not take this tender.', code: 'method_not_allowed' });
    }

    if (saleId) {
      // Paying less than is owed is fine. This check reserves nothing: two prompts for one sale
      // can both pass it, and the second is flagged when its money is taken.
      const owed = stillOwed(store, ownRow(store, at.outlet, 'sales', saleId, 'sale'));
      if (amountCents > owed) throw badRequest('The amount is more than this sale still owes.');
      return { ...payer, sale_id: saleId };
    }
    if (!isNewSale) {
      if (!isNamed) throw badRequest('A payment needs a sale or a named customer.');
      return { ...payer, pays_account: true };
    }
    // Reached by new sales only, so debts can still be collected at an outlet that is closing.
    refuseClosingOutlet(at.outlet);
    // The order is held against the sale's total and not the amount charged, since store credit
    // may pay a part.
    const order = readOrder(store, at, sale, items, totalCents);
    // Credit is a negative balance: -3000 gives 3000 to spend, while a debt of 1000 gives 0.
    const storeCredit = isNamed ? Math.max(0, -Number(customer.credit_balance_cents ?? 0)) : 0;
    // For 9000 with 6000 charged, the credit has to be at least 3000.
    if (totalCents - amountCents > storeCredit) throw badRequest('Store credit does not cover the rest of this sale.');
    // A card that pays only a part: the till records that sale itself, together with the store credit.
    return method === 'card' && totalCents > amountCents ? payer : { ...payer, order, sale_id: id };
  }

  function startCharge(at: AtOutlet, charge: Charge): Row {
    if (charge.totalCents < charge.amountCents) throw badRequest('The amount is more than the sale.');
    // The id is drawn before the purpose is worked out, because a new sale is tied to it.
    const id = randomUUID();
    const purpose = purposeOf(at, id, charge);
    // By now the checks have passed, so a refused charge leaves no row. The fixed fields follow
    // the spreads and cannot be replaced by them.
    return store.change({}, (write) =>
      write.put(PAYMENTS, {
        ...purpose,
        ...charge.wallet,
        id,
        store_id: at.outlet.id,
        cashier_id: at.user.id,
        method: charge.method,
        amount_cents: charge.amountCents,
        idempotency_key: charge.key ?? null,
        status: 'pending',
      }),
    );
  }

  /** Binds a wallet check to its number, amount and attempt, until it runs out. */
  function proofOf(body: Input, until: number): string {
    // The list is signed as JSON, which keeps neighbouring values apart. If the store, wallet,
    // amount, key or end time changes, the signature no longer matches.
    const checked = [body.store_id, walletOf(body), body.amount_cents, body.idempotency_key, until];
    // The end time stands readable in front of the signature, so the server can recompute the
    // proof without storing it.
    return `${until}.${createHmac('sha256', proofKey).update(JSON.stringify(checked)).digest('base64url')}`;
  }

  routes.get('/payments/methods', (call) => {
    const storeId = call.query.get('store_id') ?? signedIn(services, call).storeId;
    // With no outlet in the query or the session there are no tenders to go by, so the full list
    // is given.
    if (!storeId) return { methods: ONLINE_METHODS, pos_payment_policy: TENDER_POLICY };
    const tenders = tendersOf(store, atOutlet(services, call, storeId).outlet.id);
    const methods = ONLINE_METHODS.filter(({ id }) => tenders.allowed_methods.includes(id));
    return { methods, pos_payment_policy: TENDER_POLICY, ...tenders };
  });

  routes.get('/payments/config', (call) => {
    signedIn(services, call);
    return { publicKey: 'stand-in', channels: ['card', 'mobile_money'], default_provider: 'stand-in', providers: [] };
  });

  routes.post('/payments/initiate', (call) => {
    const { body } = call;
    const sale = asInput(body.metadata);
    const at = asCashier(call, requiredText(sale, 'store_id'));
    const amountCents = requiredCents(body, 'amount_cents', { min: 1 });
    // Without a total the charge is taken to pay for the whole sale.
    const totalCents = optionalCents(sale, 'total_cents') ?? amountCents;
    const charge = { amountCents, totalCents, sale, items: sale.cartItems };
    if (body.method === 'mobile_money') {
      const wallet = readWallet(requiredText(body, 'phone'), sale.mobile_provider);
      return { payment: { reference: startCharge(at, { ...charge, method: 'mobile_money', wallet }).id } };
    }
    if (body.method !== 'card') throw badRequest('This is no tender of the provider.');
    if (!requiredText(body, 'email').includes('@')) throw badRequest('Enter a valid email address.');
    // Unlike a wallet, a card cannot pay onto an account here: the request has to bring items.
    if (!Array.isArray(sale.cartItems) || sale.cartItems.length === 0) throw badRequest('A card pays for a sale.');
    const reference = String(startCharge(at, { ...charge, method: 'card' }).id);
    return { payment: { reference, access_code: reference, authorization_url: cardPageUrl(call.request, reference) } };
  });

  routes.get('/payments/verify/:reference', (call) => answerOf(askedPayment(call)));

  routes.post('/payments/direct-receive/verify-number', (call) => {
    const at = asCashier(call, requiredText(call.body, 'store_id'));
    const { phone } = walletOf(call.body);
    // The stored number is reduced to digits and compared by its ending, so spaces and a leading
    // country code do not matter.
    const holder = store
      .ofOutlet('customers', at.outlet.id)
      .find((customer) => String(customer.phone).replace(/\D/g, '').endsWith(phone));
    // The name is for the cashier to check. When no customer of the outlet has the number, a fixed
    // name is answered instead.
    return {
      name: String(holder?.name ?? 'Abena Owusu').toUpperCase(),
      status: 'active',
      registration_proof: proofOf(call.body, now().getTime() + WALLET_CHECK_HOLDS_MS),
      expires_in_ms: WALLET_CHECK_HOLDS_MS,
    };
  });

  routes.post('/payments/direct-receive', (call) => {
    const { body } = call;
    const at = asCashier(call, requiredText(body, 'store_id'));
    const key = requiredText(body, 'idempotency_key');
    // Looked up before the proof is checked, so a repeat whose proof has run out still gets its
    // payment and nobody is prompted twice.
    const earlier = store.ofOutlet(PAYMENTS, at.outlet.id).find((payment) => payment.idempotency_key === key);
    if (earlier) return answerOf(asItStands(store, earlier));

    const proof = optionalText(body, 'registration_proof') ?? '';
    // Parsing stops at the dot, which leaves the end time in front of the signature.
    const until = Number.parseInt(proof, 10);
    // The negated comparison also refuses a proof without a number, since NaN is greater than
    // nothing.
    if (!(until > now().getTime()) || proof !== proofOf(body, until)) {
      throw conflict('Check the wallet before prompting.', { code: 'momo_registration_required' });
    }
    const amountCents = requiredCents(body, 'amount_cents', { min: 1 });
    const totalCents = optionalCents(body, 'sale_total_cents') ?? amountCents;
    const wallet = walletOf(body);
    return answerOf(
      startCharge(at, { method: 'mobile_money', amountCents, totalCents, sale: body, items: body.items, wallet, key }),
    );
  });

  routes.post('/payments/direct-receive/:reference/cancel', (call) => {
    const payment = askedPayment(call);
    // The payment was brought up to date just before, so a prompt that has meanwhile been paid is
    // reported as paid and not cancelled.
    if (payment.status !== 'pending') return answerOf(payment);
    return answerOf(store.change({}, (write) => endPayment(write, payment, 'cancelled', 'The prompt was cancelled.')));
  });

  routes.post('/payments/sales/:saleId/settle-cash', (call) => {
    const at = asCashier(call, requiredText(call.body, 'store_id'));
    const saleId = call.params.saleId ?? '';
    // The prompts are brought up to date before the sale is read. One that was just paid then
    // lowers what is still owed, and cash is not taken on top of it.
    const prompts = store
      .ofOutlet(PAYMENTS, at.outlet.id)
      .filter((payment) => payment.sale_id === saleId)
      .map((payment) => asItStands(store, payment));
    const sale = ownRow(store, at.outlet, 'sales', saleId, 'sale');
    // Cash pays the rest, not the total: a sale of 9000 with 2000 already paid takes 7000.
    const amountCents = stillOwed(store, sale);
    if (amountCents <= 0) throw conflict('This sale is already paid.', { code: 'already_paid' });
    // The cancelled prompts and the cash payment are saved in one change, so the sale cannot end
    // up paid with a prompt still open.
    store.change({}, (write) => {
      for (const prompt of prompts) {
        if (prompt.status === 'pending') endPayment(write, prompt, 'cancelled', 'The sale was paid in cash.');
      }
      const notes = optionalText(call.body, 'notes');
      const visitId = optionalText(call.body, 'visit_id');
      paySale(write, store, sale, { amountCents, type: 'payment', by: at.user.id, notes, visitId });
    });
    return { success: true };
  });

  cardProviderCalls(routes, store);
}

/** What the stand-in's card page asks. The customer has no session: the reference is their secret. */
function cardProviderCalls(routes: Router, store: Store): void {
  function cardPayment(call: Call): Row {
    const payment = store.get(PAYMENTS, call.params.reference ?? '');
    // An unknown reference and a wallet payment get the same answer, because this page is for
    // cards only.
    if (payment?.method !== 'card') throw notFound('There is no such payment.');
    return asItStands(store, payment);
  }
  // Picks out the few fields the page needs; the rest of the payment row, such as its order and
  // customer, is not sent.
  function shown({ status, message, amount_cents, store_id }: Row) {
    const outlet = store.get('stores', String(store_id));
    return { status, message, amount_cents, outlet: outlet?.name, currency: outlet?.currency_code };
  }

  routes.get('/provider/cards/:reference', (call) => shown(cardPayment(call)));
  routes.post('/provider/cards/:reference', (call) => {
    const payment = cardPayment(call);
    // A page that is sent twice, or after it has lapsed, shows the outcome that already stands.
    if (payment.status !== 'pending') return shown(payment);
    // Only the exact word 'approve' takes the money; any other decision ends the payment as
    // declined.
    return shown(
      store.change({}, (write) =>
        call.body.decision === 'approve'
          ? takeMoney(write, store, payment)
          : endPayment(write, payment, 'failed', 'The card was declined.'),
      ),
    );
  });
}
