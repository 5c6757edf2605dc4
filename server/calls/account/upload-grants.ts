/*
 * Hands out short-lived signed grants and takes in the files that come back with them. Two
 * signed-in routes choose the folder, from the merchant or from the user, and share one signing
 * function. The upload route asks for no session: it checks the signature over token and folder,
 * then reads from those two who sent the file and for which merchant. A time kept in memory links
 * both halves, since it decides how long large bodies are let in.
 */
import { randomUUID } from 'node:crypto';
import { atMerchant, signedIn } from '../../auth/access';
import { forbidden } from '../../http/errors';
import { optionalText, requiredText } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';
import { addressOf, fileFrom } from '../catalog/pictures';
import { MANAGE_MERCHANT } from '../outlets/business';

const GRANT_SECONDS = 10 * 60;

/** Identity papers go straight to the image host, which knows no sessions: a signed grant lets one file into one folder. */
export function uploadGrantCalls(routes: Router, services: Services): void {
  const { store, tokens, media, now } = services;

  /** The host knows no sessions, so it only takes files from anybody while a grant is out. */
  let openUntil = 0;

  function grant(userId: string, uploadFolder: string) {
    // Each new grant moves the end, so the window closes ten minutes after the latest one.
    openUntil = now().getTime() + GRANT_SECONDS * 1000;
    const token = `${userId}/${randomUUID()}`;
    // Token and folder are signed as one text, so a grant for identity/u1 doesn't fit an upload
    // that names kyc/m1.
    const signature = tokens.proof('upload', `${token} ${uploadFolder}`, GRANT_SECONDS);
    return { token, signature, expire: Math.floor(now().getTime() / 1000) + GRANT_SECONDS, uploadFolder };
  }

  routes.get('/merchants/:merchantId/imagekit-auth', (call) => {
    const { outlet, user } = atMerchant(services, call, MANAGE_MERCHANT);
    return grant(user.id, `kyc/${outlet.merchant_id}`);
  });

  routes.get('/auth/identity/imagekit-auth', (call) => {
    const { user } = signedIn(services, call);
    return grant(user.id, `identity/${user.id}`);
  });

  // Handed over as a function, not as a value, because openUntil changes after the route is set
  // up.
  const isOpen = () => now().getTime() < openUntil;
  routes.post('/image-host/upload', upload, { large: isOpen });
  function upload(call: Call) {
    const { body } = call;
    const [token, folder] = [requiredText(body, 'token'), requiredText(body, 'folder')];
    const isGranted = tokens.isProof(requiredText(body, 'signature'), 'upload', `${token} ${folder}`);
    // The token is stored on the upload's row, which is how a second use of the same grant is
    // found and refused.
    if (!isGranted || store.all('uploads').some((row) => row.grant === token)) {
      throw forbidden('This upload is not allowed any more. Please try again.', { code: 'grant_refused' });
    }
    const [userId] = token.split('/');
    const [kind, ownerId] = folder.split('/');
    // Folder kyc/m1 gives merchant_id m1, while identity/u1 gives null; uploaded_by is the part of
    // the token before its slash.
    const about = {
      file_name: requiredText(body, 'fileName'),
      tags: optionalText(body, 'tags')?.split(',') ?? [],
      merchant_id: kind === 'kyc' ? ownerId : null,
      uploaded_by: userId,
      grant: token,
    };
    const { id, path } = media.keep(fileFrom(requiredText(body, 'file')), 'papers');
    store.change({ userId }, (write) => write.put('uploads', { ...about, id, path }));
    return { fileId: id, filePath: path, url: addressOf(call, path) };
  }
}
