/*
 * Measures how soon the studio can be used after a reload when 200 chats are stored. The chats go
 * straight into the archive through the host, then the page is reloaded fifteen times, and each
 * time it reports when the text field and the first paragraph of a chat appear. The medians keep a
 * single slow reload from deciding.
 */
import type { Page } from "@playwright/test";
import { callHost } from "../tests/flows/call-host.ts";
import { test } from "../tests/flows/studio-with-model.ts";
import { median, report } from "./figures.ts";

const paragraph = "The roof of the house in Elm Street is done, and the invoice went out on Monday. ".repeat(8);

test("a reload with 200 chats", async ({ page, studio }) => {
  // 40 messages of 648 characters in each of 200 chats make about five million characters.
  // `updatedAt` grows with the number, so "Chat 199" is the latest.
  const chats = Array.from({ length: 200 }, (_, number) => ({
    id: `c${number}`, title: `Chat ${number}`, createdAt: 1, updatedAt: number + 2, botId: "", provider: "", model: "",
    messages: Array.from({ length: 40 }, (_message, place) =>
      ({ id: `m${number}_${place}`, role: place % 2 ? "assistant" : "user", content: paragraph, timestamp: place })),
  }));
  await studio.open(page);
  await callHost(page, "chatArchiveSaveSessions", chats);

  const studioTimes: number[] = [];
  const chatTimes: number[] = [];
  for (let round = 0; round < 15; round += 1) {
    // Returns as soon as the new document has begun, so the looking starts before anything is
    // drawn.
    await page.reload({ waitUntil: "commit" });
    studioTimes.push(await timeOf(page, "#composer-field"));
    // Is asked only after the field was found, so this time is never the shorter one.
    chatTimes.push(await timeOf(page, "main [aria-label=Messages] p"));
  }
  report("From a reload to the text field", median(studioTimes), "ms", { atMost: 300 });
  report("From a reload to the last chat", median(chatTimes), "ms", { atMost: 600 });
});

/** When the page first draws it, counted from the reload. */
function timeOf(page: Page, selector: string): Promise<number> {
  return page.evaluate(async (wanted) => {
    // Looks once a frame, so the time is exact to about one frame. It waits without a limit of its
    // own; only the test's timeout ends it.
    while (!document.querySelector(wanted)) await new Promise((resolve) => requestAnimationFrame(resolve));
    return performance.now();
  }, selector);
}
