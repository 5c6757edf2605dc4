export interface TcpSocket {
  write(bytes: Uint8Array): Promise<void>;
  close(): void;
  onClose(listener: () => void): void;
}

export interface LocalNetwork {
  /** The attempt can be given up through the socket before `opened` has settled. */
  connect(host: string, port: number, timeoutMs: number): { socket: TcpSocket; opened: Promise<void> };
  /** This device's IPv4 address, while it is on Wi-Fi. */
  wifiAddress(): Promise<string | null>;
}

/** A page can't open sockets; the desktop shell does that for it through its bridge. */
export const localNetwork: LocalNetwork | null = null;
