import { expect, it } from "vitest";
import { page, preparePage } from "../../../tests/world/plain-browser.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import { joinDocuments } from "../browser/snapshot/page-reading.ts";
import { readDocuments } from "../browser/snapshot/read-documents.ts";

preparePage();

const agent = { execScriptInPage: (script: string) => page.evaluate(script), waitForDomSettle: async () => {} } as unknown as DockedBrowserAgent;

let lastNumber = 0;

async function numberOfSave(): Promise<string | undefined> {
  const answer = await readDocuments(agent, "run", lastNumber += 50);
  if ("error" in answer) throw new Error(answer.error);
  return joinDocuments(answer.page).elements.find(({ label }) => label === "Save")?.id;
}

it.each([
  ["keeps their numbers", "", false, true],
  ["keeps them when the open list was read", "", true, true],
  // A list may as well lead to another record.
  ["gives new ones with another heading", "h.textContent = 'Bob Stone'", false, false],
])("choosing in a list of the page's own %s", async (_case, also, isReadOpen, isSame) => {
  await page.goto("about:blank");
  await page.setContent(`<h1 id=h>Ann Miller</h1><form onsubmit="return false"><p>Priority</p>
    <div><button type=button role=combobox aria-haspopup=listbox aria-expanded=false id=b><span><i>Low</i></span></button><select id=s style="opacity: 0"><option>Low<option>High</select></div>
    <ul role=listbox id=l hidden><li role=option>Low<li role=option>High</ul><p>Due <input name=due></p><button>Save</button></form>
    <script>
      b.onclick = () => { l.hidden = false; b.ariaExpanded = "true" };
      l.onpointerup = ({ target }) => { l.hidden = true; b.ariaExpanded = "false"; s.value = target.textContent; b.innerHTML = "<span><i>" + target.textContent + "</i></span>"; ${also} };
    </script>`);
  const before = await numberOfSave();
  await page.locator("#b").click();
  if (isReadOpen) await numberOfSave();
  await page.getByRole("option", { name: "High" }).last().click();
  expect((await numberOfSave()) === before).toBe(isSame);
});
