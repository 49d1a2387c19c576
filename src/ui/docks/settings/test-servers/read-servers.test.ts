/*
 * Pins down how typed servers and lists of sites are read, including empty, unusable and non-ASCII
 * input.
 */
import { expect, it } from "vitest";
import { readServer, readSites } from "./read-servers.ts";

it.each([
  ["5173", "http://localhost:5173"], ["localhost:5173/", "http://localhost:5173"], ["192.168.1.5:3000", "http://192.168.1.5:3000"],
  ["müller.test", "https://müller.test"], ["", ""], ["my own computer", null], ["ftp://tea.test", null],
])("a server given as %j is at %s", (typed, address) => expect(readServer(typed)).toBe(address));

it("protects each site of a list, however it is separated", () => {
  // The final line break leaves an empty piece, which must not become a site.
  expect(readSites("https://www.tea.test/; *.oak.test,müller.test\n")).toEqual(["tea.test", "oak.test", "xn--mller-kva.test"]);
});
