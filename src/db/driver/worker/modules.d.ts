declare module '@journeyapps/wa-sqlite/src/examples/AccessHandlePoolVFS.js' {
  export class AccessHandlePoolVFS {
    readonly name: string;
    constructor(directory: string, module: object);
    isReady(): Promise<boolean>;
    getSize(): number;
    getCapacity(): number;
    addCapacity(count: number): Promise<number>;
    jRead(file: number, data: Uint8Array, offset: number): number;
    jWrite(file: number, data: Uint8Array, offset: number): number;
    jTruncate(file: number, size: number): number;
    jSync(file: number, flags: number): number;
    jFileSize(file: number, size: DataView): number;
    jClose(file: number): number;
    jDelete(name: string, syncDirectory: number): number;
    jDeviceCharacteristics(file: number): number;
  }
}

/** Only workers have this, so the types of the page lack it. */
interface FileSystemFileHandle {
  createSyncAccessHandle(): Promise<{ close(): void }>;
}

/** The address that the bundler gives the file. */
declare module '*.wasm' {
  const url: string;
  export default url;
}
