import { expect, test } from "vitest";
import { countTabsBeside } from "./use-tabs-behind-more.ts";

// With 2 pixels between them, these need 236. The button for the rest takes 30.
const tabWidths = [50, 50, 50, 80];

test.each([
  ["all have room", 0, 236, 3],
  ["the button needs the room of the last", 0, 235, 2],
  ["the last is kept", 3, 216, 2],
  ["it displaces one more", 3, 215, 1],
  ["it stands alone", 3, 120, 0],
])("%s", (_, keptAt, barWidth, count) => {
  expect(countTabsBeside(keptAt, tabWidths, barWidth, 30)).toBe(count);
});
