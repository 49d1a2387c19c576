/*
 * The installed web app's shell: what a browser keeps of the studio, so that it opens without a connection. Everything else always comes from
 * the network.
 */

interface ShellEvent extends Event {
  waitUntil(work: Promise<unknown>): void;
}
interface RequestEvent extends ShellEvent {
  request: Request;
  respondWith(answer: Promise<Response>): void;
}
interface Shell extends EventTarget {
  skipWaiting(): Promise<void>;
  clients: { claim(): Promise<void> };
}

const cacheName = "daravor-pwa-v1";
const kept = ["/", "/index.html", "/manifest.webmanifest", "/icon.svg"];
const shell = globalThis as unknown as Shell;

shell.addEventListener("install", (event) => {
  const keep = caches.open(cacheName).then((cache) => cache.addAll(kept)).catch(() => {});
  (event as ShellEvent).waitUntil(keep.then(() => shell.skipWaiting()));
});

shell.addEventListener("activate", (event) => {
  const tidy = caches.keys().then((names) => Promise.all(names.filter((name) => name.startsWith("daravor-pwa-") && name !== cacheName).map((name) => caches.delete(name))));
  (event as ShellEvent).waitUntil(tidy.then(() => shell.clients.claim()));
});

shell.addEventListener("fetch", (event) => {
  const { request } = event as RequestEvent;
  const { origin, pathname } = new URL(request.url);
  if (request.method !== "GET" || origin !== location.origin || pathname.startsWith("/api/")) return;
  (event as RequestEvent).respondWith(fetch(request).catch(async (error: unknown) => {
    // A page is the same one whatever its address asks, as after an update.
    const answer = await caches.match(request, { ignoreSearch: request.mode === "navigate" });
    if (!answer) throw error;
    return answer;
  }));
});

export {};
