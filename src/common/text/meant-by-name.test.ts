/*
 * Checks which of seven things a name finds, from the closest way to the loosest.
 */
import { expect, it } from "vitest";
import { meantByName } from "./meant-by-name.ts";

// "laptop" stops at the exact name, so "Laptop (office)" stays out. "livingroom" is found only
// with the blanks taken out.
it.each([
  ["laptop", ["Laptop"]], ["my office laptop", ["Laptop (office)"]], ["the TV in the bedroom", ["TV bedroom"]], ["tv", ["TV kitchen", "TV bedroom"]], ["Bedroom TV", ["TV bedroom"]], ["pokemon", ["Pokémon screen"]],
  ["livingroom", ["Living Room"]], ["garage", []],
])("%j means %j", (wanted, names) => {
  const things = ["Laptop", "Laptop (office)", "TV kitchen", "TV bedroom", "Smart view", "Pokémon screen", "Living Room"].map((name) => ({ name }));
  expect(meantByName(things, wanted).map(({ name }) => name)).toEqual(names);
});
