import { createHmac } from 'node:crypto';
import { asInput } from '../http/input';
import { sameText } from './passcodes';

export interface AccessClaims {
  userId: string;
  sessionId: string;
  storeId?: string;
  expiresAt: number;
}

/** Signs and reads the server's tokens. The key is made at the first start and never leaves the data folder. */
export class Tokens {
  constructor(
    private readonly key: Buffer,
    private readonly now: () => Date,
    private readonly accessSeconds: number,
  ) {}

  access(claims: { userId: string; sessionId: string; storeId?: string }): string {
    const issuedAt = Math.floor(this.now().getTime() / 1000);
    const payload = {
      sub: claims.userId,
      sid: claims.sessionId,
      ...(claims.storeId && { ctx: { store_id: claims.storeId } }),
      iat: issuedAt,
      exp: issuedAt + this.accessSeconds,
    };
    const body = `${HEADER}.${encode(payload)}`;
    return `${body}.${this.sign('access', body)}`;
  }

  /** The claims of a token that this server signed, expired or not; undefined for any other text. */
  readAccess(token: string): AccessClaims | undefined {
    const [header, payload, signature, ...rest] = token.split('.');
    if (!header || !payload || !signature || rest.length > 0) return undefined;
    if (!sameText(signature, this.sign('access', `${header}.${payload}`))) return undefined;
    // Tokens of other kinds are signed over texts that begin like "refresh:".
    if (header !== HEADER) return undefined;
    const claims = asInput(JSON.parse(Buffer.from(payload, 'base64url').toString()));
    const context = asInput(claims.ctx);
    return {
      userId: String(claims.sub),
      sessionId: String(claims.sid),
      storeId: typeof context.store_id === 'string' ? context.store_id : undefined,
      expiresAt: Number(claims.exp) * 1000,
    };
  }

  refresh(sessionId: string, generation: number): string {
    const body = `${sessionId}.${generation}`;
    return `${body}.${this.sign('refresh', body)}`;
  }

  readRefresh(token: string): { sessionId: string; generation: number } | undefined {
    const [sessionId, generation, signature] = token.split('.');
    if (!sessionId || !generation || !signature) return undefined;
    if (!sameText(signature, this.sign('refresh', `${sessionId}.${generation}`))) return undefined;
    return { sessionId, generation: Number(generation) };
  }

  /**
   * Says who wrote an outbox row of an outlet, also when somebody else's session sends it later. Devices read the
   * claims before the dot.
   */
  outboxAuthor(storeId: string, userId: string): string {
    const claims = encode({ user_id: userId, store_id: storeId });
    return `${claims}.${this.sign('outbox-author', claims)}`;
  }

  /** A short-lived proof for one purpose, such as a confirmed phone number. */
  proof(purpose: string, subject: string, seconds: number): string {
    const expires = Math.floor(this.now().getTime() / 1000) + seconds;
    return `${expires}.${this.sign(purpose, `${subject}/${expires}`)}`;
  }

  isProof(token: string, purpose: string, subject: string): boolean {
    const [expires, signature] = token.split('.');
    if (!expires || !signature || Number(expires) * 1000 < this.now().getTime()) return false;
    return sameText(signature, this.sign(purpose, `${subject}/${expires}`));
  }

  private sign(purpose: string, text: string): string {
    // Purposes are kept apart inside the signed text, so that no token passes for one of another kind.
    return createHmac('sha256', this.key)
      .update(purpose === 'access' ? text : `${purpose}:${text}`)
      .digest('base64url');
  }
}

const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url');
const HEADER = encode({ alg: 'HS256', typ: 'JWT' });
