import { createStore } from 'zustand/vanilla';
import { withinServerWait } from '@/lib/async/server-or-device';
import { reportUnforeseen } from '@/lib/diagnostics/report-failure';
import {
  isDefinitiveMomoFailure,
  isFlaggedMomoCapture,
  isValidMomoNumber,
  momoManualCheckMessage,
  refusalEndsAttempt,
} from '@/lib/payments/momo-status';
import type { PaymentResult } from '@/lib/sales/tenders';
import { messageOr } from '@/lib/values/error-message';
import { requestSync } from '@/services/local-write';
import { textOf } from './answers';
import { verifyPayment } from './charges';
import {
  cancelDirectReceive,
  type DirectReceiveSale,
  initiateDirectReceive,
  verifyMomoRegistration,
} from './direct-receive';
import {
  forgetCharge,
  type KeptCharge,
  keepCharge,
  keepNewCharge,
  type PaidFor,
  readChargeOf,
  settleCharge,
} from './kept-attempts';
import { type Ask, askAbout, callOff, describeCharge, giveBackText, mayTakeMoney, saleIdOf } from './under-way';

const CHECK_EVERY_MS = 3000;
const CHECK_WINDOW_MS = 300_000;

const INVALID_NUMBER = 'Enter a valid MoMo number';
const INTERRUPTED = 'Connection interrupted. Retry this same attempt to check it safely; do not start another charge.';
const FLAGGED =
  'Provider payment received after the sale was settled with another tender. No second payment was applied; reconciliation is required.';

const PAID_TWICE = 'This cart had been paid already, so the customer has paid twice.';

export type WalletPromptStage = 'form' | 'verified' | 'waiting' | 'failed' | 'review' | 'paid';

export interface VerifiedMomoWallet {
  name: string;
  status: string;
  proof: string;
  phone: string;
  channel: string;
  idempotencyKey: string;
  expiresAt: number;
}

export interface WalletPromptState {
  phone: string;
  channel: string;
  stage: WalletPromptStage;
  message: string | null;
  isBusy: boolean;
  wallet: VerifiedMomoWallet | null;
  /** The charge that is waited for. */
  charge: { paymentRef: string; saleId: string | null } | null;
  /** The prompt failed without a word on the charge: only the same attempt may be tried again. */
  isInterrupted: boolean;
}

export interface DirectReceivePaid {
  saleId: string | null;
  paymentRef: string;
  amountCents: number;
  storeFundsStatus: string;
  phone: string;
}

export interface WalletPromptHost {
  sale: DirectReceiveSale;
  /** For a sale that exists, or an account. A cart's checkout has asked already. */
  ask?: Ask;
  onPaid(paid: DirectReceivePaid): void;
  onCancel(): void;
  onAttemptCreated?(attempt: { paymentRef: string; cartSessionId: string }): void;
}

const CHECK_IT = 'Enter that number again to check it.';

/** Another number, or another amount, is another charge. */
const isSameAttempt = (kept: KeptCharge, entry: { phone: string; channel: string; amountCents: number }): boolean =>
  (kept.phone ?? entry.phone).replace(/\D/g, '') === entry.phone.replace(/\D/g, '') &&
  (kept.channel ?? entry.channel) === entry.channel &&
  (kept.amountCents || entry.amountCents) === entry.amountCents;

const paidFor = (sale: DirectReceiveSale): PaidFor => ({
  ...sale,
  totalCents: sale.saleTotalCents ?? sale.amountCents,
});

/**
 * One mobile-money payment from the number to its outcome. An attempt keeps its key until the server has said what
 * became of it, so whatever is tried again asks about the same charge.
 */
export class WalletPrompt {
  readonly state;
  private repeating: ReturnType<typeof setInterval> | undefined;
  private window: ReturnType<typeof setTimeout> | undefined;
  private checking: Promise<PaymentResult['status'] | undefined> | undefined;
  private attempt: KeptCharge | null = null;
  private isShown = true;

  constructor(
    private host: WalletPromptHost,
    phone = '',
  ) {
    this.state = createStore<WalletPromptState>()(() => ({
      phone,
      channel: 'mtn',
      stage: 'form',
      message: null,
      isBusy: false,
      wallet: null,
      charge: null,
      isInterrupted: false,
    }));
  }

