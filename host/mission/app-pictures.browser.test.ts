/*
 * Takes pictures of two pages from a local server in a real browser. They differ only in the
 * viewport tag, and both must come out at phone width and in full height.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, onTestFinished, test } from "vitest";
import { AppPictures } from "./app-pictures.ts";

test("shows a whole page, also one that isn't made for phones", async () => {
  const page = (head: string) => `<!doctype html>${head}<body style="margin:0"><div style="aspect-ratio:1/4;background:linear-gradient(90deg,red 50%,blue 50%)"></div>`;
  const server = createServer(({ url }, response) => void response.setHeader("Content-Type", "text/html").end(page(url === "/new" ? '<meta name="viewport" content="width=device-width">' : "")));
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  const pictures = new AppPictures({ chromiumFlags: [], hideSecrets: (text) => text });
  onTestFinished(async () => {
    await pictures.close();
    server.close();
  });
  const { port } = server.address() as AddressInfo;
  for (const path of ["new", "old"]) {
    const taken = await pictures.take(`http://127.0.0.1:${port}/${path}`);
    expect(taken.width).toBe(390);
    // The block is four times as high as wide, so 390 pixels of width call for about 1560 of
    // height, whatever width the page was laid out for. The tolerance leaves room for rounding.
    expect(Math.abs(taken.height - 4 * taken.width)).toBeLessThan(3);
  }
});
