import { ESCPOS, WIFI_PRINTER_CONFIG } from '@/constants/printing';
import { createKeyedQueue } from '@/lib/async/keyed-queue';
import { withinTime } from '@/lib/async/time-limit';
import { bytesOf } from '@/lib/printing/bytes';
import type { PrinterRecord } from '@/lib/printing/printer';
import { isRecord } from '@/lib/values/guards';
import { letProcessEnd } from '@/platform/app/let-process-end';
import { getElectronApi } from '@/platform/app/runtime';
import { localNetwork, type TcpSocket } from '@/platform/printers/tcp';
import type { Link, OnLost } from './link';

const { DEFAULT_PORT, CONNECTION_TIMEOUT, PRINT_TIMEOUT } = WIFI_PRINTER_CONFIG;

export async function openSocket(host: string, port: number, timeoutMs: number): Promise<TcpSocket> {
  if (!localNetwork) throw new Error('Network printers need the desktop app or Android.');
  const { socket, opened } = localNetwork.connect(host, port, timeoutMs);
  try {
    // The device counts the limit from when the attempt has its turn, which a printer that is off can hold up.
    await withinTime(opened, Math.max(timeoutMs, CONNECTION_TIMEOUT), 'WiFi connection timeout');
    return socket;
  } catch (error) {
    socket.close();
    throw error;
  }
}

/** Long enough for the copies of one receipt. */
const IDLE_MS = 5000;
/** Whoever looked whether the printer is there in order to print has begun by then. */
const LOOKED_MS = 300;

/**
 * Held only while it is used. A printer that is switched off tells nobody, and takes bytes on an old connection as if it
 * printed them; one that is on lets no other till print meanwhile.
 */
export async function openNetworkLink({ address: host, port }: PrinterRecord, onLost: OnLost): Promise<Link> {
  const place = { host, port: port || DEFAULT_PORT };
  const link = desktopLink(place) ?? deviceLink(place, onLost);
  if (!(await link.isAlive())) throw new Error('The printer did not answer.');
  return link;
}

/** Some shells answer with a bare flag, others with `{ok}`. */
const isDone = (answer: unknown) => Boolean(answer) && !(isRecord(answer) && answer.ok === false);

function desktopLink(place: { host: string; port: number }): Link | null {
  const bridge = getElectronApi();
  const { tcpConnect, tcpWrite, tcpPrint } = bridge ?? {};
  if (!tcpPrint && !tcpConnect) return null;
  // A shell that can't print in one call can't close a socket either, and most printers take one at a time.
  let socketId: string | number | undefined;
  const sendBySocket = async (data: number[]) => {
    socketId ??= await tcpConnect?.(place);
    const isWritten = socketId !== undefined && isDone(await tcpWrite?.({ id: socketId, data }));
    if (!isWritten) socketId = undefined;
    return isWritten;
  };
  const inTurn = createKeyedQueue();
  const send = (text: string) =>
    inTurn('printer', async () => {
      const data = [...bytesOf(text)];
      return tcpPrint ? isDone(await tcpPrint({ ...place, data })) : sendBySocket(data);
    });
  return {
    async write(data) {
      if (!(await send(data))) throw new Error('Electron TCP print write failed');
    },
    // Prints nothing.
    isAlive: () => send(ESCPOS.INIT),
  };
}

function deviceLink({ host, port }: { host: string; port: number }, onLost: OnLost): Link {
  const inTurn = createKeyedQueue();
  let held: TcpSocket | null = null;
  let idle: ReturnType<typeof setTimeout> | undefined;

  function close() {
    const socket = held;
    held = null;
    clearTimeout(idle);
    socket?.close();
  }

  async function open(): Promise<TcpSocket> {
    const socket = await openSocket(host, port, CONNECTION_TIMEOUT);
    held = socket;
    socket.onClose(() => {
      if (held !== socket) return;
      close();
      onLost('Connection closed', false);
    });
    return socket;
  }

  const use = (work: (socket: TcpSocket) => Promise<unknown>, heldForMs = IDLE_MS) =>
    inTurn('socket', async () => {
      clearTimeout(idle);
      try {
        await work(held ?? (await open()));
        idle = setTimeout(close, heldForMs);
        letProcessEnd(idle);
      } catch (error) {
        close();
        throw error;
      }
    });

  return {
    write: (data) => use((socket) => withinTime(socket.write(bytesOf(data)), PRINT_TIMEOUT, 'WiFi send timeout')),
    async isAlive() {
      if (!held) await use(async () => {}, LOOKED_MS);
      return true;
    },
    close,
  };
}
