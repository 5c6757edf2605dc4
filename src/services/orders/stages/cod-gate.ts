/*
 * Answers whether an order may be handed over while money is still owed on it. The debt is read
 * from the local database and decideCodDelivery judges it; readCodDecision serves callers that
 * already hold a database, checkCodDelivery opens one. A refusal can travel as
 * CodDeliveryBlockedError, and codRefusalFromServer picks the same kind of refusal out of a
 * server's error.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { COD_UNPAID_DELIVERY_CODE, type CodDeliveryDecision, decideCodDelivery } from '@/lib/sales/cod';
import { filledText } from '@/lib/values/server-row';
import { ApiError } from '@/services/api';
import { readDeliveryRemaining } from '@/services/sales/collect/cod-amounts';
import { readSalePaymentRow } from '@/services/sales/collect/payment-row';

/** Nobody may override the rule, so only a given reason matters, and only for the words of the refusal. */
export interface CodActor {
  role?: string | null;
  canFulfil?: boolean;
  permissionsReady?: boolean;
  overrideReason?: string | null;
}

export class CodDeliveryBlockedError extends Error {
  override readonly name = 'CodDeliveryBlockedError';
  readonly code = COD_UNPAID_DELIVERY_CODE;

  /**
   * Takes only a decision that refuses, so the message is always there.
   */
  constructor(readonly decision: Extract<CodDeliveryDecision, { ok: false }>) {
    super(decision.message);
  }
}

export async function readCodDecision(db: ReadDb, saleId: string, actor: CodActor = {}): Promise<CodDeliveryDecision> {
  const owedCents = await readDeliveryRemaining(db, await readSalePaymentRow(db, saleId));
  return decideCodDelivery({ owedCents, overrideReason: actor.overrideReason });
}

export const checkCodDelivery = (saleId: string, actor?: CodActor): Promise<CodDeliveryDecision> =>
  withLocalDb((db) => readCodDecision(db, saleId, actor));

const REFUSAL_CODES = [COD_UNPAID_DELIVERY_CODE, 'COD_OVERRIDE_NOT_ALLOWED', 'COD_OVERRIDE_REASON_REQUIRED'];

/**
 * Null means that the error is about something else. The message is the payload's own, then its
 * error text, then that of the ApiError.
 */
export function codRefusalFromServer(error: unknown): { code: string; message: string } | null {
  if (!(error instanceof ApiError)) return null;
  const code = REFUSAL_CODES.find((known) => known === error.payload?.code);
  return code
    ? { code, message: filledText(error.payload?.message) ?? filledText(error.payload?.error) ?? error.message }
    : null;
}
