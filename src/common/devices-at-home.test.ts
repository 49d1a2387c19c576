/*
 * Checks which paired devices a spoken name, an address or nothing at all stands for, with lists
 * that hold just the fields the choice reads.
 */
import { expect, it } from "vitest";
import { devicesMeant } from "./devices-at-home.ts";
import type { PairedDevice } from "./operations/smart-device-operations.ts";

it("doesn't take the one that happens to have TV in its name", () => {
  const known = ["Living room", "LG webOS TV"].map((name) => ({ name, type: "tv" })) as PairedDevice[];
  // "LG webOS TV" is a full name and matches before "TV" is cut off as a mere kind; "my TV" leaves
  // both televisions possible.
  expect(["my TV", "Living room TV", "LG webOS TV"].map((wanted) => devicesMeant(known, wanted).length)).toEqual([2, 1, 1]);
});

// An empty wish means televisions alone, so the hub stays out.
it.each([["the TV", ["OLED55"]], ["", ["OLED55"]], ["10.0.0.7", ["OLED55"]], ["10.0.0.6", ["10.0.0.6"]], ["kitchen", []]])("%j means %j", (wanted, names) => {
  const known = [{ name: "10.0.0.6", type: "hub", ip: "10.0.0.6" }, { name: "OLED55", type: "tv", ip: "10.0.0.7" }] as PairedDevice[];
  expect(devicesMeant(known, wanted).map(({ name }) => name)).toEqual(names);
});

it("means the owner's usual television by “the TV”, as long as he has it", () => {
  const known = ["Living room", "Kitchen"].map((name, index) => ({ name, type: "tv", ip: `10.0.0.${index}` })) as PairedDevice[];
  const meant = (wanted: string, usualIp: string) => devicesMeant(known, wanted, usualIp).map(({ name }) => name).join(", ");
  expect([meant("the TV", "10.0.0.1"), meant("", "10.0.0.1"), meant("living room TV", "10.0.0.1"), meant("the TV", "10.0.0.9")])
    .toEqual(["Kitchen", "Kitchen", "Living room", "Living room, Kitchen"]);
});
