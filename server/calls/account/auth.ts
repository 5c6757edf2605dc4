/*
 * Opens, renews and ends sessions, and lets signed-in people change their profile, outlet and
 * secrets. The login routes look up an account, check a secret and hand over to `openSession`; the
 * others mostly begin with `signedIn`. Changes of secrets are built to be repeated, since a client
 * whose answer was lost sends the same call again. Outlet access goes through `membershipOf`, and
 * checks of secrets go through the credential functions, which throw when they refuse.
 */
import { activePlacesOf, asAdministrator, membershipOf, signedIn } from '../../auth/access';
import {
  checkPasscode,
  checkPassword,
  hasOwnPassword,
  isAlreadySet,
  isPasscodeOf,
  isPasswordOf,
  newPassword,
  setPasscode,
  setPassword,
} from '../../auth/credentials';
import { phoneKey, samePhone } from '../../auth/phone';
import { onlyAdministers } from '../../auth/roles';
import { accountOf, endOtherSessions, endSession, openSession, outletCard, renewSession } from '../../auth/sessions';
import { joinWithoutJob } from '../../books/outlets';
import type { MemberRow, UserRow } from '../../data/rows';
import { badRequest, conflict, forbidden, notFound } from '../../http/errors';
import { type Input, optionalName, optionalText, requiredName, requiredText, sixDigits } from '../../http/input';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

