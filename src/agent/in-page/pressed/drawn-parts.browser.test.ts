import { expect, it } from "vitest";
import { page, preparePage } from "../../../../tests/world/plain-browser.ts";
import { callFunction } from "../call-function.ts";

preparePage();

const price = `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="80"><path d="M0 0h300v80" /></svg>`;
const picture = `data:image/svg+xml,${encodeURIComponent(price)}`;

it.each([
  ["a picture without words", `<img src="${picture}">`, /^data:image\/jpeg/],
  ["one that only its own site may read", `<img src="http://pictures.test/price.svg">`, "http://pictures.test/price.svg"],
  ["a canvas", "<canvas width=300 height=80></canvas>", /^data:image\/jpeg/],
  ["letters made of lines", price, /^data:image\/svg/],
  ["none that is described", `<img alt="Our shop" src="${picture}">`, undefined],
  ["no small signs", `<img width=20 height=20 src="${picture}">`, undefined],
])("finds out of the window %s", async (_case, html, found) => {
  await page.route("http://pictures.test/*", (route) => route.fulfill({ contentType: "image/svg+xml", body: price }));
  await page.setContent(`<img src="${picture}"><div style="height: 3000px"></div>${html}`);
  const answer = await callFunction((script) => page.evaluate(script), "readDrawnParts", []);
  expect(answer).toMatchObject({ value: found === undefined ? [] : [{ picture: typeof found === "string" ? found : expect.stringMatching(found) }] });
});
