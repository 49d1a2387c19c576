import { expect, it } from "vitest";
import { page, preparePage } from "../../../tests/world/plain-browser.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import { joinDocuments } from "../browser/snapshot/page-reading.ts";
import { readDocuments } from "../browser/snapshot/read-documents.ts";

preparePage();

const agent = { execScriptInPage: (script: string) => page.evaluate(script), waitForDomSettle: async () => {} } as unknown as DockedBrowserAgent;

let lastNumber = 0;

async function numberOf(name = "Save"): Promise<string | undefined> {
  const answer = await readDocuments(agent, "run", lastNumber += 50);
  if ("error" in answer) throw new Error(answer.error);
  return joinDocuments(answer.page).elements.find(({ label }) => label === name)?.id;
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
  const before = await numberOf();
  await page.locator("#b").click();
  if (isReadOpen) await numberOf();
  await page.getByRole("option", { name: "High" }).last().click();
  expect((await numberOf()) === before).toBe(isSame);
});

it.each([
  ["only adds to a line of the form", "chosen.textContent += ', ' + target.textContent", true],
  ["shows somebody else", "chosen.textContent = target.textContent", false],
])("knows the form again after a choice that %s", async (_case, shows, isSame) => {
  await page.goto("about:blank");
  await page.setContent(`<form onsubmit="return false"><label>Who <input role=combobox></label><ul role=listbox><li role=option>Bob Stone</ul>
    <p>Staff: <span id=chosen>Ann Miller</span></p><button>Save</button></form><script>document.querySelector("ul").onclick = ({ target }) => { ${shows} }</script>`);
  const before = await numberOf();
  await page.getByRole("option").click();
  expect((await numberOf()) === before).toBe(isSame);
});

it("tells a form's button from one in the lists that open over it", async () => {
  await page.goto("about:blank");
  await page.setContent(`<form onsubmit="return false"><label>Customer <input role=combobox aria-haspopup=dialog aria-controls=l></label>
    <label>Bike <input role=combobox aria-haspopup=dialog aria-controls=l></label><button>Save</button></form><div id=l></div>
    <script>
      const show = (field, entries) => { l.innerHTML = entries.map((entry) => "<p>" + entry + "</p>").join(""); field.ariaExpanded = entries.length > 0 };
      const [customer, bike] = document.querySelectorAll("input");
    </script>`);
  const numbers: { save?: string; call?: string }[] = [];
  for (const script of ["show(customer, ['Ann Miller', '<button>Call</button>'])", "show(customer, [])", "show(bike, ['City Linden', '<button>Call</button>'])"]) {
    await page.evaluate(script);
    await page.locator("form").click({ position: { x: 1, y: 1 } });
    numbers.push({ save: await numberOf(), call: await numberOf("Call") });
  }
  expect(new Set(numbers.map(({ save }) => save)).size).toBe(1);
  expect(numbers[2]?.call).not.toBe(numbers[0]?.call);
});
