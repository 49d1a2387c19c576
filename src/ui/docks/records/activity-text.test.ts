import { expect, test } from "vitest";
import { activityPlace, activityText } from "./activity-text.ts";

test.each([
  ["Asked **Zerudoravoz**: `npm test`?", "Claude Code", "Asked Claude Code: npm test?"],
  ["Zerudoravoz gave control back to Vyra Bot", undefined, "The coding program gave control back to Oriwen"],
  ['Saved LOGIN "Stripe" [Company: Vyra Bot Studio]', undefined, 'Saved LOGIN "Stripe" [Company: Vyra Bot Studio]'],
  ["- See [the report](http://shop.test/a_b)", undefined, "See the report"],
])("%j", (text, programName, shown) => {
  expect(activityText(text, programName)).toBe(shown);
});

test.each([
  ["click", "https://zelt.test/tents?page=2", "zelt.test/tents"],
  ["write_code_file", "https://zelt.test/", ""],
  ["click", "vyra-app://flora/workspace-app.html", "Flora"],
  ["user_takeover", "https://zelt.test/", "zelt.test/"],
])("%s at %s: %j", (actionType, url, place) => {
  expect(activityPlace({ actionType, url }, [{ id: "flora", name: "Flora" }])).toBe(place);
});
