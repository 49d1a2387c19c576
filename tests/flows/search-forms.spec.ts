import { expect, test } from "@playwright/test";
import { readPressed, type Press, type PressedElement } from "../../src/agent/browser/actions/read-pressed.ts";
import { equipPage } from "../../src/agent/browser/snapshot/page-scripts/equip-page.ts";

const company = "<input name=company>";
const town = "<select name=town><option>Kiel</select>";

const forms: [way: string, fields: string, button: string, use: PressedElement["use"]][] = [
  ["post action=/companies", company + town, "Search", "search"], ["post", company, "Suchen", "search"], ["get", company + town, "Buscar", "search"],
  ["get", company + town, "Book", "form"], ["post", company, "Send", "form"], ["post", company, "Save search", "form"], ["post", company, "Search and book", "form"],
  ["post action=http://bank.test/transfer", company, "Search", "form"],
  ["post", `${company}<textarea name=text></textarea>`, "Search", "form"], ["post", `${company}<input type=email name=me>`, "Search", "form"], ["post", `${company}<input name=phone>`, "Find", "form"],
];

test("a form that posts is a search only where all of it asks for what is found", async ({ page }) => {
  await page.route("**", (route) => route.fulfill({ contentType: "text/html", body: "<!doctype html>" }));
  await page.goto("http://register.test/");
  const useOf = async (press: Press, selector: string) => {
    await page.evaluate(`(${equipPage.toString()})(); daravorTarget = document.querySelector("${selector}")`);
    return (await page.evaluate<PressedElement>(`(${readPressed.toString()})("${press}", "")`)).use;
  };
  for (const [way, fields, button, use] of forms) {
    await page.setContent(`<form method=${way}>${fields}<button>${button}</button><button type=button>Delete all</button></form>`);
    expect([way, fields, button, await useOf("click", "button"), await useOf("fill", "input")]).toEqual([way, fields, button, use, use]);
    if (way.startsWith("post")) expect(await useOf("click", "[type=button]")).toBe("form");
  }
});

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

test("tells what stands in a form, without its secrets, and whether somebody is signed in", async ({ page }) => {
  await page.route("**", (route) => route.fulfill({ contentType: "text/html", body: "<!doctype html>" }));
  await page.goto("http://stock.test/");
  const read = async (press: Press, selector: string) => {
    await page.evaluate(`(${equipPage.toString()})(); daravorTarget = document.querySelector("${selector}")`);
    return page.evaluate<PressedElement>(`(${readPressed.toString()})("${press}", "")`);
  };
  await page.setContent(`<header><button>EN</button></header><form><label>Town <select><option value=1>Porto</select></label><label>Note <input value=Quiet></label>
    <label><input type=checkbox checked> In stock</label><label><input type=checkbox> New</label><input type=password value=sesame><button>Filter</button></form>`);
  const { entries, isSignedIn } = (await read("click", "form button")).surroundings;
  expect([entries.split("\n"), isSignedIn]).toEqual([["Town: Porto", "Note: Quiet", "In stock"], false]);

  // A list that the page draws itself is gone once something was chosen.
  await page.setContent("<main><div role=combobox>Porto</div><div role=option>Porto</div><button>Filter</button></main>");
  expect((await read("click", "main button")).surroundings.isFilledIn).toBe(false);
  await read("click", "[role=option]");
  await page.evaluate("document.querySelector('[role=option]').remove()");
  expect((await read("click", "main button")).surroundings.isFilledIn).toBe(true);

  const ask = "<form method=post action=/messages><input name=text><button>Search</button></form>";
  for (const door of ["<details><a href=/users/sign_out>Kirjaudu ulos</a></details>", "<header><button>MV</button></header>"]) {
    await page.setContent(door + ask);
    expect(await read("click", "form button")).toMatchObject({ use: "form", surroundings: { isSignedIn: true } });
  }
  await page.setContent(`<header><button>MV</button><a href=/login>Log in</a></header>${ask}`);
  expect(await read("click", "form button")).toMatchObject({ use: "search", surroundings: { isSignedIn: false } });
});
