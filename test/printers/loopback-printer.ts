import { once } from 'node:events';
import { connect, createServer, type Socket } from 'node:net';
import type { LocalNetwork } from '@/platform/printers/tcp';

/** A network printer on this machine that keeps what it is sent, and has a power switch. */
export async function startLoopbackPrinter() {
  const sockets = new Set<Socket>();
  let received = '';
  let connections = 0;
  const server = createServer((socket) => {
    connections += 1;
    sockets.add(socket);
    socket.on('data', (bytes) => {
      // Latin1 maps each byte to one character, so 0x1B 0xFF adds two; UTF-8 would garble bytes
      // above 0x7F.
      received += bytes.toString('latin1');
    });
    socket.on('error', () => socket.destroy());
    socket.on('close', () => sockets.delete(socket));
  });
  // Port 0 lets the system pick a free port.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const address = server.address();
  if (typeof address !== 'object' || !address) throw new Error('The printer got no port.');

  return {
    address: address.address,
    port: address.port,
    /** All bytes so far, one character each. */
    received: () => received,
    connections: () => connections,
    openConnections: () => sockets.size,
    // Reuses the first port, so addresses already handed out stay valid.
    turnOn: () => once(server.listen(address.port, address.address), 'listening'),
    async turnOff() {
      // The close callback waits for open connections to end, so they are destroyed first.
      for (const socket of sockets) socket.destroy();
      await new Promise((closed) => server.close(closed));
    },
  };
}

export type LoopbackPrinter = Awaited<ReturnType<typeof startLoopbackPrinter>>;

/** Node's sockets in the place of the device's. */
export const nodeNetwork: LocalNetwork = {
  connect(host, port) {
    // Without a lasting listener, an error after connecting would be thrown as uncaught.
    const socket = connect(port, host).on('error', () => socket.destroy());
    return {
      opened: once(socket, 'connect').then(() => undefined),
      socket: {
        write: (bytes) =>
          new Promise((resolve, reject) => socket.write(bytes, (error) => (error ? reject(error) : resolve()))),
        close: () => void socket.destroy(),
        onClose: (listener) => void socket.on('close', listener),
      },
    };
  },
  wifiAddress: async () => null,
};
