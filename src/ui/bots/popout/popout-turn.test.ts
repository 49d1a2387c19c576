import { expect, it } from "vitest";
import { addressToOpen } from "./popout-turn.ts";

it.each([
  ["open tea-shop.dev", "https://tea-shop.dev"],
  ["Go to http://tea.com/orders?new=1", "http://tea.com/orders?new=1"],
  ["navigate to tea.com:8080", "https://tea.com:8080"],
  ["open the settings page", null],
  ["open notes.commons.txt", null],
  ["open tea.com and order some", null],
])("%s", (prompt, address) => {
  expect(addressToOpen(prompt)).toBe(address);
});