/** The `/auth` family: signing in, staying signed in, and the account's own data. */
export function authCalls(routes: Router, services: Services): void {
  const { store, tokens } = services;

  routes.post('/auth/login-passcode', ({ body }) => {
    const phone = requiredName(body, 'phone');
    // May find nobody. That case goes through `checkPasscode` as well, with the key of the typed
    // number, so this route has no separate answer for an unknown phone.
    const named = store.all('users').find((row) => samePhone(row.phone, phone));
    const user = checkPasscode(services, named, requiredText(body, 'passcode'), phoneKey(phone));
    // Comes after the passcode check, so only somebody who knows the passcode learns that the
    // account is switched off.
    if (!user.is_active) throw forbidden('This account is switched off.', { reason: 'account_disabled' });
    const storeId = optionalName(body, 'storeId');
    if (storeId) return openSession(services, user, membershipOf(store, user.id, storeId));

    // Who administers outlets isn't asked which one to open: their work begins above them.
    if (activePlacesOf(store, user.id).some(onlyAdministers)) return openSession(services, user);
    const memberships = store.all('store_members').filter((row) => row.user_id === user.id);
    const open = memberships.filter((row) => row.status === 'active' && row.is_active);
    const [first, ...others] = open;
    // One open membership is entered directly; two or more give a 409 that lists them, and the
    // client calls again with `storeId`. Suspended memberships don't count here: one open and one
    // suspended still leads straight into the open one.
    if (others.length > 0) throw conflict('Choose an outlet.', { ...choicesOf(services, user, open) });
    // Somebody who works nowhere, or was removed, signs in to create or join an outlet; who is suspended learns it.
    const member = first ?? memberships.find(({ status }) => status === 'suspended');
    return openSession(services, user, member && membershipOf(store, user.id, member.store_id));
  });

  routes.post('/auth/login-password', ({ body }) => {
    const email = optionalName(body, 'email')?.toLowerCase();
    const phone = optionalName(body, 'phone');
    if (!email && !phone) throw badRequest('Give an email address or a phone number.');
    // An email decides alone when both are given. It was lower-cased above because the comparison
    // is exact and addresses are written in lower case.
    const named = store.all('users').find((row) => (email ? row.email === email : samePhone(row.phone, phone)));
    const user = checkPassword(services, named, requiredText(body, 'password'), email ?? phoneKey(phone));
    if (!user.is_active) throw forbidden('This account is switched off.', { reason: 'account_disabled' });
    return openSession(services, user);
  });

  routes.post('/auth/refresh', ({ body }) => renewSession(services, requiredText(body, 'refresh_token')));

  routes.post('/auth/logout', (call) => {
    // A readable refresh token is enough to name the session, even if the caller's access token
    // has expired. If that session is already gone, the answer is still ok, so logging out twice
    // does no harm.
    const refresh = tokens.readRefresh(optionalText(call.body, 'refresh_token') ?? '');
    const session = refresh ? store.get('sessions', refresh.sessionId) : signedIn(services, call).session;
    if (session) endSession(store, session);
    return { ok: true };
  });

  routes.get('/auth/profile', (call) => ({ user: accountOf(services, signedIn(services, call).user) }));

  routes.patch('/auth/profile', (call) => {
    const { user, session, storeId } = signedIn(services, call);
    const { body } = call;
    const email = optionalName(body, 'email')?.toLowerCase();
    // Sending the present address again needs no password; only a different one does. The password
    // is checked first, so nobody learns whether an address is taken without it.
    if (email && email !== user.email) {
      checkPassword(services, user, requiredText(body, 'currentPassword'));
      refuseTakenEmail(services, email, user.id);
    }
    // Fields that weren't sent are left out of the write altogether, so they aren't overwritten
    // with undefined.
    const names = ['first_name', 'last_name', 'username'].flatMap((column) => {
      const value = optionalName(body, column);
      return value === undefined ? [] : [[column, value]];
    });
    const changed = store.change({ userId: user.id }, (write) =>
      write.put('users', { id: user.id, ...Object.fromEntries(names), ...(email && { email }) }),
    );
    return {
      token: tokens.access({ userId: user.id, sessionId: session.id, storeId }),
      user: accountOf(services, changed),
    };
  });

  routes.post('/auth/context', (call) => {
    const { user, session } = signedIn(services, call);
    const outlet = store.get('stores', requiredName(call.body, 'store_id'));
    // An administrator who opens a till stands on its team from then on, as everybody does who works there.
    if (outlet && asAdministrator(store, user.id, outlet))
      store.change({ userId: user.id }, (write) => joinWithoutJob(write, store, outlet.id, user.id));
    const at = membershipOf(store, user.id, String(outlet?.id));
    // The chosen outlet goes into the session and into the new token alike, so the two agree.
    store.change({}, (write) => write.put('sessions', { id: session.id, context_store_id: at.outlet.id }));
    return {
      token: tokens.access({ userId: user.id, sessionId: session.id, storeId: at.outlet.id }),
      store: outletCard(at.outlet),
      role: at.member.role,
      membershipId: at.member.id,
    };
  });

  routes.patch('/auth/change-passcode', (call) => {
    const { user, session } = signedIn(services, call);
    const passcode = sixDigits(call.body, 'newPasscode');
    // Passed on unexecuted, so that `isAlreadySet` can deal with its failure. In a repeated call
    // the current passcode is already the old one; if the new one is in force, the write is
    // skipped and the call succeeds.
    const prove = () => proveItIsYou(services, user, call.body, 'currentPasscode');
    if (!isAlreadySet(prove, () => isPasscodeOf(services, user, passcode)))
      store.change({ userId: user.id }, (write) => setPasscode(write, services, user.id, passcode, user.id));
    // Runs for a repeat, too, and spares the session that made the call.
    endOtherSessions(store, user.id, session.id);
    return { ok: true };
  });

  routes.patch('/auth/change-password', (call) => {
    const { user, session } = signedIn(services, call);
    const password = newPassword(call.body, 'newPassword');
    const prove = () => checkPassword(services, user, requiredText(call.body, 'currentPassword'));
    if (!isAlreadySet(prove, () => isPasswordOf(services, user, password)))
      store.change({ userId: user.id }, (write) => setPassword(write, user.id, password));
    endOtherSessions(store, user.id, session.id);
    return { ok: true };
  });

  routes.post('/auth/set-password', (call) => {
    const { user } = signedIn(services, call);
    const email = requiredName(call.body, 'email').toLowerCase();
    refuseTakenEmail(services, email, user.id);
    // An account with neither a password of its own nor a passcode holds no secret that its owner
    // knows, so it may set its first password without proof.
    const hasSecret = hasOwnPassword(services, user.id) || store.get('user_passcodes', user.id) !== undefined;
    const password = newPassword(call.body, 'password');
    // Sent again after a lost answer: by then the account has this very password, which proves as much.
    const isAgain =
      user.email === email && hasOwnPassword(services, user.id) && !call.body.passcode && !call.body.currentPassword;
    if (isAgain) checkPassword(services, user, password);
    else if (hasSecret) proveItIsYou(services, user, call.body, 'passcode');
    // Address and password are written in one change, as the one is of no use for signing in
    // without the other.
    store.change({ userId: user.id }, (write) => {
      write.put('users', { id: user.id, email });
      setPassword(write, user.id, password);
    });
    return { ok: true };
  });

  routes.get('/auth/store/:storeCode/members', ({ params }) => {
    const outlet = store.all('stores').find((row) => row.store_code === params.storeCode?.toUpperCase());
    if (!outlet) throw notFound('There is no outlet with this code.');
    return {
      store: { ...outletCard(outlet), store_code: outlet.store_code },
      members: activeMembers(services, outlet.id).map((member) => ({
        id: member.id,
        displayName: displayName(store.get('users', member.user_id)),
        role: member.role,
      })),
    };
  });

  routes.post('/auth/store/store-login', ({ body }) => {
    const memberId = requiredName(body, 'member_id');
    const member = store.get('store_members', memberId);
    const named = member && store.get('users', member.user_id);
    // An unknown member leaves `named` undefined and fails here like a wrong passcode. The member
    // id takes the place of the phone key as the last argument.
    const user = checkPasscode(services, named, requiredText(body, 'passcode'), memberId);
    const at = membershipOf(store, user.id, String(member?.store_id));
    return { ...openSession(services, user, at), store_id: at.outlet.id };
  });
}

