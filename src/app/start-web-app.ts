import { z } from "zod";
import type { InstallOffer } from "#platform/windows/install-offer.ts";

// The page's policy forbids it to make functions of texts. To try it all the same, and to report that, takes the browser a
// fifth of a new window's start.
z.config({ jitless: true });

const cachePrefix = "daravor-pwa-";

window.__vyraDeferredPwaPrompt = null;
addEventListener("beforeinstallprompt", (event) => {
  event.preventDefault();
  window.__vyraDeferredPwaPrompt = event as InstallOffer;
});
addEventListener("appinstalled", () => (window.__vyraDeferredPwaPrompt = null));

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
