import { WIFI_PRINTER_CONFIG } from '@/constants/printing';
import { withinTime } from '@/lib/async/time-limit';
import { bytesOf } from '@/lib/printing/bytes';
import type { PrinterRecord } from '@/lib/printing/printer';
import { getElectronApi } from '@/platform/app/runtime';
import { localNetwork, type TcpSocket } from '@/platform/printers/tcp';
import type { Link, OnLost } from './link';

const { DEFAULT_PORT, CONNECTION_TIMEOUT, PRINT_TIMEOUT } = WIFI_PRINTER_CONFIG;

export async function openSocket(host: string, port: number, timeoutMs: number): Promise<TcpSocket> {
  if (!localNetwork) throw new Error('Network printers need the desktop app or Android.');
  const { socket, opened } = localNetwork.connect(host, port);
  try {
    await withinTime(opened, timeoutMs, 'WiFi connection timeout');
    return socket;
  } catch (error) {
    socket.close();
    throw error;
  }
}

export async function openNetworkLink({ address: host, port }: PrinterRecord, onLost: OnLost): Promise<Link> {
  const bridge = getElectronApi();
  if (bridge?.tcpConnect) {
    const id = await bridge.tcpConnect({ host, port: port || DEFAULT_PORT });
    return {
      async write(data) {
        const isWritten = await bridge.tcpWrite?.({ id, data: [...bytesOf(data)] });
        if (!isWritten) throw new Error('Electron TCP print write failed');
      },
      // The shell tells nothing about its sockets: a dead one shows at the next write.
      isAlive: () => true,
    };
  }

  const socket = await openSocket(host, port || DEFAULT_PORT, CONNECTION_TIMEOUT);
  let isOpen = true;
  socket.onClose(() => {
    isOpen = false;
    onLost('Connection closed', false);
  });
  return {
    async write(data) {
      if (!isOpen) throw new Error('WiFi connection not available');
      await withinTime(socket.write(bytesOf(data)), PRINT_TIMEOUT, 'WiFi send timeout');
    },
    isAlive: () => isOpen,
    close: () => socket.close(),
  };
}
