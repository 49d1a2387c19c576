/*
 * Checks what the service worker keeps for a phone, and that nothing of it stays beside the host
 * itself. The first flow pairs a phone, waits for its worker, closes it, kills the host and starts
 * the phone again from the same profile. The second puts a worker and a foreign cache into the
 * host's own page and looks at what a reload leaves of them.
 */
import { chromium, type BrowserContext } from "@playwright/test";
import { mkdtempSync, rmSync } from "node:fs";
import { hostname, tmpdir } from "node:os";
import { join } from "node:path";
import { doorPort } from "../../src/common/fleet/door-protocol.ts";
import { chromiumForTests } from "../world/chromium-for-tests.ts";
import { composer } from "./chat-screen.ts";
import { expect, test as studioTest } from "./studio.ts";

const name = `${hostname().toLowerCase()}.local`;
const address = `http://${name}:${doorPort}`;

/** A phone that holds the door's address for secure, as it would behind a tunnel. Each start has what the one before has kept. */
const test = studioTest.extend<{ startPhone: () => Promise<BrowserContext> }>({
  startPhone: async ({ studio }, provide) => {
    const profile = mkdtempSync(join(tmpdir(), "phone-"));
    const started: BrowserContext[] = [];
    await provide(async () => {
      // Browsers allow service workers only on secure origins, and plain http under a .local name
      // isn't one, so a flag names this origin as an exception. The resolver rule leads the name
      // to the studio's door without a lookup in the network.
      const phone = await chromium.launchPersistentContext(profile, {
        executablePath: chromiumForTests(), viewport: { width: 390, height: 844 },
        args: [`--host-resolver-rules=MAP ${name} ${studio.doorAddress}`, `--unsafely-treat-insecure-origin-as-secure=${address}`],
      });
      started.push(phone);
      return phone;
    });
    // The browsers must be closed before their profile is deleted, as they write to it while they
    // run.
    await Promise.all(started.map((phone) => phone.close()));
    rmSync(profile, { recursive: true, force: true });
  },
});

test("the installed app opens without its computer", async ({ page, studio, startPhone }) => {
  await studio.open(page);
  await page.getByRole("button", { name: "Settings" }).click();
  await page.getByRole("tab", { name: "Devices" }).click();
  await page.getByRole("button", { name: "Connect a device" }).click();
  const code = await page.getByText(/^\d{3} \d{3}$/).innerText();

  const phone = await startPhone();
  const first = await phone.newPage();
  await first.goto(`${address}/pair`);
  await first.getByRole("textbox", { name: "Code" }).fill(code);
  await first.getByRole("button", { name: "Connect" }).click();
  await expect(composer(first)).toBeVisible();
  // Waits until a worker is active. Closed earlier, the phone might have nothing to open with
  // later.
  await first.evaluate(() => navigator.serviceWorker.ready);
  await first.getByRole("button", { name: "Settings" }).click();
  await first.getByRole("tab", { name: "Devices" }).click();
  await expect(first.getByRole("button", { name: "Install as an app" })).toBeVisible();
  // A profile serves one running browser at a time, so this one has to end before the next start.
  await phone.close();

  await studio.restart("SIGKILL", async () => {
    const later = await (await startPhone()).newPage();
    await later.goto(address);
    await expect(composer(later)).toBeVisible();

    // Browsers throw away what they have kept when they need the place.
    await (await later.context().newCDPSession(later)).send("Network.clearBrowserCache");
    await later.reload();
    // Even with the HTTP cache emptied and no host, the reload must bring up the studio's own
    // message and not the browser's error page.
    await expect(later.getByText("The studio hasn't started")).toBeVisible();
  });
});

test("beside its own host no old shell stands in the way, and what others have kept stays", async ({ page, studio }) => {
  await studio.open(page);
  await page.evaluate(async () => {
    await navigator.serviceWorker.register("/sw.js");
    await navigator.serviceWorker.ready;
    await caches.open("voices");
  });
  // Makes sure that there is something to clear away, or the check after the reload would prove
  // nothing.
  expect(await page.evaluate(() => caches.keys())).toContain("daravor-pwa-v1");
  await page.reload();
  // The clearing goes on after the page has loaded, so this asks until only "voices" and no worker
  // is left.
  await expect.poll(() => page.evaluate(async () => [await caches.keys(), (await navigator.serviceWorker.getRegistrations()).length])).toEqual([["voices"], 0]);
});
