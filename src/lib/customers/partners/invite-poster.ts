/*
 * Builds the printable A4 page for one partner invitation: a heading, a QR code made from the
 * invitation's URL, and the same URL in small print below it. Texts taken from the invite and the
 * outlet are escaped on their way into the content, while the expiry day goes in as formatted.
 */
import { a4PageHtml, escapeHtml } from '@/lib/documents/report-page';
import { evatQrDataUrl } from '@/lib/printing/qr-image';
import { inviteExpiryDay } from './invites';

const STYLES = `
.poster { padding-top: 20mm; text-align: center }
.poster h1 { margin-bottom: 4mm; font-size: 30pt }
.poster p { font-size: 14pt }
.poster img { width: 100mm; height: 100mm; margin: 14mm 0 }
.poster .muted { margin-top: 8mm; font-size: 9pt; overflow-wrap: anywhere }`;

interface PrintedInvite {
  partner_name: string;
  url: string;
  expires_at: string | null;
}

export const invitePosterTitle = ({ partner_name }: Pick<PrintedInvite, 'partner_name'>) => `Join ${partner_name}`;

/** An A4 page for a wall or a counter. */
export function buildInvitePosterHtml(invite: PrintedInvite, outletName: string | null): string {
  const title = invitePosterTitle(invite);
  // Null drops the "until" clause, for an invite without an expiry as for one with an unreadable
  // date.
  const until = inviteExpiryDay(invite.expires_at);
  const content = `<style>${STYLES}</style><div class="poster">
<h1>${escapeHtml(title)}</h1>
<p>Members buy at prices of their own${outletName ? ` at ${escapeHtml(outletName)}` : ''}.</p>
<img alt="Invitation QR code" src="${escapeHtml(evatQrDataUrl(invite.url))}">
<p>Scan the code with your phone’s camera${until ? `, until ${until}` : ''}.</p>
<p class="muted">${escapeHtml(invite.url)}</p></div>`;
  // Without an outlet name the title stands in the footer too, for example "Join The Inn".
  return a4PageHtml({ title, orientation: 'portrait', footerLabel: outletName ?? title, content });
}
