/*
 * Pins down which names are read out of a goal, when a wanted view counts as captured, and that
 * both stay quick on long, repetitive text.
 */
import { expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { extractShortBulletLabels } from "./bullet-labels.ts";
import { isReconTargetCaptured } from "./recon-target-match.ts";

it("reads the names in a list, and no talk around it", () => {
  const text = [
    "Please inspect these:", "- Bank rules", "Receipts", "chart of accounts", "and these", "2) bank Rules", "* https://shop.test", "",
    "", "", "", "Lonely line", "", "", "", "", "• Payroll",
  ].join("\r\n");
  expect(extractShortBulletLabels(text)).toEqual(["Bank rules", "Receipts", "chart of accounts", "Payroll"]);
  expect(extractShortBulletLabels("Sales\n".repeat(2) + Array.from({ length: 30 }, (_, index) => `- Item ${index}`).join("\n"))).toHaveLength(16);
});

it.each([
  ["Bank transactions", true],
  ["The expense categories", true],
  ["Recurring transactions", false],
  ["HR", false],
  ["…", true],
])("%s is captured: %s", (requested, expected) => {
  // "Bank transactions" fits by its other name "banking". "The expense categories" fits the second
  // view, since "the" is dropped and "categories" shares its stem with "category". "HR" is too
  // short to be matched by words, and "…" holds no letter or digit, which counts as captured.
  const views = [
    { slug: "banking", label: "Banking", url: "https://books.test/app/banking", compactSummary: "Feeds and matches" },
    { slug: "view-2", label: "Settings", url: "https://books.test/app/setup", compactSummary: "Every category of an expense" },
  ];
  expect(isReconTargetCaptured(requested, views)).toBe(expected);
});

it("reads 200 kB of hostile text quickly", () => {
  const view = { slug: "banking", label: "Banking", url: "https://books.test/", compactSummary: "Feeds" };
  for (const piece of [" ", "\n", "a", "-", "1", "open a."]) {
    // For "open a." the count of 28,571.4 is cut to 28,571 by repeat.
    const text = `${piece.repeat(200_000 / piece.length)}x`;
    expect(isQuick(() => extractShortBulletLabels(text)), JSON.stringify(piece)).toBe(true);
    expect(isQuick(() => isReconTargetCaptured(text, [view])), JSON.stringify(piece)).toBe(true);
  }
});
