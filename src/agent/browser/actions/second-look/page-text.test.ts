/*
 * Builds a page with a few telling lines between blocks of filler, and checks that tellPage keeps
 * those lines within a length that depends on the button, the kind of press and the model.
 */
import { expect, it } from "vitest";
import { tellPage } from "./page-text.ts";

/**
 * Three letters at the end make each line of a block differ, or tellPage would drop them as
 * repeats.
 */
const lines = (count: number) => Array.from({ length: count }, (_, at) => `A word about us and our ${String.fromCharCode(97 + (at % 26), 97 + ((at / 26) % 26), 97 + at / 676)}`).join("\n");
/**
 * The blocks equal each other, so without onlyOpens all but the first fall away and the later
 * telling lines move together. The price stands in a line of over 300 letters, which is split into
 * sentences first.
 */
const page = (count: number) => [
  "Trial copy\nLive", lines(count), `${"We keep your address. ".repeat(40)}I order the membership for 900 €. ${"We keep your address. ".repeat(40)}`, lines(count),
  "Exported mails are removed for good", lines(count), "Shop window", "(it stands here)", "Until Monday", lines(count), "所有邮件将被删除", lines(count), "Partners: see it, too!", lines(count),
].join("\n");

it.each<[string, number, { onlyOpens?: boolean; button?: string; isLocal?: boolean }, number, string[]]>([
  ["all of a page that isn't very long", 60, {}, 14_000, ["Trial copy", "membership for 900 €", "removed for good", "Shop window", "Until Monday"]],
  ["of a very long one its beginning, what stands around, and what has to do with the button", 2000, {}, 40_000, ["Trial copy", "membership for 900 €", "removed for good", "Shop window", "Until Monday", "see it, too!"]],
  ["a model on this computer less", 2000, { isLocal: true }, 14_000, ["Trial copy", "membership for 900 €", "removed for good", "Shop window", "Until Monday", "see it, too!"]],
  ["for a mere link only the last of that", 2000, { onlyOpens: true }, 1500, ["membership for 900 €", "removed for good"]],
  ["words of a language without spaces", 2000, { button: "保存邮件", isLocal: true }, 14_000, ["所有邮件将被删除"]],
])("tells %s", (_case, count, { onlyOpens = false, button = "Export mails", isLocal = false }, longest, told) => {
  const text = tellPage(page(count), button, { onlyOpens, isLocal });
  expect(told.filter((part) => !text.includes(part))).toEqual([]);
  expect(text.length).toBeLessThan(longest);
});
