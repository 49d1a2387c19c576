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

const sheet = (colour: string, [width, height] = [400, 300]) => `src="data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="${width}" height="${height}" fill="${colour}"/></svg>`)}"`;
it.each([
  ["the pages of a scanned contract that a pane cuts off", `<div style="height: 310px; width: 420px; overflow: auto"><img ${sheet("red")}><img ${sheet("blue")}></div>`, { top: 300 }],
  ["the photo of a bill that is shown tiny", `<img alt="Photo" style="width: 90px" ${sheet("red", [1400, 900])}><img ${sheet("blue")}>`, { width: 90 }],
  ["what lies beside the window", `<img style="margin-left: 4000px" ${sheet("red")}><img ${sheet("blue")}>`, { left: 4000 }],
  ["what lies at the end of a very long page", `<img ${sheet("blue")}><div style="height: 30000px"></div><img ${sheet("red")}>`, { top: 30_300 }],
  ["what is folded in", `<img ${sheet("blue")}><details><summary>Box</summary><img ${sheet("red")}></details>`, { width: 400 }],
  ["what a banner covers", `<img style="margin-top: 900px" ${sheet("blue")}><img style="position: absolute; top: 200px" ${sheet("red")}><div style="position: fixed; inset: 100px 0 0"><p>Cookies</div>`, { top: 200 }],
])("gives by themselves the pictures that nobody can read in a page: %s", async (_case, html, place) => {
  await page.setContent(`<style>body { margin: 0 } img { display: block }</style>${html}`);
  expect(await callFunction((script) => page.evaluate(script), "readUndrawnParts", [])).toMatchObject({ value: [{ ...place, isApart: true, picture: expect.stringMatching(/^data:image\/jpeg/) }] });
});

it("has the browser load pictures without words of their own before anybody gets there", async () => {
  const late = (alt: string) => `<img loading="lazy" src="http://pictures.test/a.png" width="400" height="300" alt="${alt}">`;
  await page.setContent(`<p>Alarm</p><div style="height: 30000px"></div>${late("")}${late("A lamp")}`);
  await callFunction((script) => page.evaluate(script), "readDocument", [{ run: "1", lastNumber: 0, longestText: 1000, mostElements: 50, top: 0, bottom: null }]);
  expect(await page.evaluate("Array.from(document.images, ({ loading }) => loading)")).toEqual(["eager", "lazy"]);
});
