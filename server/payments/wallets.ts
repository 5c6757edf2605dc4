import { badRequest, HttpError } from '../http/errors';
import { type Input, requiredText } from '../http/input';

const NETWORKS = ['mtn', 'vodafone', 'airteltigo'];

/** How long the stand-in's customer takes to answer a prompt. */
export const WALLET_ANSWERS_AFTER_MS = 2000;

export type WalletAnswer = 'approves' | 'declines' | 'hangs' | 'pays-twice';

/** The stand-in wallet does what the last digits of its number say. */
const BY_ENDING: Record<string, WalletAnswer> = { '9991': 'declines', '9992': 'hangs', '9993': 'pays-twice' };
const UNREGISTERED = '9990';

export const walletAnswer = (phone: string): WalletAnswer => BY_ENDING[phone.slice(-4)] ?? 'approves';

export interface Wallet {
  /** The nine digits that are the same with a leading zero and with a country code. */
  phone: string;
  channel: string;
}

export function readWallet(phoneText: string, network: unknown): Wallet {
  const phone = phoneText.replace(/\D/g, '').slice(-9);
  if (phone.length < 9) throw badRequest('Enter a valid MoMo number');
  const channel = NETWORKS.find((id) => id === network);
  if (!channel) throw badRequest('Select the MoMo network');
  if (phone.endsWith(UNREGISTERED)) {
    throw new HttpError(422, { error: 'Could not find a wallet with this number.', code: 'momo_not_registered' });
  }
  return { phone, channel };
}

export const walletOf = (body: Input): Wallet => readWallet(requiredText(body, 'phone'), body.channel);
