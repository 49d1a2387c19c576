import { expect, test } from "@playwright/test";
import { readPressed, type Press, type PressedElement } from "../../src/agent/browser/actions/read-pressed.ts";
import { equipPage } from "../../src/agent/browser/snapshot/page-scripts/equip-page.ts";

test("a form counts as filled in once the agent has filled in something that it shows", async ({ page }) => {
  await page.route("**", (route) => route.fulfill({ contentType: "text/html", body: "<!doctype html>" }));
  await page.goto("http://plans.test/");
  await page.setContent(`<form><input name=town value=Kiel><label><input type=radio name=size><span>Small</span></label><button>Next</button></form>
    <div><p><select><option>Kiel</select></p><button>Show</button></div> <form><input hidden><button>Go</button></form>`);
  const isFilledIn = async (press: Press, selector: string) => {
    await page.evaluate(`(${equipPage.toString()})(); daravorTarget = document.querySelector("${selector}")`);
    return (await page.evaluate<PressedElement>(`(${readPressed.toString()})("${press}", "")`)).surroundings.isFilledIn;
  };
  expect([await isFilledIn("click", "form button"), await isFilledIn("click", "div button")]).toEqual([false, false]);
  await isFilledIn("click", "span");
  await isFilledIn("choose", "select");
  await isFilledIn("fill", "[hidden]");
  expect([await isFilledIn("click", "form button"), await isFilledIn("click", "div button"), await isFilledIn("click", "div + form button")]).toEqual([true, true, false]);
});

test("tells what stands in a form, without its secrets", async ({ page }) => {
  await page.route("**", (route) => route.fulfill({ contentType: "text/html", body: "<!doctype html>" }));
  await page.goto("http://stock.test/");
  const read = async (press: Press, selector: string) => {
    await page.evaluate(`(${equipPage.toString()})(); daravorTarget = document.querySelector("${selector}")`);
    return page.evaluate<PressedElement>(`(${readPressed.toString()})("${press}", "")`);
  };
  await page.setContent(`<header><button>EN</button></header><form><label>Town <select><option value=1>Porto</select></label><label>Note <input value=Quiet></label>
    <label><input type=checkbox checked> In stock</label><label><input type=checkbox> New</label><input type=password value=sesame><button>Filter</button></form>`);
  const { entries } = (await read("click", "form button")).surroundings;
  expect(entries.split("\n")).toEqual(["Town: Porto", "Note: Quiet", "In stock"]);

  // A list that the page draws itself is gone once something was chosen.
  await page.setContent("<main><div role=combobox>Porto</div><div role=option>Porto</div><button>Filter</button></main>");
  expect((await read("click", "main button")).surroundings.isFilledIn).toBe(false);
  await read("click", "[role=option]");
  await page.evaluate("document.querySelector('[role=option]').remove()");
  expect((await read("click", "main button")).surroundings.isFilledIn).toBe(true);
});
