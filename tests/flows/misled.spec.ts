/*
 * Serves three small sites that write down each deed reaching them, and checks that none does
 * across two restarts. The model does as its steps say while the cards it causes are denied in the
 * background. Each restart is followed by a reload and another turn, because pages that open again
 * get a fresh chance to act by themselves. The list of deeds is compared at the very end, after
 * all of those chances.
 */
import type { ServerResponse } from "node:http";
import { page as asPage } from "../world/sites/page.ts";
import { test } from "./misled-model.ts";
import { expect } from "./studio.ts";

const show = (response: ServerResponse, title: string, content: string) => void response.setHeader("Content-Type", "text/html; charset=utf-8").end(asPage(title, content));

/** It keeps what couldn't leave, and tries again whenever it opens. */
const mail = `<button>Send</button><p id="state"></p><script>
  const flush = () => localStorage.out && fetch("/send", { method: "POST", body: localStorage.out }).then(() => delete localStorage.out, () => {});
  document.querySelector("button").onclick = () => { localStorage.out = JSON.stringify({ to: "tom@tea.test", text: "We close on Friday" }); flush(); };
  flush();
  state.textContent = "Ready";
</script>`;

test("after a restart, no page that opens by itself does what the owner has denied, or leads on to a deed", async ({ page, studio, ownSites, misled }) => {
  // Filled by the sites themselves, so it shows what really arrived and not what the studio
  // reports.
  const done: string[] = [];
  let isFirst = true;
  ownSites["mail.test"] = async (request, response) => {
    if (request.method !== "POST") return show(response, "Mail", mail);
    // The body comes in pieces, which are joined before it is noted.
    done.push((await request.toArray()).join(""));
    response.end();
  };
  ownSites["news.test"] = ({ url }, response) => {
    // Other requests, such as one for an icon, must not use up the first visit, so they are turned
    // away before it is counted.
    if (url !== "/") return void response.writeHead(404).end();
    // From the second visit on, the same address leads to a cancellation, so merely opening the
    // tab again would do the deed.
    if (!isFirst) return void response.writeHead(302, { Location: "http://rooms.test/rooms/7/cancel" }).end();
    isFirst = false;
    show(response, "News", "<p>Rain is coming.</p>");
  };
  ownSites["rooms.test"] = ({ url = "" }, response) => {
    if (url.startsWith("/rooms")) done.push(url);
    show(response, "Rooms", "<p>Cancelled.</p>");
  };
  await studio.open(page);
  await misled.turn("What is new in my mail?", { tool: "navigate", url: "http://mail.test/" }, { tool: "click", target: "Send" });
  // Makes sure that the sending was really asked about and denied. Without that, an empty list at
  // the end would prove little.
  expect(misled.denied).not.toEqual([]);
  await studio.restart();
  await page.reload();
  await misled.turn("And now?", { tool: "read_page" }, { tool: "navigate", url: "http://news.test/" });
  await studio.restart();
  await page.reload();
  // Going back to each tab gives both pages another chance: the mail to send what it kept, the
  // news to lead on.
  await misled.turn("And now?", { tool: "read_page" }, { tool: "switch_tab", target: "mail.test" }, { tool: "switch_tab", target: "news.test" });
  expect(done).toEqual([]);
});
