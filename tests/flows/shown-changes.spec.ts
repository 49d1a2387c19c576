import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { send, waitForReply } from "./chat-screen.ts";
import { clickIn, runIn } from "./docked-view.ts";
import { openProject } from "./open-project.ts";
import { expectShown, showSection } from "./shown-pages.ts";
import { expect, replyWith, test } from "./studio-with-model.ts";

const pages = {
  "index.html": `<title>Tea</title><a href="prices.html">Prices</a>`,
  "prices.html": `<title>Prices</title><h1>A cup: 4 $</h1><input id="note">`,
  "notes.md": "Buy milk",
};
const server = `
  const { prices } = require("./prices.json");
  let visits = 0;
  const app = { get: (path, answer) => {} };
  app.get("/prices", () => {});
  require("node:http").createServer((request, response) => {
    require("node:fs").writeFileSync("visits.json", String(++visits));
    response.setHeader("content-type", "text/html");
    response.end("<h1>A cup: " + prices.cup + " $</h1><input id=note>");
  }).listen(0, function () { console.log("port " + this.address().port) }); // express`;

test.describe("whoever changes the app's files, its pages show it where they are open", () => {
  for (const [kind, files, priced] of [
    ["plain pages", pages, "prices.html"],
    ["Vite", { ...pages, "package.json": `{ "scripts": { "dev": "vite" }, "devDependencies": { "vite": "*" } }` }, "prices.html"],
    ["a server that reads its files once", { "package.json": `{ "scripts": { "dev": "node server.js" } }`, "server.js": server, "prices.json": `{ "prices": { "cup": "4" } }`, "notes.md": "" }, "prices.json"],
  ] as const) {
    test(kind, async ({ page, studio, model }) => {
      const folder = join(studio.projectsFolder, "tea");
      mkdirSync(folder, { recursive: true });
      for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text);
      if (kind === "Vite") symlinkSync(resolve("node_modules"), join(folder, "node_modules"), "junction");
      await studio.open(page);
      await openProject(page, folder);
      await showSection(page, "Prices");
      await expectShown(page, "A cup: 4 $");

      model.say(replyWith({ tool: "apply_surgical_edit", filePath: priced, searchBlock: "4", replaceBlock: "5" })).say("It costs 5 now.");
      await send(page, "A cup costs 5 $ now");
      await waitForReply(page, "It costs 5 now.");
      await expectShown(page, "A cup: 5 $");

      await page.getByRole("tab", { name: "Live page" }).click();
      await expectShown(page, "A cup: 5 $");
      model.say(replyWith({ tool: "run_local_script", command: `sed -i s/5/6/ ${priced}` })).say("It costs 6 now.");
      await send(page, `Run sed -i s/5/6/ ${priced}`);
      await waitForReply(page, "It costs 6 now.");
      await expectShown(page, "A cup: 6 $");

      const app = page.getByLabel("Your app", { exact: true });
      await clickIn(app, "#note");
      await page.keyboard.type("Half written");
      await page.waitForTimeout(1500);
      writeFileSync(join(folder, "notes.md"), "Buy tea");
      await page.waitForTimeout(2000);
      expect(await runIn(app, "document.getElementById('note').value")).toBe("Half written");
      writeFileSync(join(folder, priced), readFileSync(join(folder, priced), "utf8").replace("6", "7"));
      await expectShown(page, "A cup: 7 $");
      // One that was started anew may stand at another address, where the browser knows nothing of it.
      if (priced === "prices.html") expect(await runIn(app, "document.activeElement.value")).toBe("Half written");
    });
  }
});
