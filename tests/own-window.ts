import { BroadcastChannel } from "node:worker_threads";
import { afterAll, vi } from "vitest";

// Test files share a process, one after the other, but each has a world of its own: this makes it whole.

const file = crypto.randomUUID();

/** Nobody hears what is left of the files before. */
class OwnChannel extends BroadcastChannel {
  constructor(name: string) {
    super(`${file} ${name}`);
  }
}

/** The page's blobs come from outside, and don't know an ArrayBuffer of this world. */
const OwnBlob = new Proxy(Blob, {
  construct: (Kind, [parts = [], options]: ConstructorParameters<typeof Blob>, made) =>
    Reflect.construct(Kind, [parts.map((part) => (part instanceof ArrayBuffer ? new Uint8Array(part) : part)), options], made),
});

for (const [name, value] of Object.entries({ BroadcastChannel: OwnChannel, Blob: OwnBlob })) {
  Object.defineProperty(globalThis, name, { value, configurable: true, writable: true });
}
afterAll(() => void vi.unstubAllEnvs());
