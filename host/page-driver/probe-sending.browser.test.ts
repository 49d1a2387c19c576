/*
 * Starts a real Chromium against a small local server and prints which requests the DevTools
 * `Fetch` domain pauses and which reach the server. The first part listens on the page's session
 * alone, once with the service worker in use and once bypassed; the second gives pages and service
 * workers sessions of their own. Event handlers fill `paused` and `got`, and printing empties
 * both, so one round's entries don't run into the next. Nothing is asserted: the console output is
 * the result.
 */
import { mkdtempSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { test } from "vitest";
import { BrowserProcess } from "../browser/browser-process.ts";
import { findChromium } from "../browser/find-chromium.ts";

test("probe", async () => {
  const got: string[] = [];
  const server = createServer((request, response) => {
    // Plain loads are left out: GET `/w.js` isn't noted, but POST `/from-worker` and GET
    // `/img-deed` are.
    if (request.method !== "GET" || request.url?.includes("deed")) got.push(`${request.method} ${request.url}`);
    // Takes control without waiting for a new load, and fetches the page's requests anew from
    // within the worker. A message makes it send a POST of its own.
    if (request.url === "/sw.js") return void response.setHeader("content-type", "text/javascript").end("self.oninstall=()=>self.skipWaiting();self.onactivate=(e)=>e.waitUntil(self.clients.claim());self.onfetch=(e)=>e.respondWith(fetch(e.request));self.onmessage=()=>fetch('/from-sw-message',{method:'POST'})");
    if (request.url === "/w.js") return void response.setHeader("content-type", "text/javascript").end("fetch('/from-worker',{method:'POST'})");
    // The ids become globals in the page, which is how the scripts below reach `f` and `g`. `f`
    // posts into a new tab, `g` into the frame.
    response.setHeader("content-type", "text/html").end("<!doctype html><title>x</title><form id=f method=post action=/blank target=_blank><button>go</button></form><iframe name=inner></iframe><form id=g method=post action=/in-frame target=inner></form>");
  });
  // Port 0 lets the system pick a free one, so the port is known only once the server listens.
  await new Promise<void>((r) => server.listen(0, "127.0.0.1", r));
  const port = (server.address() as AddressInfo).port;
  const browser = new BrowserProcess({ executable: findChromium()!, profileFolder: mkdtempSync(join(tmpdir(), "probe-")), extraFlags: [] });
  const { targetId } = await browser.browser.send("Target.createTarget", { url: `http://127.0.0.1:${port}/` });
  const { sessionId } = await browser.browser.send("Target.attachToTarget", { targetId, flatten: true });
  const s = browser.pipe.session(sessionId);
  const paused: string[] = [];
  s.on("Fetch.requestPaused", (p) => { paused.push(`${p.resourceType} ${p.request.method} ${new URL(p.request.url).pathname}`);
    // A paused request hangs until it is answered. Plain GETs go on; the others are aborted here,
    // so those that still show up in `got` got past this handler.
    void s.send(p.request.method === "GET" && !p.request.url.includes("deed") ? "Fetch.continueRequest" : "Fetch.failRequest", { requestId: p.requestId, errorReason: "Aborted" } as never).catch(() => {}); });
  // Without a user gesture the popup blocker could stop the tab that `f` opens.
  const run = (expression: string) => s.send("Runtime.evaluate", { expression, awaitPromise: true, userGesture: true });
  await run("navigator.serviceWorker.register('/sw.js').then(()=>navigator.serviceWorker.ready).then(()=>new Promise(r=>setTimeout(r,500)))");
  console.log(await run("navigator.serviceWorker.register('/sw.js').then(()=>'ok',String)")); await s.send('Page.reload'); await sleep(500);
  for (const bypass of [false, true]) {
    await s.send("Network.enable");
    await s.send("Network.setBypassServiceWorker", { bypass });
    await s.send("Fetch.enable", { patterns: [{ urlPattern: "*" }] });
    console.log("controlled", (await run("!!navigator.serviceWorker.controller")).result.value, "bypass", bypass);
    await run(`fetch('/xhr',{method:'POST'}).catch(()=>{}); navigator.sendBeacon('/beacon','x'); new Image().src='/img-deed'; new Worker('/w.js'); g.submit(); navigator.serviceWorker.controller?.postMessage(1);
      fetch('/keepalive',{method:'POST',keepalive:true}).catch(()=>{}); document.head.append(Object.assign(document.createElement('script'),{src:'/js-deed'})); document.head.append(Object.assign(document.createElement('link'),{rel:'prefetch',href:'/prefetch-deed'})); f.submit()`);
    // The sendings aren't awaited, so they get a fixed time to arrive.
    await sleep(1500);
    console.log("paused", paused.splice(0), "reached the server", got.splice(0));
  }
  // second: popups and workers by their own sessions
  browser.browser.on("Target.attachedToTarget", ({ sessionId: id, targetInfo }) => {
    const p = browser.pipe.session(id);
    console.log("attached", targetInfo.type, targetInfo.url);
    p.on("Fetch.requestPaused", (r) => { paused.push(`${targetInfo.type}: ${r.resourceType} ${r.request.method} ${new URL(r.request.url).pathname}`);
      void p.send("Fetch.failRequest", { requestId: r.requestId, errorReason: "Aborted" }).catch(() => {}); });
    void p.send("Fetch.enable", { patterns: [{ urlPattern: "*" }] }).catch((e) => console.log("no fetch", targetInfo.type, String(e)));
    // Comes after `Fetch.enable`, so that the target is still halted when pausing is asked for.
    void p.send("Runtime.runIfWaitingForDebugger").catch(() => {});
  });
  // The first matching filter entry decides, so the last one shuts out the remaining target types.
  await browser.browser.send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: "page" }, { type: "service_worker" }, { exclude: true }] });
  await run("f.submit(); navigator.serviceWorker.controller?.postMessage(1);");
  await sleep(1500);
  console.log("own sessions: paused", paused.splice(0), "reached the server", got.splice(0));
  await browser.close();
  server.close();
}, 60_000);
