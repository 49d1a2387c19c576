import { expect, test } from "vitest";
import { countFixedTabs } from "./use-tabs-behind-more.ts";

// With 2 pixels between them, these need 236. The button for the rest takes 30.
const tabWidths = [50, 50, 50, 80];

test.each([
  ["all have room", 236, 4],
  ["the widest has room after two", 235, 2],
  ["after one", 215, 1],
  ["after none", 163, 0],
  ["not even the widest has room", 60, 0],
])("%s", (_, barWidth, count) => {
  expect(countFixedTabs(tabWidths, barWidth, 30)).toBe(count);
});