/** A change of secrets needs one that its owner knows. */
function proveItIsYou(services: Services, user: UserRow, body: Input, passcodeField: string): void {
  // A password that was sent has to be right: if it is wrong, the check throws and the passcode
  // isn't tried.
  const password = optionalText(body, 'currentPassword');
  if (password) checkPassword(services, user, password);
  else checkPasscode(services, user, requiredText(body, passcodeField));
}

/**
 * Callers pass the address in lower case. The account's own row is left out, so keeping one's
 * address is no conflict.
 */
function refuseTakenEmail({ store }: Services, email: string, userId: string): void {
  if (store.all('users').some((row) => row.email === email && row.id !== userId)) {
    throw conflict('This email is already in use.', { code: 'email_in_use' });
  }
}

function choicesOf(services: Services, user: UserRow, members: MemberRow[]) {
  return {
    code: 'STORE_SELECTION_REQUIRED',
    user: accountOf(services, user),
    choices: members.flatMap((member) => {
      // A membership whose outlet can't be found is dropped from the choices.
      const outlet = services.store.get('stores', member.store_id);
      return outlet ? [{ store: outletCard(outlet), role: member.role, memberId: member.id }] : [];
    }),
  };
}

/**
 * Both marks must agree: a row with status 'active' but `is_active` false isn't listed.
 */
function activeMembers({ store }: Services, storeId: string): MemberRow[] {
  return store.ofOutlet('store_members', storeId).filter((row) => row.status === 'active' && row.is_active);
}

function displayName(user: UserRow | undefined): string {
  // A missing part leaves no stray space: a first name alone stands by itself. Without either name
  // the username serves, and then the fixed text.
  return [user?.first_name, user?.last_name].filter(Boolean).join(' ') || user?.username || 'Staff member';
}
