// A customer may be an institution. Its record then names the institution, a link that older changes leave out.

export interface PartyLink {
  party_type?: unknown;
  institution_id?: unknown;
}

const text = (value: unknown): string => String(value ?? '').trim();
const isInstitution = (party: PartyLink): boolean => text(party.party_type).toLowerCase() === 'institution';

/** The customer with the link that it or one of the candidates knows; a person stays a person. */
export function withInstitutionPartyLink<Payload extends PartyLink>(
  payload: Payload,
  candidates: readonly (PartyLink | null | undefined)[],
): Payload {
  if (text(payload.party_type) && !isInstitution(payload)) return payload;
  const known = candidates.filter((candidate) => candidate != null);
  const ownId = text(payload.institution_id);
  if (ownId) {
    const isSettled = isInstitution(payload) || !known.some(isInstitution);
    return isSettled ? payload : { ...payload, party_type: 'institution', institution_id: ownId };
  }
  const linked = known.find(
    (candidate) => text(candidate.institution_id) && (isInstitution(payload) || isInstitution(candidate)),
  );
  return linked ? { ...payload, party_type: 'institution', institution_id: text(linked.institution_id) } : payload;
}

/** The two columns for a pulled customer: the server may leave out a link that this device knows. */
export function customerInstitutionFieldsForUpsert(
  row: PartyLink,
  localRow: PartyLink | null | undefined,
): { party_type: string; institution_id: string | null } {
  const pulled = { party_type: text(row.party_type), institution_id: text(row.institution_id) };
  const linked = withInstitutionPartyLink(pulled, [localRow]);
  return { party_type: linked.party_type || 'person', institution_id: linked.institution_id || null };
}
