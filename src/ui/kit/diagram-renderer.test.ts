// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { renderDiagram } from "./diagram-renderer.ts";
import { withoutLoads } from "./without-loads.ts";

it("draws diagrams that load nothing", async () => {
  // Three pictures: one from another host, one from a local path that names another host in its
  // query, and one that carries its own data.
  const drawn = await renderDiagram(`flowchart TD
A@{ img: "https://evil.test/a.png?secret", label: "Tea", w: 60, h: 60 } --> B
B@{ img: "/api/bridge/media?url=https://evil.test/b.png" } --> C@{ img: "data:image/png;base64,iVBORw0KGgo=" }`);
  expect(drawn).toContain("Tea");
  // Compares the whole list of matches, so exactly one picture may remain, the one with its data
  // inside.
  expect(drawn.match(/<image [^>]*href="[^"]*"/g)).toEqual([expect.stringContaining('href="data:image/png')]);
  expect(drawn).not.toContain("evil.test");
});

// Ways to load without a plain `https:` address: an import in a style, an escaped letter in `url`,
// a space after its bracket, and elements that refer to other hosts.
it.each([
  '<svg><style>@import "//evil.test/a";</style></svg>',
  '<svg><rect style="fill:u\\72l(//evil.test)"/></svg>',
  '<svg><rect fill="url( //evil.test/a#b)"/></svg>',
  '<svg><use xlink:href="//evil.test/a#b"/><foreignObject><img src="//evil.test"></foreignObject></svg>',
])("takes the load out of %s", (svg) => {
  expect(withoutLoads(svg)).not.toContain("evil.test");
});

it("leaves a picture its own parts, and opens its links beside the studio", () => {
  const svg = '<svg><path marker-end="url(#a)"></path><a href="https://a.test/"></a></svg>';
  // Compared as a whole: the `#a` reference must survive, and the link gains only its target.
  expect(withoutLoads(svg)).toBe('<svg><path marker-end="url(#a)"></path><a href="https://a.test/" target="_blank"></a></svg>');
});
