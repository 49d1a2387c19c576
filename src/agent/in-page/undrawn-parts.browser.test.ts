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
