import { randomUUID } from 'node:crypto';
import { namedSessionId, signedIn } from '../../auth/access';
import {
  checkPasscode,
  checkPassword,
  hasGeneratedPassword,
  isAlreadySet,
  newPassword,
  setPasscode,
  setPassword,
} from '../../auth/credentials';
import { phoneKey, requiredPhone, samePhone } from '../../auth/phone';
import { accountOf, endOtherSessions, openSession } from '../../auth/sessions';
import type { UserRow } from '../../data/rows';
import { conflict, forbidden, notFound } from '../../http/errors';
import { type Input, optionalName, optionalText, requiredName, requiredText, sixDigits } from '../../http/input';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

const PROOF_SECONDS = 30 * 60;
const RESEND_SECONDS = 60;

const digitsOf = (phone: string) => phone.replace(/\D/g, '');

/** New accounts, and ways back into old ones. Both begin with a code that proves a phone number or an email address. */
export function signUpCalls(routes: Router, services: Services): void {
  const { store, codes, tokens } = services;
  const userByPhone = (phone: string) => store.all('users').find((row) => samePhone(row.phone, phone));

  routes.post('/auth/check-phone', ({ body }) => ({ available: !userByPhone(requiredName(body, 'phone')) }));

  routes.post('/auth/send-otp', ({ body }) => {
    codes.send('sign-up', requiredPhone(body, 'phone'), { isDemo: body.isDemo === true });
    return { retryAfterSeconds: RESEND_SECONDS };
  });

  routes.post('/auth/verify-otp', ({ body }) => {
    const phone = requiredPhone(body, 'phone');
    // The answer may be lost, and a number makes only one account however often it is proved.
    codes.confirm('sign-up', phone, requiredText(body, 'code'), { servesAgain: true });
    return proof('sign-up', digitsOf(phone));
  });

  routes.post('/auth/register', ({ body }) => {
    const phone = requiredPhone(body, 'phone');
    requireProof('sign-up', digitsOf(phone), optionalText(body, 'otp_verification_token'));
    const known = userByPhone(phone);
    // The same registration again, whose answer was lost: only its sender knows the generated password.
    // Once the account has a passcode, that is the way in.
    const isUnfinished = known?.is_active && !store.get('user_passcodes', known.id);
    if (isUnfinished && hasGeneratedPassword(services, known.id, String(body.password)))
      return openSession(services, known);
    if (known) throw conflict('This phone number is already registered. Please sign in instead.');
    const password = newPassword(body, 'password');
    const user = store.change({}, (write) => {
      const made = write.put('users', {
        id: randomUUID(),
        username: requiredName(body, 'username'),
        phone,
        email: optionalName(body, 'email')?.toLowerCase() ?? null,
        first_name: optionalName(body, 'first_name') ?? null,
        last_name: null,
        role: 'owner',
        country_code: optionalName(body, 'country_code') ?? 'GH',
        account_kind: 'business',
        is_active: true,
      });
      setPassword(write, made.id, password, body.defer_profile_completion === true);
      return made;
    });
    return openSession(services, user);
  });

  routes.post('/auth/complete-onboarding', (call) => {
    const { user } = signedIn(services, call);
    const { body } = call;
    const passcode = optionalText(body, 'passcode') && sixDigits(body, 'passcode');
    // Only the first one is chosen here. The same again is a repeat, and leaves a change that is due as it is.
    const hasPasscode = store.get('user_passcodes', user.id) !== undefined;
    if (passcode && hasPasscode) checkPasscode(services, user, passcode);
    const changed = store.change({ userId: user.id }, (write) => {
      if (passcode && !hasPasscode) setPasscode(write, services, user.id, passcode, user.id);
      return write.put('users', {
        id: user.id,
        first_name: optionalName(body, 'firstName') ?? user.first_name,
        country_code: optionalName(body, 'countryCode') ?? user.country_code,
        account_kind: body.accountKind === 'personal' ? 'personal' : 'business',
      });
    });
    return { user: accountOf(services, changed) };
  });

  // A forgotten password goes by phone or email, a forgotten passcode by phone only.
  const resets = { password: 'new_password', passcode: 'new_passcode' } as const;
  for (const [secret, field] of Object.entries(resets)) {
    const purpose = `reset-${secret}`;
    const whoForgot = (body: Input): { to: string; user: UserRow | undefined } => {
      // The application names all it knows of the account, and asks for an SMS where there is a phone.
      const isByEmail = secret === 'password' && (body.channel === 'email' || !optionalName(body, 'phone'));
      const email = isByEmail && optionalName(body, 'email')?.toLowerCase();
      if (email) return { to: email, user: store.all('users').find((row) => row.email === email) };
      // However the number is typed, the code goes to the account's own, and guesses are counted for that one.
      const typed = requiredName(body, 'phone');
      const user = userByPhone(typed);
      return { to: user?.phone ?? phoneKey(typed), user };
    };
    // A proof names the secret that it may replace, so it serves once.
    const secretOf = (user: UserRow | undefined) =>
      `${user?.id}/${store.get(secret === 'password' ? 'user_secrets' : 'user_passcodes', String(user?.id))?.version}`;

    routes.post(`/auth/request-${secret}-reset`, ({ body }) => {
      const { to, user } = whoForgot(body);
      if (user) codes.send(purpose, to);
      // The same answer for everybody: it doesn't tell who has an account.
      return { message: 'If this account exists, a code is on its way.', retryAfterSeconds: RESEND_SECONDS };
    });

    routes.post(`/auth/verify-${secret}-reset`, ({ body }) => {
      const { to, user } = whoForgot(body);
      codes.confirm(purpose, to, requiredText(body, 'code'), { servesAgain: true });
      return proof(purpose, secretOf(user));
    });

    routes.post(`/auth/reset-${secret}`, (call) => {
      const { body } = call;
      const { to, user } = whoForgot(body);
      const value = secret === 'password' ? newPassword(body, field) : sixDigits(body, field);
      const prove = () => requireProof(purpose, secretOf(user), optionalText(body, 'verification_token'));
      const check = secret === 'password' ? checkPassword : checkPasscode;
      const isAgain = isAlreadySet(prove, () => isAccepted(() => check(services, user, value, to)));
      if (!user) throw notFound('There is no such account.');
      if (isAgain) return { ok: true };
      store.change({ userId: user.id }, (write) => {
        if (secret === 'password') setPassword(write, user.id, value);
        else setPasscode(write, services, user.id, value, user.id);
      });
      codes.end(purpose, to);
      endOtherSessions(store, user.id, namedSessionId(services, call));
      // Whoever guessed until nobody was let in needn't wait any more.
      services.attempts.succeeded(`${secret}:${user.id}`);
      return { ok: true };
    });
  }

  function isAccepted(check: () => void): boolean {
    try {
      check();
      return true;
    } catch {
      return false;
    }
  }

  function proof(purpose: string, to: string) {
    const expires = new Date(services.now().getTime() + PROOF_SECONDS * 1000).toISOString();
    return { verification_token: tokens.proof(purpose, to, PROOF_SECONDS), expires_at: expires };
  }

  function requireProof(purpose: string, to: string, token: string | undefined): void {
    if (!token || !tokens.isProof(token, purpose, to)) {
      throw forbidden('This number has to be verified again.', { code: 'verification_required' });
    }
  }
}
