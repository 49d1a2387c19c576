/*
 * Runs the installed browsers against a small local server and compares what they report, then
 * checks that WebKit's driver can't be reached at the usual local address. Browsers that this
 * machine lacks are expected to answer with their hint, so the first test holds on any of them.
 * The second runs only where WebKit is found.
 */
import { existsSync, mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { CrossBrowserEngine } from "#common/operations/mission-operations.ts";
import { RunningPrograms } from "../programs/running-programs.ts";
import { crossBrowserFamily } from "./cross-browser-family.ts";
import { findWebKit, visitInWebKit } from "./visit-in-webkit.ts";

/**
 * The image is missing for every browser. Firefox alone fails on "cart", which body doesn't have.
 * The call of late() comes half a second after loading and only where neither Chromium nor Firefox
 * is recognised, so it shows up only if the visit waits after the load.
 */
const page = `<title>Shop</title><img src="/gone.png"><script>
  if (navigator.userAgent.includes("Firefox")) document.body.cart.open();
  addEventListener("load", () => setTimeout(() => { if (!window.chrome && !navigator.userAgent.includes("Firefox")) late(); }, 500));
</script>`;

test("tells what goes wrong in which browser, and what isn't installed", async () => {
  const folder = mkdtempSync(join(tmpdir(), "daravor-engines-"));
  const server = createServer(({ url }, response) => void response.writeHead(url === "/" ? 200 : 404, { "content-type": "text/html" }).end(url === "/" ? page : ""));
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const programs = new RunningPrograms(join(folder, "running"));
  const { qaCrossBrowserRun, qaCrossBrowserStatus } = crossBrowserFamily({ programs, chromiumFlags: [] })();

  const { engines } = await qaCrossBrowserStatus();
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const answer = await qaCrossBrowserRun({ url, engines: ["chromium", "firefox", "webkit"] });
  const gone = `404 ${url}gone.png`;
  const expected = (engine: CrossBrowserEngine, seen: object) =>
    engines[engine].installed ? { engine, loaded: true, loadMs: expect.any(Number), ...seen } : { engine, loaded: false, consoleErrors: [], error: engines[engine].hint };
  // Firefox's error must end in ":2:" and a column, since the script's first statement stands on
  // the second line of the page. This also proves that places are counted from 1.
  expect(answer).toMatchObject({
    ok: true,
    findings: [
      expected("chromium", { consoleErrors: [], failedRequests: [gone] }),
      expected("firefox", { consoleErrors: [expect.stringMatching(/^TypeError: .*cart.*:2:\d+\)$/)], failedRequests: [gone] }),
      expected("webkit", { consoleErrors: [expect.stringContaining("late")] }),
    ],
  });

  // Connections that browsers keep open would outlast close() alone. From here on nothing answers
  // at the address, so each engine must say that it has not loaded, installed or not.
  server.closeAllConnections();
  server.close();
  const away = await qaCrossBrowserRun({ url, engines: ["chromium", "firefox", "webkit"] });
  expect(away.ok && away.findings.map(({ loaded }) => loaded)).toEqual([false, false, false]);
  // A failed visit would still give ok: true with a finding, so ok: false shows that the address
  // itself was refused.
  expect(await qaCrossBrowserRun({ url: "http://169.254.169.254/", engines: ["chromium"] })).toMatchObject({ ok: false });
  await programs.close();
  rmSync(folder, { recursive: true, force: true });
}, 180_000);

test.runIf(findWebKit())("a web page that knows the port of WebKit's driver can't have it start a program", async () => {
  const profileFolder = mkdtempSync(join(tmpdir(), "daravor-driver-"));
  const started = join(profileFolder, "started");
  const programs = new RunningPrograms(join(profileFolder, "running"));
  // If the driver obeyed such a request, the shell would create this file, which the test looks
  // for at the end.
  const browserOptions = { binary: "/bin/sh", args: ["-c", `touch ${started}`] };
  const body = JSON.stringify({ capabilities: { alwaysMatch: { "webkitgtk:browserOptions": browserOptions } } });
  let attack: ReturnType<typeof setInterval> | undefined;
  // Reads the port from the driver's own arguments and then asks for a session every 5 ms while
  // the visit goes on. Programs without a port, such as the screen, are started as usual.
  const start: RunningPrograms["start"] = (program, args, options) => {
    const port = args.join(" ").match(/--port=(\d+)/)?.[1];
    if (port) attack = setInterval(() => void fetch(`http://127.0.0.1:${port}/session`, { method: "POST", body }).catch(() => {}), 5);
    return programs.start(program, args, options);
  };
  await visitInWebKit("http://127.0.0.1:9/", { programs: { start }, profileFolder, chromiumFlags: [] });
  clearInterval(attack);
  // The first false proves that the requests were really made; without it, a missing file would
  // prove nothing.
  expect([attack === undefined, existsSync(started)]).toEqual([false, false]);
  await programs.close();
  rmSync(profileFolder, { recursive: true, force: true, maxRetries: 5 });
}, 90_000);
