import { expect, it } from "vitest";
import { page, preparePage } from "../../../../tests/world/plain-browser.ts";
import { callFunction } from "../call-function.ts";

preparePage();

const call = async (name: "keepToFirst" | "readMetInstead") => ((await callFunction((script) => page.evaluate(script), name, [])) as { value?: unknown }).value;

it.each([
  ["the menu that the first one has opened", `<div style="position:relative"><button onclick="m.hidden=0">Taxes</button><div id=m hidden style="position:absolute;inset:0"><button onclick="document.title='deleted'">Delete</button></div></div>`, "button", "Delete", ""],
  ["a row that is drawn anew", `<ul id=l><li>Taxes</ul><script>l.onclick = () => { l.innerHTML = "<li><b>Taxes</b>" }; l.onmouseup = ({ detail }) => { if (detail === 2) document.title = "opened" }</script>`, "li", "", "opened"],
  ["a button that has changed its name", `<button onclick="innerText = 'Pause'" ondblclick="document.title = 'opened'">Play</button>`, "button", "", "opened"],
  ["a cell that has become a field", `<table><td onclick="if (!this.firstElementChild) { this.innerHTML = '<input value=7 style=width:60px>' }" onmouseup="if (event.detail === 2) document.title = 'opened'">7 chairs</table>`, "td", "", "opened"],
])("the second click of a double click meets %s", async (_case, html, target, met, done) => {
  await page.setContent(html);
  await page.evaluate(`document.title = ""`);
  await call("keepToFirst");
  const { x = 0, y = 0 } = (await page.locator(target).first().boundingBox()) ?? {};
  await page.mouse.dblclick(x + 12, y + 10);
  expect([await call("readMetInstead"), await page.title()]).toEqual([met, done]);
});
