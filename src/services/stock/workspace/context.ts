import type { PostedGoods } from '@/lib/stock/workspace';

export type Can = (resource: string, action: string) => boolean;

/** Who works on whose stock. */
export interface LiveCommandDeps {
  storeId: string;
  /** Looked up when it is missing. */
  merchantId?: string | null;
  actorUserId: string | null;
  actorName: string;
  can: Can;
}

export interface CommandFailure {
  ok: false;
  /** Shown as it stands. */
  reason: string;
  /** Of what was written before the failure. */
  id?: string;
  stage?: 'floor' | 'warehouse' | 'create' | 'ship' | 'receive';
  /** The server had done it before, with other content. */
  isDone?: true;
  /** What it had moved then, when that is known. */
  posted?: PostedGoods;
}

export type LiveCommandResult<Extras = object> = ({ ok: true; id: string } & Extras) | CommandFailure;

export const refusal = (reason: string, more: Omit<CommandFailure, 'ok' | 'reason'> = {}): CommandFailure => ({
  ok: false,
  reason,
  ...more,
});

export { NO_PLACE_REASON, NO_PRODUCT_REASON } from '@/lib/stock/workspace';
