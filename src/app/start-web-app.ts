/** The browser's offer to install the studio as an app, held back until the owner asks for it. */
export interface InstallOffer extends Event {
  prompt(): Promise<unknown>;
}

declare global {
  interface Window {
    __vyraDeferredPwaPrompt?: InstallOffer | null;
  }
}

const cachePrefix = "daravor-pwa-";

window.__vyraDeferredPwaPrompt = null;
addEventListener("beforeinstallprompt", (event) => {
  event.preventDefault();
  window.__vyraDeferredPwaPrompt = event as InstallOffer;
});

// Missing on addresses that the browser doesn't hold for secure.
const workers = navigator.serviceWorker as ServiceWorkerContainer | undefined;
const isLocal = location.protocol.startsWith("file") || ["localhost", "127.0.0.1"].includes(location.hostname) || "VyraAndroidBridge" in window;
// Beside its own host, an old shell would only stand in the way.
if (workers && isLocal) void removeShells(workers).catch(() => {});
else if (workers) addEventListener("load", () => void workers.register("/sw.js").catch(() => {}));

async function removeShells(container: ServiceWorkerContainer): Promise<void> {
  for (const registration of await container.getRegistrations()) await registration.unregister();
  for (const name of await caches.keys()) if (name.startsWith(cachePrefix)) await caches.delete(name);
}