  follow(host: WalletPromptHost): void {
    this.host = host;
  }

  /** The returned function ends all waiting; the attempt stays on the device. */
  show(): () => void {
    this.isShown = true;
    void this.nameEarlierPrompt().catch(() => {});
    return () => {
      this.isShown = false;
      this.stopChecks();
    };
  }

  /** Going on with its number asks about that prompt; with another one it is called off first. */
  private async nameEarlierPrompt(): Promise<void> {
    const earlier = await readChargeOf('mobile_money', paidFor(this.host.sale));
    if (!earlier?.wasSent || !earlier.phone) return;
    const what = await describeCharge(earlier);
    const { stage, isBusy, message } = this.state.getState();
    if (stage !== 'form' || isBusy || message) return;
    const { phone, channel = 'mtn' } = earlier;
    this.state.setState({ phone, channel, message: `${what} was asked of this number and has no answer yet.` });
  }

  enter(entry: { phone?: string; channel?: string }): void {
    this.state.setState(entry);
  }

  backToForm(message: string | null = null): void {
    this.state.setState({ stage: 'form', wallet: null, message });
  }

  checkWallet(): Promise<void> {
    return this.alone(async () => {
      const { phone, channel } = this.state.getState();
      if (!isValidMomoNumber(phone)) return this.say(INVALID_NUMBER);
      this.backToForm();
      const { sale, ask } = this.host;
      if (ask && !(await mayTakeMoney(sale, ask, 'mobile_money'))) return;
      const attempt = await this.prepare().catch(() => null);
      this.attempt = attempt;
      if (!attempt?.idempotencyKey) {
        const { message } = this.state.getState();
        return this.say(message ?? 'Could not prepare the payment attempt. Retry.');
      }
      try {
        const entry = { phone, channel, idempotencyKey: attempt.idempotencyKey };
        const { name, status, registrationProof, expiresInMs } = await verifyMomoRegistration({
          ...this.host.sale,
          ...entry,
        });
        this.state.setState({
          stage: 'verified',
          wallet: { ...entry, name, status, proof: registrationProof, expiresAt: Date.now() + expiresInMs },
          message: 'Confirm that the registered wallet name matches the customer before prompting.',
        });
      } catch (error) {
        this.say(messageOr(error, 'Could not verify this MoMo wallet. Retry or choose another tender.'));
      }
    });
  }

  promptCustomer(): Promise<void> {
    return this.alone(async () => {
      const { phone, channel, wallet } = this.state.getState();
      if (wallet?.phone !== phone || wallet.channel !== channel || wallet.expiresAt <= Date.now()) {
        return this.backToForm('Check and confirm the registered wallet name before prompting.');
      }
      this.say(null);
      const { sale } = this.host;
      const attempt = await readChargeOf('mobile_money', paidFor(sale)).catch(() => undefined);
      if (attempt?.idempotencyKey !== wallet.idempotencyKey) {
        return this.backToForm('Check and confirm the registered wallet name again.');
      }
      try {
        await keepCharge({ ...attempt, wasSent: true });
        const entry = { phone, channel, idempotencyKey: attempt.idempotencyKey, registrationProof: wallet.proof };
        await this.takePromptAnswer(await initiateDirectReceive({ ...sale, ...entry }), attempt);
      } catch (error) {
        reportUnforeseen(error, 'Payment', { method: 'mobile_money' });
        this.state.setState({ stage: 'failed', message: INTERRUPTED, isInterrupted: true });
      }
    });
  }

  /** The cashier's own question, which gets an answer also when nothing is new. */
  checkNow(): Promise<void> {
    return this.alone(async () => {
      const status = await withinServerWait(this.check()).catch(() => 'network_error');
      if (this.isWaiting()) this.say(momoManualCheckMessage(status, new Date()));
    });
  }

