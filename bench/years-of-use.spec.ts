/*
 * Checks that the studio opens about as fast with 5,000 chats as with 50. One archive is filled in
 * two stages, and after each the page is reloaded several times and opened in further windows,
 * while times, work and memory are noted. The figures for 50 chats have fixed limits; those for
 * 5,000 are held against the ones just measured for 50. The small stage must come first, because
 * the archive only grows.
 */
import type { Page } from "@playwright/test";
import { callHost } from "../tests/flows/call-host.ts";
import { test } from "../tests/flows/studio-with-model.ts";
import { median, report } from "./figures.ts";
import { measureWork, sum } from "./page-work.ts";

const messagesPerChat = 40;
const paragraph = "The roof of the house in Elm Street is done, and the invoice went out on Monday. ".repeat(8);
const day = 24 * 60 * 60 * 1000;

test("opening the studio after years of use", async ({ page, studio }) => {
  test.setTimeout(900_000);
  await studio.open(page);
  const now = Date.now();
  // Four chats a day, the last of them, number 4,999, six hours old and number 0 about 1,250 days.
  // The number at the end makes the text differ from chat to chat.
  const chat = (number: number) => ({
    id: `c${number}`, title: `Chat ${number}`, createdAt: 1, updatedAt: now - (5_000 - number) * day / 4, botId: "", provider: "", model: "",
    messages: Array.from({ length: messagesPerChat }, (_, place) =>
      ({ id: `m${number}_${place}`, role: place % 2 ? "assistant" : "user", content: `${paragraph}${number}`, timestamp: place })),
  });
  // Stands outside `fill`, so the second call goes on where the first stopped and writes no chat
  // twice.
  let count = 0;
  const fill = async (most: number) => {
    // Writes from the latest chat backwards: first 4,999 to 4,950, then 4,949 to 4,900, and so on.
    // "Chat 4999" is therefore there at both sizes, and the waiting below relies on it. `most`
    // should be a multiple of 50, as only whole batches are written.
    for (; count < most; count += 50) {
      await callHost(page, "chatArchiveSaveSessions", Array.from({ length: 50 }, (_, index) => chat(4_999 - count - index)));
    }
  };

  const figures: Record<number, { list: number; messages: number; work: number; megabytes: number; window: number }> = {};
  for (const chats of [50, 5_000]) {
    await fill(chats);
    const rounds = [];
    for (let round = 0; round < 6; round += 1) rounds.push(await openStudio(page));
    // The first one has to take over what was written behind its back.
    const settled = rounds.slice(1);
    // Each figure has its own median over the five rounds left, so they need not come from the
    // same round.
    figures[chats] = {
      list: median(settled.map(({ list }) => list)),
      messages: median(settled.map(({ messages }) => messages)),
      work: median(settled.map(({ work }) => work)),
      megabytes: median(settled.map(({ megabytes }) => megabytes)),
      window: await openSecondWindows(page),
    };
  }
  const [few, many] = [figures[50], figures[5_000]];
  if (!few || !many) throw new Error("Nothing was measured.");
  report("From a reload to the list of 50 chats", few.list, "ms", { atMost: 500 });
  // A limit that moves along: if 50 chats took 300 ms, 5,000 may take 360.
  report("From a reload to the list of 5,000 chats", many.list, "ms", { atMost: few.list * 1.2 });
  report("From a reload to the last of 50 chats", few.messages, "ms", { atMost: 600 });
  report("From a reload to the last of 5,000 chats", many.messages, "ms", { atMost: few.messages * 1.2 });
  report("The list in a second window, 50 chats", few.window, "ms", { atMost: 500 });
  report("The list in a second window, 5,000 chats", many.window, "ms", { atMost: few.window * 1.2 });
  report("The page's work with 50 chats", few.work, "ms", { atMost: 1_000 });
  report("The page's work with 5,000 chats", many.work, "ms", { atMost: few.work * 1.2 });
  report("The page's memory with 50 chats", few.megabytes, "MB", { atMost: 30 });
  report("The page's memory with 5,000 chats", many.megabytes, "MB", { atMost: few.megabytes * 1.5 });
});

async function openStudio(page: Page) {
  const times = { list: 0, messages: 0 };
  // The work is counted over the reload and three more seconds, so what the page puts off until
  // after the first drawing counts as well.
  const work = sum(await measureWork(page, async () => {
    await page.reload({ waitUntil: "commit" });
    times.list = await timeOf(page, 'nav button[title="Chat 4999"]');
    times.messages = await timeOf(page, "main [aria-label=Messages] p");
    await page.waitForTimeout(3_000);
  }));
  const session = await page.context().newCDPSession(page);
  // Without collecting first, the heap would still hold garbage, and its size would depend on when
  // the browser last cleaned up.
  await session.send("HeapProfiler.collectGarbage");
  const { usedSize } = await session.send("Runtime.getHeapUsage");
  await session.detach();
  return { ...times, work, megabytes: usedSize / 1e6 };
}

/** A new window has to start a process and read the whole program, which a reload finds ready: it compares only with its like. */
async function openSecondWindows(page: Page): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < 5; round += 1) {
    // A page of the same context shares its storage and cookies with the first one, so it opens
    // the same studio.
    const second = await page.context().newPage();
    await second.goto(page.url(), { waitUntil: "commit" });
    times.push(await timeOf(second, 'nav button[title="Chat 4999"]'));
    await second.waitForTimeout(1_000);
    await second.close();
  }
  return median(times);
}

/** When the page first draws it, counted from the reload. */
function timeOf(page: Page, selector: string): Promise<number> {
  return page.evaluate(async (wanted) => {
    // Looks again with each frame until the element is there. The clock starts at zero with each
    // document, so this serves a reload and a new window alike.
    while (!document.querySelector(wanted)) await new Promise((resolve) => requestAnimationFrame(resolve));
    return performance.now();
  }, selector);
}
