/*
 * Pins down which texts count as sync ids or placeholders, and the exact output of the generators
 * and hashes. The fixed digests matter because devices must arrive at the same id independently.
 */
import { describe, expect, it } from 'vitest';
import { isLocalPlaceholderId, isSyncUuid, md5Hex, newSyncUuid, sha1Hex, uuidForLocalPlaceholder } from './sync-ids';

const V4 = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;

it('knows sync ids and placeholder ids', () => {
  // The third group starts with 9 and the fourth with F: only the grouping of hex digits is
  // checked, not version or variant.
  expect(isSyncUuid('0B0E7C1A-1111-9222-F333-444444444444')).toBe(true);
  for (const other of ['{0b0e7c1a-1111-9222-f333-444444444444}', '0b0e7c1a11119222f333444444444444', ' ', 7, null]) {
    expect(isSyncUuid(other), String(other)).toBe(false);
  }
  expect(isLocalPlaceholderId('LOCAL-1700000000-9AF')).toBe(true);
  for (const other of ['local-1700000000', 'local-17-xyz', ' local-17-9af', 'local-17-9af ', null]) {
    expect(isLocalPlaceholderId(other), String(other)).toBe(false);
  }
});

it('makes a well-formed id even when the generator fails', () => {
  expect(newSyncUuid()).toMatch(V4);
  // A usable id is handed back untouched, capitals included.
  expect(newSyncUuid(() => '0B0E7C1A-1111-9222-F333-444444444444')).toBe('0B0E7C1A-1111-9222-F333-444444444444');
  // Three ways to fail: empty text, a value that isn't text, and an exception. Each must end in
  // the fallback.
  const broken = [
    () => '',
    () => 7,
    () => {
      throw new Error('no generator');
    },
  ];
  for (const makeId of broken) expect(newSyncUuid(makeId)).toMatch(V4);
});

describe('deterministic ids', () => {
  it('replaces a placeholder by the same UUID on every device', () => {
    // Computed once with `printf 'vesk:local-placeholder-id:v1\0local-1-a' | sha1sum`.
    expect(uuidForLocalPlaceholder('local-1-a')).toBe('f728a3b1-15a7-5f93-8df0-41992f9054dc');
    // The placeholder is hashed as written, so a difference in case gives another UUID.
    expect(uuidForLocalPlaceholder('local-1-A')).not.toBe(uuidForLocalPlaceholder('local-1-a'));
  });

  it('hashes the UTF-8 bytes of a text', () => {
    expect(sha1Hex('')).toBe('da39a3ee5e6b4b0d3255bfef95601890afd80709');
    expect(md5Hex('')).toBe('d41d8cd98f00b204e9800998ecf8427e');
    expect(md5Hex('₵ 5 für 😀')).toBe('6222abb6f79fd3249b1051586915ab70');
  });
});
