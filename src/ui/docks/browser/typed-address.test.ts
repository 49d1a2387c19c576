import { expect, test } from "vitest";
import { readTypedAddress } from "./typed-address.ts";

const search = (query: string) => `https://www.google.com/search?q=${query}`;

test.each([
  ["http://shop.test/cart", "http://shop.test/cart"],
  ["about:blank", "about:blank"],
  [" shop.test/a?b=c d ", search("shop.test%2Fa%3Fb%3Dc%20d")],
  ["shop.test/a?b=c", "https://shop.test/a?b=c"],
  ["localhost:3000/x", "http://localhost:3000/x"],
  ["192.168.1.5:8123", "http://192.168.1.5:8123/"],
  ["nas:8080", "https://nas:8080/"],
  ["[::1]:3000", "http://[::1]:3000/"],
  ["weather", search("weather")],
  ["site:shop.test", search("site%3Ashop.test")],
  ["3.14", search("3.14")],
  ["node.js", search("node.js")],
  ["node.js/", "https://node.js/"],
  ["3:30", search("3%3A30")],
  ["ana@tea.test", search("ana%40tea.test")],
  ["tea.test/@ana", "https://tea.test/@ana"],
  ["why?", search("why%3F")],
  ["C:\\Users\\ana\\tax.pdf", "file:///C:/Users/ana/tax.pdf"],
  ["/home/ana/tax.pdf", "file:///home/ana/tax.pdf"],
])("%j opens %s", (typed, address) => {
  expect(readTypedAddress(typed)).toBe(address);
});
