import { expect, it } from "vitest";
import { webAddressesIn } from "./web-addresses.ts";

it.each([
  ["Open https://shop.test/a, then http://news.test.", ["https://shop.test/a", "http://news.test"]],
  ["(see https://shop.test/a?b=1,2&c=x!) or “https://tea.test”;", ["https://shop.test/a?b=1,2&c=x", "https://tea.test"]],
  ["**https://shop.test/**: what's new?", ["https://shop.test/"]],
])("%s", (text, addresses) => expect(webAddressesIn(text)).toEqual(addresses));
