/*
 * Times the agent's reading of a page against Playwright's snapshot of the same content, then a
 * bare script in the page, then one reading of a far larger page. The agent reads its page inside
 * the studio, while Playwright reads a copy in a tab of its own.
 */
import { act, findAgent, test } from "../tests/flows/agent-door.ts";
import { longPage } from "../tests/world/sites/reader.ts";
import { median, report } from "./figures.ts";

const elements = 5000;

test("reading a page, beside Playwright's own snapshot of it", async ({ page, studio, context }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  await act(agent, { tool: "navigate", url: `http://reader.test/many-${elements}` });
  const copy = await context.newPage();
  await copy.setContent(longPage(elements));

  const [readings, snapshots]: [number[], number[]] = [[], []];
  for (let run = 0; run < 15; run += 1) {
    // Browsers slow down pages in the background, so whichever is measured comes to the front
    // first. Taking turns also spreads other load on the machine over both.
    await page.bringToFront();
    readings.push(await agent.evaluate(async (browserAgent) => {
      browserAgent.forgetVisibleText();
      const start = performance.now();
      await browserAgent.readPageSnapshot();
      return performance.now() - start;
    }));
    await copy.bringToFront();
    const start = performance.now();
    await copy.locator("body").ariaSnapshot();
    snapshots.push(performance.now() - start);
  }
  // The aim isn't fixed: it is Playwright's own median from this run.
  report(`Reading ${elements} elements`, median(readings), "ms", { atMost: median(snapshots) });

  await page.bringToFront();
  const roundTrips = await agent.evaluate(async (browserAgent) => {
    const times: number[] = [];
    for (let run = 0; run < 200; run += 1) {
      const start = performance.now();
      // The script does next to nothing, so what is timed is the way there and back.
      await browserAgent.execScriptInPage("1");
      times.push(performance.now() - start);
    }
    return times;
  });
  report("Round trip of a page script", median(roundTrips), "ms", { atMost: 5 });

  await act(agent, { tool: "navigate", url: "http://reader.test/many-100000" });
  const long = await agent.evaluate(async (browserAgent) => {
    const start = performance.now();
    await browserAgent.readPageSnapshot();
    return performance.now() - start;
  });
  report("Reading 100000 elements", long, "ms", { atMost: 2000 });
});
