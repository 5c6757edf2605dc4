/*
 * Cuts a TrueType font down to chosen outlines and packs it as WOFF. The font is split into named
 * tables, characters become glyph numbers, and the outlines of all other glyphs are dropped. The
 * steps share one map of tables and replace entries in it, so packing comes last. Glyph numbers
 * stay the same, so the tables left alone still fit.
 */
import { deflateSync } from 'node:zlib';

type Tables = Map<string, Buffer>;

/** A TrueType font with the outlines of these characters only, as WOFF. Everything else of it stays as it is. */
export function subsetFont(font: Buffer, characters: Iterable<number>): Buffer {
  const tables = readTables(font);
  keepOutlines(tables, glyphsOf(table(tables, 'cmap'), characters));
  // Version 3 of this table names no glyphs.
  const post = Buffer.from(table(tables, 'post').subarray(0, 32));
  // Tables are views into the caller's font, so the change is made on a copy.
  post.writeUInt32BE(0x30000, 0);
  tables.set('post', post);
  return toWoff(tables);
}

function readTables(font: Buffer): Tables {
  const entries = Array.from({ length: font.readUInt16BE(4) }, (_, index) => 12 + 16 * index);
  return new Map(
    entries.map((at) => {
      const start = font.readUInt32BE(at + 8);
      return [font.toString('latin1', at, at + 4), font.subarray(start, start + font.readUInt32BE(at + 12))];
    }),
  );
}

function table(tables: Tables, name: string): Buffer {
  const found = tables.get(name);
  if (!found) throw new Error(`The icon font has no "${name}" table.`);
  return found;
}

/** Reads the map of format 4, which every font has for characters of up to 16 bits. */
function glyphsOf(cmap: Buffer, characters: Iterable<number>): Set<number> {
  const maps = Array.from({ length: cmap.readUInt16BE(2) }, (_, index) => cmap.readUInt32BE(8 + 8 * index));
  const start = maps.find((at) => cmap.readUInt16BE(at) === 4);
  if (start === undefined) throw new Error('The icon font maps its characters in an unknown way.');
  const map = cmap.subarray(start);
  const width = map.readUInt16BE(6);
  // Glyph 0 is what a font shows for characters it lacks, so it stays.
  const glyphs = new Set([0]);
  for (const character of characters) {
    // Segments are sorted by their last character: the first that ends at or after this one
    // decides. If it starts later, the character lies in a gap and adds nothing.
    for (let at = 14; at < 14 + width; at += 2) {
      if (map.readUInt16BE(at) < character) continue;
      const first = map.readUInt16BE(at + width + 2);
      const shift = map.readUInt16BE(at + 2 * width + 2);
      const offsetAt = at + 3 * width + 2;
      const offset = map.readUInt16BE(offsetAt);
      if (first > character) break;
      const glyph = offset === 0 ? character : map.readUInt16BE(offsetAt + offset + 2 * (character - first));
      // The sum wraps at 16 bits: character 0xF101 with shift 0x0F02 gives 0x10003, hence glyph 3.
      glyphs.add((glyph + shift) & 0xffff);
      break;
    }
  }
  return glyphs;
}

function keepOutlines(tables: Tables, glyphs: ReadonlySet<number>): void {
  const loca = table(tables, 'loca');
  const glyf = table(tables, 'glyf');
  const isLong = table(tables, 'head').readInt16BE(50) === 1;
  const count = loca.length / (isLong ? 4 : 2);
  // The short form stores half of each offset.
  const offset = (index: number) => (isLong ? loca.readUInt32BE(4 * index) : 2 * loca.readUInt16BE(2 * index));
  const kept: Buffer[] = [];
  const places = Buffer.alloc(4 * count);
  let end = 0;
  for (let glyph = 0; glyph < count - 1; glyph++) {
    // Written for dropped glyphs too: start and next start are then equal, which means an empty
    // outline.
    places.writeUInt32BE(end, 4 * glyph);
    const outline = glyf.subarray(offset(glyph), offset(glyph + 1));
    if (!glyphs.has(glyph) || outline.length === 0) continue;
    if (outline.readInt16BE(0) < 0) throw new Error('An icon is put together from others, which are not kept.');
    kept.push(outline);
    end += outline.length;
  }
  places.writeUInt32BE(end, 4 * (count - 1));
  const head = Buffer.from(table(tables, 'head'));
  // Must match the four-byte offsets written above, whichever form the font had.
  head.writeInt16BE(1, 50);
  tables.set('head', head).set('loca', places).set('glyf', Buffer.concat(kept));
}

function toWoff(tables: Tables): Buffer {
  const directory = Buffer.alloc(44 + 20 * tables.size);
  const parts: Buffer[] = [directory];
  let end = directory.length;
  let size = 12 + 16 * tables.size;
  [...tables]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .forEach(([name, data], index) => {
      const deflated = deflateSync(data, { level: 9 });
      // Equal lengths in the directory tell a reader that the table is not compressed.
      const stored = deflated.length < data.length ? deflated : data;
      const at = 44 + 20 * index;
      directory.write(name, at, 'latin1');
      directory.writeUInt32BE(end, at + 4);
      directory.writeUInt32BE(stored.length, at + 8);
      directory.writeUInt32BE(data.length, at + 12);
      directory.writeUInt32BE(checksum(data), at + 16);
      // Pads to four bytes: a length of 5 gets 3 zeros, a length of 8 none.
      parts.push(stored, Buffer.alloc(-stored.length & 3));
      end += (stored.length + 3) & ~3;
      size += (data.length + 3) & ~3;
    });
  directory.write('wOFF', 0, 'latin1');
  directory.writeUInt32BE(0x10000, 4);
  directory.writeUInt32BE(end, 8);
  directory.writeUInt16BE(tables.size, 12);
  directory.writeUInt32BE(size, 16);
  return Buffer.concat(parts);
}

function checksum(data: Buffer): number {
  let sum = 0;
  for (let at = 0; at < data.length; at += 4) {
    // The added zeros fill up a last word of fewer than four bytes; the sum wraps at 32 bits.
    sum = (sum + Buffer.concat([data.subarray(at, at + 4), Buffer.alloc(3)]).readUInt32BE(0)) >>> 0;
  }
  return sum;
}
