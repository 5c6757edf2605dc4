/*
 * Provides the request and response objects of Expo's fetch on top of the network outside. Both
 * carry the same number, under which the network is asked to start, stream, read or cancel. Until
 * `start` has stored the answer's head, the response's getters read from `UNANSWERED`.
 */
import { SharedObject } from './expo-core';
import { later, outside } from './outside';

const { network } = outside;
let requests = 0;

const UNANSWERED: Awaited<ReturnType<typeof network.fetch>> = {
  status: -1,
  statusText: '',
  url: '',
  redirected: false,
  headers: [],
};

class NativeResponse extends SharedObject {
  id = 0;
  head = UNANSWERED;
  readonly bodyUsed = false;

  get _rawHeaders() {
    return this.head.headers;
  }
  get status() {
    return this.head.status;
  }
  get statusText() {
    return this.head.statusText;
  }
  get url() {
    return this.head.url;
  }
  get redirected() {
    return this.head.redirected;
  }
  startStreaming() {
    return later(() => network.stream(this.id));
  }
  cancelStreaming() {}
  async arrayBuffer() {
    return (await later(() => network.body(this.id))).buffer;
  }
  text() {
    return later(() => network.bodyText(this.id));
  }
}

class NativeRequest extends SharedObject {
  readonly id: number;

  constructor(readonly response: NativeResponse) {
    super();
    // Counted up before use, so the first request is 1, and 0 remains the mark of a response that
    // belongs to none.
    requests += 1;
    this.id = requests;
    response.id = this.id;
  }

  async start(url: string, init: Parameters<typeof network.fetch>[2], body: Uint8Array | null) {
    // If the fetch fails, the assignment doesn't happen: the caller gets the rejection and the
    // status stays -1.
    this.response.head = await later(() => network.fetch(this.id, url, init, body));
  }
  cancel = () => network.cancelFetch(this.id);
}

export const expoFetch = { NativeRequest, NativeResponse };