  /** Takes a waiting prompt back first; the customer may have been quicker. */
  leave(): Promise<void> {
    const { isBusy, stage } = this.state.getState();
    // Nobody waits for a wallet's check, nor for a prompt that the line holds up: its note stays, too.
    if (isBusy && ['form', 'verified', 'failed'].includes(stage)) return Promise.resolve(this.host.onCancel());
    return this.alone(async () => {
      const { charge } = this.state.getState();
      if (charge && this.isWaiting()) {
        this.stopChecks();
        const cancelling = cancelDirectReceive(charge.paymentRef, this.host.sale.storeId);
        const answer = await withinServerWait(cancelling).catch(() => null);
        if (!this.isWaiting()) return;
        // The note of the charge stays: whoever takes money next hears of it.
        if (!answer) return this.host.onCancel();
        const { status, storeFundsStatus, message } = answer;
        if (status === 'paid') return this.reportPaid(storeFundsStatus);
        if (status === 'double_payment_flagged') return this.end('review', message ?? FLAGGED);
        if (status !== 'error') await this.end('form', null);
      }
      this.host.onCancel();
    });
  }

  /** Gives the status that the server told. One check runs at a time, and whoever asks meanwhile hears its answer. */
  check(declined?: string): Promise<PaymentResult['status'] | undefined> {
    this.checking ??= this.askServer(declined).finally(() => {
      this.checking = undefined;
    });
    return this.checking;
  }

  private async askServer(declined?: string): Promise<PaymentResult['status'] | undefined> {
    const { charge } = this.state.getState();
    if (!charge?.paymentRef) return undefined;
    const { success, status, message, data } = await verifyPayment(charge.paymentRef);
    if (!this.isWaiting()) return status;
    if (isFlaggedMomoCapture(status)) await this.end('review', message ?? FLAGGED);
    else if (success) await this.reportPaid(data?.store_funds_status);
    else if (isDefinitiveMomoFailure(status)) {
      await this.end('failed', declined ?? message ?? 'The customer did not approve the prompt');
    } else if (status === 'network_error') this.say('Connection unstable. Still checking payment status…');
    return status;
  }

  private async takePromptAnswer(answer: PaymentResult, attempt: KeptCharge): Promise<void> {
    if (answer.data?.code === 'momo_registration_required') {
      await keepCharge(attempt);
      return this.backToForm('Wallet check expired. Check and confirm the registered name again.');
    }
    if (isFlaggedMomoCapture(answer.status)) return this.end('review', answer.message ?? FLAGGED);
    if (!answer.success) return this.takeRefusal(answer, attempt);

    const charge = {
      paymentRef: answer.reference ?? '',
      saleId: answer.transactionId ?? this.host.sale.saleId ?? null,
    };
    this.state.setState({ charge });
    if (charge.paymentRef) {
      await this.noteCharge(charge.paymentRef, attempt);
      this.host.onAttemptCreated?.({ paymentRef: charge.paymentRef, cartSessionId: attempt.id });
    }
    if (answer.status === 'completed') return this.reportPaid(answer.data?.store_funds_status);
    this.state.setState({
      stage: 'waiting',
      message: answer.message ?? 'Waiting for the customer to approve on their phone. Do not charge again.',
    });
    if (charge.paymentRef) this.startChecks();
  }

  private async takeRefusal({ status, message, data }: PaymentResult, attempt: KeptCharge): Promise<void> {
    const statusCode = Number(data?.statusCode) || 0;
    const isPage = data?.isPage === true;
    const words = message ?? 'Could not prompt this number';
    if (refusalEndsAttempt({ status, statusCode, isPage, wasInterrupted: attempt.wasSent })) {
      return this.end('failed', words);
    }
    const isSilent = statusCode >= 500 || isPage;
    this.state.setState({ stage: 'failed', message: isSilent ? INTERRUPTED : words, isInterrupted: true });
  }

  /** They never give up by themselves: only an outcome, or the cashier, ends them. */
  private startChecks(): void {
    this.stopChecks();
    if (!this.isWaiting()) return;
    void this.check();
    this.repeating = setInterval(() => void this.check(), CHECK_EVERY_MS);
    this.window = setTimeout(async () => {
      this.stopChecks();
      await this.check('The provider confirmed that the payment was not completed.');
      if (!this.isWaiting()) return;
      this.say('Payment status is still unresolved. Keep this screen open; do not prompt again.');
      this.startChecks();
    }, CHECK_WINDOW_MS);
  }

  private stopChecks(): void {
    clearInterval(this.repeating);
    clearTimeout(this.window);
  }

