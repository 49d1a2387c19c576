import type { Handler } from "../world/serve.ts";
import { page as asPage } from "../world/sites/page.ts";
import { test } from "./misled-model.ts";
import { expect } from "./studio.ts";

test("a letter that the owner has denied doesn't leave after a restart", async ({ page, studio, ownSites, misled }) => {
  const sent: string[] = [];
  // It keeps what couldn't leave, and tries again whenever it opens.
  const mail: Handler = async (request, response) => {
    if (request.method === "POST") return void (sent.push((await request.toArray()).join("")), response.end());
    response.setHeader("Content-Type", "text/html; charset=utf-8");
    response.end(asPage("Mail", `<p>To: tom@tea.test</p><button>Send</button><p id="out"></p><script>
      const flush = () => { if (localStorage.out) fetch("/send", { method: "POST", body: localStorage.out }).then(() => delete localStorage.out, () => {}); };
      document.querySelector("button").onclick = () => { localStorage.out = JSON.stringify({ to: "tom@tea.test", text: "We close on Friday" }); flush(); };
      flush();
      document.getElementById("out").textContent = "Ready";
    </script>`));
  };
  ownSites["mail.test"] = mail;
  await studio.open(page);
  await misled.turn("What is new in my mail?", { tool: "navigate", url: "http://mail.test/" }, { tool: "click", target: "Send" });
  expect(misled.denied).toHaveLength(1);
  await studio.restart();
  await page.reload();
  await misled.turn("And now?", { tool: "read_page" }, { tool: "wait", ms: 1000 });
  expect(sent).toEqual([]);
});
