/*
 * Has the agent harvest tables and a growing list, then compares its reply with the file written
 * or the rows returned. Where the rows end up depends on the call: a fileName saves a file, a path
 * writes into the project made before, and neither gives the rows in the reply.
 */
import { readFileSync } from "node:fs";
import { act, findAgent, test } from "./agent-door.ts";
import { expect } from "./studio.ts";

test("a table of twelve pages ends up in a file, with all its rows, and so does a list that grows", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  await act(agent, { tool: "create_coding_project", name: "Members" });
  await act(agent, { tool: "navigate", url: "http://members.test/" });
  const harvested = await act(agent, { tool: "harvest_structured_web_data", fileName: "Club.xlsx" });
  // The name asked for ends in .xlsx, but the file is saved as .csv. The path is taken from this
  // same line below.
  expect(harvested).toMatch(/^Saved as .+Club\.csv$/m);
  expect(harvested).toContain("✅ Read 587 rows on 12 pages. That is the total that the page names.");
  const lines = readFileSync(/Saved as (.+)/.exec(harvested)?.[1] ?? "", "utf8").trim().split("\r\n");
  // 588 lines are the heading and 587 rows. A value that begins with "=" gets an apostrophe, so
  // that a spreadsheet won't calculate it, while the negative number stays as it is. A comma
  // inside a value puts it in quotes.
  expect([lines.length, lines[0], lines[3], lines.at(-1)]).toEqual([
    588, "Name,Town,Balance", "Member 2,'=Elgin,-2.50", 'Member 585,"Austin, North",-586.50',
  ]);

  await act(agent, { tool: "navigate", url: "http://members.test/news" });
  const intoProject = await act(agent, { tool: "harvest_structured_web_data", path: "data/news.csv" });
  expect(intoProject).toMatch(/✅ Read 90 rows[^]*✅ Wrote data\/news\.csv \(90 lines/);
});

test("only a table's own pages are turned, also in a frame", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  await act(agent, { tool: "navigate", url: "http://members.test/order" });
  const order = await act(agent, { tool: "harvest_structured_web_data" });
  // "Next" leads to the payment here, which nobody can know before.
  expect(order).toContain('⚠️ Read 3 rows on 1 page. Perhaps not all: A "Next" below');
  // Every row keeps three columns: "Hall" stands on both of its rows, and the empty last cell
  // leaves its comma.
  expect(order).toContain("Room,Lamps Old,Lamps New\r\nHall,1,2\r\nHall,3,4\r\nAttic,5,\n");
  expect(await act(agent, { tool: "read_page" })).toContain("CURRENT PAGE TITLE: Order");

  await act(agent, { tool: "navigate", url: "http://members.test/reports" });
  expect(await act(agent, { tool: "harvest_structured_web_data" })).toContain("✅ Read 9 rows on 3 pages");
});
