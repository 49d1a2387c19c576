/*
 * Runs the recorder and the section reader inside a browser page, with a thin view in place of the
 * webview. Requests to the shop are answered from the pages held here, so sending the form really
 * leads to another page. Clicks come from the browser's own input, since the recorder passes over
 * those that a script makes.
 */
import { beforeEach, expect, it } from "vitest";
import { page, preparePage } from "../../../../../tests/world/plain-browser.ts";
import type { LiveWebviewHandle } from "../LiveWebview.tsx";
import { recordSteps, stopRecording } from "./qa-recorder.ts";
import { readPageSections } from "./read-page-sections.ts";

preparePage();

/**
 * Only these two methods exist here, so tested code that calls another one fails.
 */
const view = { executeJavaScript: (code) => page.evaluate(code), getURL: () => page.url() } as Partial<LiveWebviewHandle> as LiveWebviewHandle;
/**
 * Keyed by path. The secret fields give themselves away in different ways: by autocomplete, by
 * type, by placeholder and by a length of one. The colours and the font size serve the last test.
 */
const pages: Partial<Record<string, string>> = {
  "/": `
    <style>body { margin: 0; background: oklch(0.278 0.033 256.848); font-size: 20px } header, main section { height: 80px; background: rgb(20, 40, 60) }</style>
    <header><h1>Tea shop</h1></header>
    <main><section aria-label="Order">
      <form action="/thanks">
        <label>Name <input name="name"></label>
        <label>Card number <input name="number" autocomplete="cc-number"></label>
        <input type="password" id="pin">
        <input id="proof" placeholder="Code from your phone"><input id="digit" maxlength="1">
        <label><input type="radio" name="size" value="small">Small</label><label><input type="radio" name="size" value="large">Large</label>
        <button>Order</button>
      </form>
    </section></main>`,
  "/thanks": "<p>Thank you</p><button>Again</button>",
};

beforeEach(async () => {
  // Routes pile up on a page that is used again, so those of the test before go first.
  await page.unrouteAll();
  await page.route("http://shop.test/**", (route) => route.fulfill({ contentType: "text/html", body: pages[new URL(route.request().url()).pathname] ?? "" }));
  await page.goto("http://shop.test/");
});

it("notes each thing the owner does once and in order, over a change of the page, and no secret", async () => {
  await recordSteps(view);
  // Makes an input event for each letter, of which only the last may stay in the list.
  await page.getByLabel("Name").pressSequentially("Ann");
  await page.getByLabel("Card number").fill("4111 1111");
  await page.locator("#pin").fill("1234");
  await page.locator("#proof").fill("5678");
  await page.locator("#digit").fill("9");
  // Hits the label, and the browser hands the click on to the radio button. Only the second may be
  // noted.
  await page.getByText("Large").click();
  // Enter sends the form, for which the browser also clicks its button; the list must show the key
  // and not that click.
  await page.getByLabel("Name").press("Enter");
  await page.waitForURL(/thanks/);
  // The new page has lost the listeners but not the session store, so the same list goes on.
  await recordSteps(view);
  await page.getByRole("button", { name: "Again" }).click();
  const steps = (await stopRecording(view)).map(({ action, selector, value, url, isSecret }) => [action, url ?? selector, isSecret ? "secret" : value].filter(Boolean).join(" "));
  // The fields pin, proof and digit have no name and never get into the address. The card number
  // does, so it must stand there emptied.
  expect(steps).toEqual([
    "open /",
    'type input[name="name"] Ann',
    'type input[name="number"] secret',
    "type #pin secret",
    "type #proof secret",
    "type #digit secret",
    'click input[name="size"][value="large"]',
    'key input[name="name"] Enter',
    "open /thanks?name=Ann&number=&size=large",
    "click html > body:nth-child(2) > button:nth-child(2)",
  ]);
  // Stopping took the list out of the store, so a second stop finds none.
  expect(await stopRecording(view)).toEqual([]);
});

it("keeps what only sounds like a secret", async () => {
  const fields = ["ZIP code", "Passengers", "Promo code", "Card title", "Boarding pass", "Code postal", "PIN code", "Secretary", "CC recipients"];
  const secrets = ["New password", "Card number", "Verification code", "Enter the code", "PIN", "API key"];
  // Names are run together from the labels, as in NewPassword, so the splitting of such names is
  // tested too.
  await page.setContent([...fields, ...secrets].map((label) => `<label>${label} <input name="${label.replace(/ (\w)/g, (_, letter: string) => letter.toUpperCase())}"></label>`).join(""));
  await recordSteps(view);
  // A plain "1" doesn't look like a secret, which leaves the decision to label and name.
  for (const label of [...fields, ...secrets]) await page.getByLabel(label, { exact: true }).fill("1");
  const typed = (await stopRecording(view)).filter(({ action }) => action === "type");
  // Compares the whole list, so it fails for a secret let through as well as for a plain field
  // held back.
  expect(typed.filter(({ isSecret }) => !isSecret).map(({ label }) => label)).toEqual(fields);
});

it.each([["sk_live_aB3dE5gH7jK9mN1pQ3", true], ["4111 1111 1111 1111", true], ["DE89 3704 0044 0532 0130 00", true], ["+49 160 1234567", false], ["https://shop.test/orders/2026-12", false], ["Order 4711 of Ana", false]])("%s in a field for notes is a secret: %s", async (value, isSecret) => {
  // This label and name say nothing of secrets, so the value alone decides.
  await page.setContent('<label>Notes <input name="notes"></label>');
  await recordSteps(view);
  await page.getByLabel("Notes").fill(value);
  // The typing is the last step, and a step without the mark counts as no secret.
  expect((await stopRecording(view)).at(-1)?.isSecret ?? false).toBe(isSecret);
});

it("reads the parts of a page with the look of the page", async () => {
  // 20 pixels against the usual 16 make the scale 1.25, and rgb(20, 40, 60) is #14283c. The header
  // counts as a section beside the one in main.
  expect(await readPageSections(view, "/shop", null)).toMatchObject({
    theme: { surfaceHex: "#1e2939", cardHex: "#14283c", fontScale: 1.25 },
    sections: [{ title: "Tea shop", scope: "page_local" }, { slug: "Order", sourceFile: "" }],
  });
});
