import type { DevToolsSession } from "./page-session.ts";

/**
 * To be called for a worker before it begins. Neither a request nor a socket that a gate could hold leaves by these, and sites do without them: many
 * a browser has none.
 */
export function shutSideDoors(worker: DevToolsSession): void {
  worker.send("Runtime.evaluate", { expression: "delete globalThis.WebTransport; delete globalThis.ServiceWorkerRegistration?.prototype.backgroundFetch; delete globalThis.RTCDataChannel?.prototype.send" }).catch(() => {});
}