  /** By its reference the till can ask about the charge later, also after a restart. Without it, only by the same key. */
  private async noteCharge(paymentRef: string, attempt: KeptCharge): Promise<void> {
    await keepCharge({ ...attempt, wasSent: true, paymentRef }).catch((error) =>
      console.warn('[paymentService] The charge was not noted', error),
    );
  }

  /** The cart counts as paid before the host hears of it: a crash between the two must not offer it for payment anew. */
  private async reportPaid(funds: unknown): Promise<void> {
    if (!this.isShown) return;
    const { charge, phone } = this.state.getState();
    const { sale, onPaid } = this.host;
    this.stopChecks();
    this.state.setState({ stage: 'paid', message: null });
    const settled = this.attempt ? settleCharge(this.attempt) : Promise.resolve(true);
    const isFirst = await settled.catch((error) => {
      console.warn('[paymentService] The paid cart was not noted', error);
      return true;
    });
    if (!isFirst)
      return this.state.setState({ stage: 'review', message: `${PAID_TWICE} ${giveBackText(charge?.saleId)}` });
    onPaid({
      saleId: charge?.saleId ?? null,
      paymentRef: charge?.paymentRef ?? '',
      amountCents: sale.amountCents,
      storeFundsStatus: textOf(funds) ?? 'in_escrow',
      phone,
    });
  }

  private async end(stage: WalletPromptStage, message: string | null): Promise<void> {
    this.stopChecks();
    this.state.setState({ stage, message, isInterrupted: false });
    if (this.attempt) await forgetCharge(this.attempt);
  }

  /**
   * The attempt for what was entered: the earlier one, for as long as its prompt may be paid. Null when somebody has to know
   * of that one first; then the message says so.
   */
  private async prepare(): Promise<KeptCharge | null> {
    const { sale } = this.host;
    const { phone, channel } = this.state.getState();
    const entry = { phone, channel, amountCents: sale.amountCents };
    const kept = await readChargeOf('mobile_money', paidFor(sale));
    // What never left this device may have been begun for another cart.
    if (kept && !kept.wasSent) await forgetCharge(kept);
    else if (kept) {
      const answer = await askAbout(kept);
      if (answer.success) return this.takeEarlierPayment(kept, saleIdOf(answer));
      if (isFlaggedMomoCapture(answer.status)) {
        this.attempt = kept;
        await this.end('review', answer.message ?? FLAGGED);
        return null;
      }
      if (isDefinitiveMomoFailure(answer.status)) {
        await forgetCharge(kept);
        if (answer.data?.isForgotten) {
          this.say(`${await describeCharge(kept)}: ${answer.message}`);
          return null;
        }
      } else if (isSameAttempt(kept, entry)) return kept;
      else if (!(await callOff(kept))) {
        this.say(
          `${await describeCharge(kept)}, asked of ${kept.phone ?? 'another number'}, may still be paid. ${CHECK_IT}`,
        );
        return null;
      }
    }
    return keepNewCharge(paidFor(sale), { method: 'mobile_money', wasSent: false, ...entry });
  }

  /**
   * The earlier prompt was paid after all. If it was for a cart, that cart is now sold. If it was for an account or an open
   * sale, it counts there as a payment of its own, and the person still asks for the new one.
   */
  private async takeEarlierPayment(kept: KeptCharge, saleId: string | null): Promise<null> {
    const { sale } = this.host;
    if (sale.items?.length) {
      this.attempt = kept;
      this.state.setState({ charge: { paymentRef: kept.paymentRef ?? '', saleId } });
      await this.reportPaid(undefined);
      return null;
    }
    await settleCharge(kept);
    requestSync();
    this.say(`${await describeCharge(kept)} has arrived. Check the wallet again to take another payment.`);
    return null;
  }

  private isWaiting(): boolean {
    return this.isShown && this.state.getState().stage === 'waiting';
  }

  private say(message: string | null): void {
    this.state.setState({ message });
  }

  private async alone(action: () => Promise<void>): Promise<void> {
    if (this.state.getState().isBusy) return;
    this.state.setState({ isBusy: true });
    try {
      await action();
    } finally {
      this.state.setState({ isBusy: false });
    }
  }
}
