/*
 * Follows stack frames to their source with a local server in the bundler's place and a copied
 * project on disk. The server knows a few source maps by address and answers other requests with a
 * script that names its map, apart from one that redirects. Each row of the table gives the places
 * of a stack and the position expected from them, or null when none leads into the project.
 */
import { mkdtempSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { afterAll, beforeAll, expect, test } from "vitest";
import { copyProject } from "../../tests/world/projects/copy-project.ts";
import { serve, type RunningServer } from "../../tests/world/serve.ts";
import { findSourcePosition } from "./source-position.ts";

let home: string;
let folder: string;
let bundler: RunningServer;

/** One that leads from anywhere in a script's first line to the third of a source. */
const mapTo = (source: string) => ({ version: 3, sources: [source], names: [], mappings: "AAEA" });

beforeAll(async () => {
  // `findSourcePosition` compares real paths, so the folder has to be one as well.
  home = realpathSync(mkdtempSync(join(tmpdir(), "source-")));
  folder = copyProject("next-shop", join(home, "shop"));
  const cart = pathToFileURL(join(folder, "app/(shop)/cart/page.tsx")).href;
  // Lies beside the project's folder, not in it, so a map that leads there must give null.
  const outside = pathToFileURL(join(home, "other/app/page.tsx")).href;
  // Offsets count from 0, so the section starts at the script's fifth line. That is why the places
  // in "cart.js" end in ":5".
  const inSections = (source: string) => ({ version: 3, sections: [{ offset: { line: 4, column: 0 }, map: mapTo(source) }] });
  // The keys are matched with the query included. The last one is the request expected for a
  // server component once the prefix and the "?12" are gone from its frame.
  const maps: Record<string, object> = {
    "/chunks/package.js.map": mapTo("file:///x/node_modules/react/jsx.js"),
    "/chunks/cart.js.map": inSections(cart),
    "/chunks/outside.js.map": mapTo(outside),
    "/chunks/webpack.js.map": mapTo("webpack://./components/Button.tsx?a1b2"),
    "/__nextjs_source-map?filename=file%3A%2F%2F%2Fbuild%2Fpage.js": mapTo(cart),
  };
  bundler = await serve(({ url = "" }, response) => {
    if (maps[url]) return void response.end(JSON.stringify(maps[url]));
    // The target could be followed to the cart page, so null in the last row shows that the
    // redirect itself is refused.
    if (url === "/chunks/away.js") return void response.writeHead(302, { location: "/chunks/cart.js" }).end();
    // The map's name is relative to the script, so "/chunks/cart.js" leads to
    // "/chunks/cart.js.map".
    response.end(`made();\n//# sourceMappingURL=${url.split("/").at(-1)}.map`);
  });
});
afterAll(async () => {
  await bundler.close();
  rmSync(home, { recursive: true });
});

// `frame` is the index in the whole stack. The package in front is skipped but still counted,
// which makes the cart's frame 1.
test.each([
  ["a bundle of several files, behind a package's", ["/chunks/package.js:1", "/chunks/cart.js:5"], { filePath: "app/(shop)/cart/page.tsx", line: 3, frame: 1 }],
  ["a component that ran on the server", ["about://React/Server/file:///build/page.js?12:1"], { filePath: "app/(shop)/cart/page.tsx", line: 3, frame: 0 }],
  ["a name of the bundler's own", ["/chunks/webpack.js:1"], { filePath: "components/Button.tsx", line: 3, frame: 0 }],
  ["a file of another folder", ["/chunks/outside.js:1"], null],
  ["another server's script, and one that leads away", ["http://127.0.0.1:1/chunks/cart.js:5", "/chunks/away.js:5"], null],
])("%s", async (_, places, source) => {
  const pageUrl = `http://127.0.0.1:${bundler.port}/cart`;
  const frames = places.map((place) => {
    // The first group is greedy, so the split falls at the last colon and those within an address
    // stay in it.
    const [, url = "", line] = /^(.*):(\d+)$/.exec(place) ?? [];
    return { url: url.startsWith("/") ? new URL(url, pageUrl).href : url, line: Number(line), column: 9 };
  });
  expect(await findSourcePosition(folder, { pageUrl, frames })).toEqual(source);
});

test("only pages of this computer are asked", async () => {
  // With no frames the answer would be null, so the rejection can come from nothing but the check
  // of the page's address.
  await expect(findSourcePosition(folder, { pageUrl: "http://192.168.1.1/", frames: [] })).rejects.toThrow("this computer");
});
