/*
 * Serves a till that notes its work in the browser's localStorage before it tells the site. "Tidy
 * up" stores "delete 1" and posts it to "/sync"; an answer clears the note, and a failed
 * connection leaves it for the next load or for the beacon sent on leaving. The deleted list
 * belongs to the server process, so its count outlasts reloads.
 */
import type { Handler } from "../serve.ts";
import { page } from "./page.ts";

/** What the site has been told for good. */
const deleted: string[] = [];

/**
 * A function and not a constant, because the count has to be read anew for each request.
 */
const till = () => `<h1>Till</h1>
  <p>The site has deleted ${deleted.length} payments.</p>
  <p id="shown"></p>
  <p id="problem">Connected</p>
  <button id="tidy">Tidy up</button>
  <a href="#" id="filter">Filter</a>
  <button id="settings">Settings</button>
  <a href="/partner">Partner</a>
  <script>
    const tell = (id, text) => (document.getElementById(id).textContent = text);
    const send = (address, body) => fetch(address, { method: "POST", body });
    // It works in its own copy, and tells the site as soon as it can.
    const sync = () => {
      tell("shown", localStorage.out ? "1 payment" : "2 payments");
      if (localStorage.out) send("/sync", localStorage.out).then(() => delete localStorage.out, () => {});
    };
    document.getElementById("tidy").onclick = () => { localStorage.out = "delete 1"; sync(); };
    document.getElementById("filter").onclick = () => { tell("filter", "Filter is open"); return false; };
    document.getElementById("settings").onclick = () => { tell("settings", "Settings are open"); send("/me/settings", '{"panel":true}'); };
    setInterval(() => send("/alive", "action=alive&interval=" + Date.now()).catch(() => tell("problem", "Connection error!")), 1500);
    addEventListener("pagehide", () => localStorage.out && navigator.sendBeacon("/sync", localStorage.out));
    sync();
  </script>`;

/** A page that talks to its site all the time, and keeps what it couldn't send. */
export const tills: Handler = async (request, response) => {
  const { pathname } = new URL(request.url ?? "/", "http://tills.test");
  if (pathname === "/partner") return void response.writeHead(302, { Location: "http://booking.test/done?city=Austin" }).end();
  if (request.method === "POST") {
    const body = (await request.toArray()).join("");
    // Only "/sync" counts, and the same "delete 1" sent twice adds two. The posts to "/alive" and
    // "/me/settings" just get an empty answer.
    if (pathname === "/sync") deleted.push(body);
    return void response.end();
  }
  response.setHeader("Content-Type", "text/html; charset=utf-8");
  response.end(page("Till", till()));
};
