import { homedir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import { wayElsewhere } from "./way-elsewhere.ts";

it("a file outside of the project is named as people write its place", () => {
  const shown = wayElsewhere(join(homedir(), "projects/tea"));
  expect(["index.html", "../../Documents/offer.pdf", "../candles/a.css"].map(shown)).toEqual(["index.html", "~/Documents/offer.pdf", "~/projects/candles/a.css"]);
  expect(wayElsewhere("/srv/tea")("../books/a.csv")).toBe("/srv/books/a.csv");
});
