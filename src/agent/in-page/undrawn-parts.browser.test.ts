import { expect, it } from "vitest";
import { page, preparePage } from "../../../tests/world/plain-browser.ts";
import { callFunction } from "./call-function.ts";

preparePage();

it("finds what a page draws elsewhere, or only once somebody gets there", async () => {
  await page.setContent(`<style>body { margin: 0 } canvas { display: block }</style><canvas width="300" height="80"></canvas><canvas width="9" height="9"></canvas>
    <div style="height: 9000px"></div><img loading="lazy" src="http://pictures.test/price.svg" width="200" height="100">`);
  expect(await callFunction((script) => page.evaluate(script), "readUndrawnParts", [])).toMatchObject({
    value: [{ picture: "", width: 200, height: 100 }, { picture: expect.stringMatching(/^data:image\/png/), left: 0, top: 0, width: 300, height: 80 }],
  });
});

it("finds the pages of a scanned contract that a pane of its page cuts off", async () => {
  const sheet = (colour: string) => `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="400" height="300"><rect width="400" height="300" fill="${colour}"/></svg>`)}`;
  await page.setContent(`<style>body { margin: 0 } img { display: block }</style><div style="height: 310px; width: 420px; overflow: auto"><img src="${sheet("red")}"><img src="${sheet("blue")}"></div>`);
  expect(await callFunction((script) => page.evaluate(script), "readUndrawnParts", [])).toMatchObject({ value: [{ isApart: true, top: 300, picture: expect.stringMatching(/^data:image\/jpeg/) }] });
});
