/*
 * Compares the studio's drawing of a long plan with that of react-markdown, both in a built page.
 * Each drawer opens the same plan and then gets it with one step ticked. The studio's medians are
 * held against fixed aims and against a tenth of the other's time.
 */
import { test } from "@playwright/test";
import { openBuiltPage } from "./built-page.ts";
import { median, report } from "./figures.ts";
import type { Drawer } from "./plan-page/plan-page.ts";

const words = "The **order** goes to the kitchen as soon as it is paid, and [the guest](https://shop.test/) gets a number.";

test("a plan of 200 KB, beside what others draw it with", async ({ page }) => {
  test.setTimeout(300_000);
  const clearAway = await openBuiltPage(page, "plan-page");
  const plan = longPlan();
  // The first open step after the middle, so the change has much text before and after it. The
  // mark "- [ ]" is five characters, which the next line swaps for as many.
  const middle = plan.indexOf("- [ ]", plan.length / 2);
  const ticked = `${plan.slice(0, middle)}- [x]${plan.slice(middle + 5)}`;

  const measure = async (drawer: Drawer) => {
    const runs: { opening: number; change: number }[] = [];
    for (let run = 0; run < 7; run += 1) {
      runs.push(await page.evaluate(([which, ...texts]) => window.drawPlan(which, ...texts), [drawer, plan, ticked] as const));
    }
    // Each median is taken by itself, so the two may come from different runs.
    return { opening: median(runs.map(({ opening }) => opening)), change: median(runs.map(({ change }) => change)) };
  };
  const reactMarkdown = await measure("react-markdown");
  const ours = await measure("ours");
  report("Opening a plan of 200 KB", ours.opening, "ms", { atMost: 100 });
  report("Ticking a step of it", ours.change, "ms", { atMost: 50 });
  // If the other takes 900 ms, the aim here is 90.
  report("Opening it, beside a tenth of react-markdown's time", ours.opening, "ms", { atMost: Math.round(reactMarkdown.opening / 10) });
  report("Ticking a step, beside a tenth of react-markdown's time", ours.change, "ms", { atMost: Math.round(reactMarkdown.change / 10) });

  await clearAway();
});

function longPlan(): string {
  const sections = ["# Orders at the table\n\n"];
  // Adds parts until they hold 200,000 characters. The title is already in the list, so the first
  // part gets number 1.
  for (let length = 0; length < 200_000; length += sections.at(-1)?.length ?? 0) {
    const number = sections.length;
    const steps = Array.from({ length: 8 }, (_, step) => `- [ ] [MODIFY] \`src/orders/step-${number}-${step}.ts\` ${words}`);
    sections.push(
      `## ${number}. Part\n\n${words} ${words}\n\n${steps.join("\n")}\n\n| File | Why |\n|---|---|\n| \`src/a.ts\` | ${words} |\n\n` +
        `\`\`\`ts\nexport const part = ${number};\n\`\`\`\n\n`,
    );
  }
  // The page waits for these last words to know that the whole plan is drawn.
  return `${sections.join("")}The end.`;
}
