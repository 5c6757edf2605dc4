/*
 * Tables of cases for three rules of a package download: whether a finished file is a whole
 * package, what byte count a stored resume value yields, and whether a partial file may be
 * continued. The rules get plain values (a size, the first and last bytes, a snapshot), so the
 * cases need neither a phone nor a server. In the first table null stands for acceptance, in the
 * last one for starting afresh.
 */
import { expect, it } from 'vitest';
import { makeApk } from '../../../../../test/android/package-host';
import { assessDownloadedApk, ZIP_EOCD_SEARCH_MAX } from './integrity';
import { readResumeData, shouldReusePartialApk } from './resume-rules';

const SIZE = 1_200_000;
const whole = makeApk({ size: SIZE });
/**
 * The padding takes the file past SIZE, so it isn't refused as too small and its opening
 * characters decide.
 */
const page = (start: string) => Buffer.concat([Buffer.from(start), Buffer.alloc(SIZE)]);

it.each<[string, Buffer, number | undefined, string | null]>([
  ['a whole package', whole, SIZE, null],
  ['one whose announced size is no package’s', whole, 1000, null],
  ['one with the longest comment', makeApk({ commentLength: 65_535 }), undefined, null],
  ['a small archive', makeApk({ size: 500_000 }), undefined, 'too_small'],
  ['one byte less than announced', whole, SIZE + 1, 'size_mismatch'],
  ['a page after a byte-order mark', page('\uFEFF  <html>'), undefined, 'html'],
  ['a refusal in JSON', page('\r\n{"error"'), undefined, 'html'],
  ['blanks', page(' '.repeat(16)), undefined, 'not_zip'],
  ['a package without its last byte', whole.subarray(0, -1), undefined, 'missing_eocd'],
  ['a package with a byte too many', Buffer.concat([whole, Buffer.alloc(1)]), undefined, 'missing_eocd'],
  ['a directory that runs into its end record', makeApk({ directoryOffset: 1001 }), undefined, 'bad_central_dir'],
  ['a directory beyond 32 bits', makeApk({ directoryOffset: 0xffff_ffff }), undefined, 'bad_central_dir'],
])('judges %s', (_what, file, expectedSize, reason) => {
  // Sixteen bytes are enough for the marked page: three for the byte-order mark in UTF-8, two
  // blanks and six for the tag make eleven. The sixteen blanks fill the head entirely.
  const ends = { head: file.subarray(0, 16), tail: file.subarray(-ZIP_EOCD_SEARCH_MAX) };
  const verdict = assessDownloadedApk({ size: file.length, expectedSize, ...ends });
  expect(verdict).toEqual(reason ? { ok: false, reason } : { ok: true });
});

it.each([
  [' 0042 ', 7, '42'],
  [12.9, 7, '12'],
  ['000', 7, '7'],
  ['-5', 7, '7'],
  ['1e3', 7, '7'],
  [undefined, 1_048_576.7, '1048576'],
  [undefined, 0, undefined],
])('reads the stored count %j, with %d to fall back on, as %j', (stored, fallback, expected) => {
  // Only plain digits above zero count: '1e3' and '000' give way to 7, while 12.9 is cut to 12.
  // The fallback is cut to whole bytes too, and a fallback of 0 leaves nothing to resume from.
  expect(readResumeData(stored, fallback)).toBe(expected);
});

it.each<[string, object, number, string | null]>([
  ['the same version behind another link', { targetVersion: ' 1.4.2 ' }, 900, '800'],
  ['a snapshot that names no version', { targetVersion: null }, 900, '800'],
  ['a snapshot without a count', { resumeData: undefined }, 900, '900'],
  ['a file that is shorter than was noted', {}, 500, '500'],
  ['an empty file', {}, 0, null],
  ['another version', { targetVersion: '1.4.3' }, 900, null],
  ['another channel', { channel: 'preview' }, 900, null],
  ['another file', { fileUri: '/b.apk' }, 900, null],
])('knows where to go on with %s', (_what, differences, fileSize, resumeData) => {
  const same = { channel: 'production', targetVersion: '1.4.2' };
  // The differences come last, so each row replaces just what it names. The links differ
  // throughout and don't matter. Of the noted 800 and the file's size the smaller one wins: 900
  // gives 800, 500 gives 500.
  const snapshot = { ...same, url: 'old', fileUri: '/a.apk', resumeData: '800', ...differences };
  const active = { ...same, url: 'new', filePath: '/a.apk' };
  expect(shouldReusePartialApk({ snapshot, fileExists: true, fileSize, active })).toEqual(
    resumeData ? { reuse: true, resumeData } : { reuse: false },
  );
});
