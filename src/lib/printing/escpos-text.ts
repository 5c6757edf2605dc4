const ESC = '\x1b';
const FS = '\x1c';
const GS = '\x1d';
const DLE = '\x10';

export interface EscposPiece {
  kind: 'text' | 'command';
  bytes: string;
}

const withParameters = (prefix: string, count: number, names: string) =>
  [...names].map((name): [string, number] => [prefix + name, count]);

/** The commands of a fixed length, and how many bytes follow their name. */
const PARAMETER_COUNTS = new Map([
  ...withParameters(ESC, 0, '@2im'),
  ...withParameters(ESC, 1, '!E-aMdJ3tRG {Vr\x1d'),
  ...withParameters(ESC, 2, 'B$c'),
  ...withParameters(ESC, 3, 'p'),
  ...withParameters(GS, 1, '!BhwHfb'),
  ...withParameters(GS, 2, 'LWP'),
  ...withParameters(FS, 0, '.&'),
  ...withParameters(FS, 1, '!C'),
  ...withParameters(DLE, 1, '\x04'),
  ...withParameters(DLE, 3, '\x14'),
]);

const wordAt = (data: string, at: number) => data.charCodeAt(at) + 256 * data.charCodeAt(at + 1);

export function rasterImageSizeDots(data: string, offset: number): { width: number; height: number } {
  if (!data.startsWith(`${GS}v0`, offset) || offset + 8 > data.length) return { width: 0, height: 0 };
  return { width: wordAt(data, offset + 4) * 8, height: wordAt(data, offset + 6) };
}

export const rasterImageWidthDots = (data: string, offset: number) => rasterImageSizeDots(data, offset).width;

/** The length of the command that starts here; 0 when none does, or when it claims more bytes than there are. */
function commandLength(data: string, at: number): number {
  const name = data.slice(at, at + 2);
  const count = PARAMETER_COUNTS.get(name);
  if (count !== undefined) return 2 + count;

  const mode = data.charCodeAt(at + 2);
  const ifWhole = (length: number) => (at + length <= data.length ? length : 0);
  switch (name) {
    case `${GS}V`:
      return mode >= 65 ? 4 : 3;
    case `${GS}k`:
      // One form counts its data, the other ends it with a zero.
      if (mode >= 65) return ifWhole(4 + data.charCodeAt(at + 3));
      return Math.max(0, data.indexOf('\0', at + 3) + 1 - at);
    case `${GS}(`:
    case `${ESC}(`:
      return at + 7 <= data.length ? ifWhole(5 + wordAt(data, at + 3)) : 0;
    case `${GS}v`: {
      const { width, height } = rasterImageSizeDots(data, at);
      return width ? ifWhole(8 + (width / 8) * height) : 0;
    }
    default:
      return 0;
  }
}

/** Reads a byte string as a printer does, so that a parameter or a picture is never taken for text or for a command. */
export function splitEscpos(data: string): EscposPiece[] {
  const pieces: EscposPiece[] = [];
  let textStart = 0;
  const endText = (at: number) => {
    if (at > textStart) pieces.push({ kind: 'text', bytes: data.slice(textStart, at) });
  };
  for (let at = 0; at < data.length; ) {
    const length = data.charCodeAt(at) < 32 ? commandLength(data, at) : 0;
    if (length) {
      endText(at);
      pieces.push({ kind: 'command', bytes: data.slice(at, at + length) });
      textStart = at + length;
    }
    at += length || 1;
  }
  endText(data.length);
  return pieces;
}

export const isSymbolCommand = ({ kind, bytes }: EscposPiece) => kind === 'command' && bytes.startsWith(`${GS}(k`);

/** The text that this piece stores for a QR code; empty for any other piece. */
export const qrPayloadOf = (piece: EscposPiece) =>
  isSymbolCommand(piece) && piece.bytes.startsWith('1P', 5) ? piece.bytes.slice(8) : '';

const isPrintable = (character: string) => (character >= ' ' && character !== '\x7f') || '\t\n\r'.includes(character);

function textOf({ kind, bytes }: EscposPiece): string {
  if (kind === 'text') return [...bytes].filter(isPrintable).join('');
  return bytes.startsWith(`${ESC}d`) || bytes.startsWith(`${ESC}J`) ? '\n' : '';
}

/** What a person would read on the paper, and the contents of its QR codes. */
export function stripEscposWithQr(data: string): { text: string; qrPayloads: string[] } {
  const pieces = splitEscpos(data);
  return { text: pieces.map(textOf).join(''), qrPayloads: pieces.map(qrPayloadOf).filter(Boolean) };
}
