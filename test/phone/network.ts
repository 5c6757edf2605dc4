import { connect, type Socket } from 'node:net';
import type { Files } from './files';

/** The bundle is built for a server of this name, and the phone's network knows where that is. */
export const SERVER_NAME = 'http://vesk.test';

/** Where printers listen. */
export const PRINTER_PORT = 9100;

export interface Line {
  isOnline: boolean;
  /** Where on this machine something listens that has another port in a shop. */
  ports: ReadonlyMap<number, number>;
  /** Where the server listens. */
  server: string;
  isServerUp: boolean;
}

interface Request {
  method?: string;
  headers?: [string, string][];
  redirect?: RequestRedirect;
}

interface XhrBody {
  string?: string | null;
  base64?: string | null;
}

type Tell = (event: string, value: unknown) => void;

/** OkHttp unpacks an answer by itself, and then tells neither how it was packed nor how long it was. */
const headersOf = ({ headers }: Response) =>
  [...headers].filter(([name]) => !headers.has('content-encoding') || !/^content-(encoding|length)$/.test(name));

/** What comes before the answer ends or breaks off. */
async function receive({ body }: Response): Promise<Buffer> {
  const pieces: Uint8Array[] = [];
  const reader = body?.getReader();
  try {
    for (let piece = await reader?.read(); piece && !piece.done; piece = await reader?.read()) pieces.push(piece.value);
  } catch {
    // It was cut off, or cancelled.
  }
  return Buffer.concat(pieces);
}

/** All that one process of the application sends and receives. */
export function openNetwork(line: Line, files: Files) {
  const cancels = new Map<string, AbortController>();
  const answers = new Map<number, Response>();
  const sockets = new Map<number, Socket>();
  let tell: Tell = () => {};

  const reach = async (url: string, init?: RequestInit): Promise<Response> => {
    if (url.startsWith('file:')) return new Response(Buffer.from(files.bytes(url)));
    if (!line.isOnline) throw new Error('Unable to resolve host: No address associated with hostname');
    if (!url.startsWith(SERVER_NAME)) return fetch(url, init);
    if (!line.isServerUp) throw new Error('Failed to connect');
    return fetch(line.server + url.slice(SERVER_NAME.length), init);
  };
  /** One that can be cancelled by its number. */
  const request = (id: string, url: string, init: RequestInit) => {
    const cancel = new AbortController();
    cancels.set(id, cancel);
    return reach(url, { ...init, signal: cancel.signal });
  };
  const answerTo = (id: number): Response => {
    const answer = answers.get(id);
    if (!answer) throw new Error('There is no answer, or it was read before.');
    answers.delete(id);
    return answer;
  };

  const network = {
    isOnline: () => line.isOnline,
    /** Where events go that answer no single call. */
    tellOf(listener: Tell) {
      tell = listener;
    },

    // The fetch that Expo puts in the place of React Native's
    async fetch(id: number, url: string, { method, headers, redirect }: Request, body: Uint8Array | null) {
      const answer = await request(`fetch ${id}`, url, { method, headers, redirect, body: body && Buffer.from(body) });
      answers.set(id, answer);
      const { status, statusText, redirected } = answer;
      return { status, statusText, redirected, url, headers: headersOf(answer) };
    },
    /** On Android an answer that breaks off counts as whole, but for who takes it piece by piece. */
    body: async (id: number): Promise<Uint8Array> => receive(answerTo(id)),
    bodyText: async (id: number) => Buffer.from(await network.body(id)).toString(),
    stream: async (id: number): Promise<Uint8Array> => Buffer.from(await answerTo(id).arrayBuffer()),
    cancelFetch: (id: number) => cancels.get(`fetch ${id}`)?.abort(),
    async download(url: string, to: string) {
      files.write(to, Buffer.from(await (await reach(url)).arrayBuffer()));
      return { uri: to };
    },

    // XMLHttpRequest
    async sendRequest(
      method: string,
      url: string,
      id: number,
      headers: [string, string][],
      data: XhrBody,
      type: string,
    ) {
      const { string, base64 } = data;
      const body = /^(get|head)$/i.test(method) ? null : (string ?? (base64 ? Buffer.from(base64, 'base64') : null));
      try {
        const answer = await request(`xhr ${id}`, url, { method, headers, body });
        tell('didReceiveNetworkResponse', [id, answer.status, Object.fromEntries(headersOf(answer)), url]);
        const content = Buffer.from(await answer.arrayBuffer());
        tell('didReceiveNetworkData', [id, content.toString(type === 'text' ? 'utf8' : 'base64')]);
        tell('didCompleteNetworkResponse', [id, null, false]);
      } catch (error) {
        tell('didCompleteNetworkResponse', [id, String(error), false]);
      }
    },
    cancelRequest: (id: number) => cancels.get(`xhr ${id}`)?.abort(),

    // TCP, as to a printer
    openTcp(id: number, host: string, port: number) {
      const socket = connect(line.ports.get(port) ?? port, host);
      sockets.set(id, socket);
      socket.on('connect', () => {
        const { localAddress, localPort, remoteAddress } = socket;
        const connection = { localAddress, localPort, remoteAddress, remotePort: port, remoteFamily: 'IPv4' };
        tell('connect', { id, connection });
      });
      socket.on('data', (data) => tell('data', { id, data: data.toString('base64') }));
      socket.on('error', ({ message }) => tell('error', { id, error: message }));
      socket.on('close', () => tell('close', { id, hadError: false }));
    },
    writeTcp(id: number, base64: string, msgId: number) {
      sockets
        .get(id)
        ?.write(Buffer.from(base64, 'base64'), (error) => tell('written', { id, msgId, err: error?.message }));
    },
    closeTcp: (id: number) => void sockets.get(id)?.end(),
  };
  return {
    network,
    end() {
      tell = () => {};
      for (const cancel of cancels.values()) cancel.abort();
      for (const socket of sockets.values()) socket.destroy();
    },
  };
}
