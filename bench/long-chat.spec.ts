/*
 * Saves a chat of 5,000 messages through the host, then measures the work of opening it and the
 * pictures a second while scrolling up in it. A second chat with one message serves to leave the
 * long one between rounds.
 */
import { callHost } from "../tests/flows/call-host.ts";
import { test } from "../tests/flows/studio-with-model.ts";
import { median, report } from "./figures.ts";
import { measureWork, sum } from "./page-work.ts";

const section =
  "## Findings\n\nThe **order** of `tea` came in at [noon](https://shop.test/).\n\n- one\n- two\n\n| a | b |\n|---|---|\n| 1 | 2 |\n\n";

test("a chat of 5,000 messages", async ({ page, studio }) => {
  const messages = Array.from({ length: 5000 }, (_, number) => {
    const isReply = number % 2 === 1;
    // Odd numbers are replies of 1 to 15 sections: message 1 has 2 of them, message 29 has 15. The
    // lengths differ so that heights can't be taken as equal.
    const content = isReply ? section.repeat(1 + (number % 15)) : `Question ${number}`;
    return { id: `m${number}`, role: isReply ? "assistant" : "user", content, timestamp: number };
  });
  const chat = { createdAt: 1, botId: "", provider: "", model: "" };
  await studio.open(page);
  await callHost(page, "chatArchiveSaveSessions", [
    { ...chat, id: "long", title: "Long", updatedAt: 1, messages },
    { ...chat, id: "short", title: "Short", updatedAt: 2, messages: messages.slice(0, 1) },
  ]);
  // The chats were saved behind the page's back, so it has to load them.
  await page.reload();
  await page.getByRole("button", { name: "Long" }).first().waitFor();

  const open = (title: string) =>
    page.evaluate(async (name) => {
      document.querySelector<HTMLElement>(`nav button[title="${name}"]`)?.click();
      // The work that follows a click must fall within the trace, hence the wait; waiting itself
      // costs no processor time.
      await new Promise((resolve) => setTimeout(resolve, 500));
    }, title);
  const times: number[] = [];
  for (let round = 0; round < 8; round += 1) {
    times.push(sum(await measureWork(page, () => open("Long"))));
    await open("Short");
  }
  report("Work to open a chat of 5,000 messages", median(times), "ms", { atMost: 100 });

  await page.getByRole("button", { name: "Long" }).first().click();
  report("Pictures while scrolling up in it", await page.getByRole("region", { name: "Messages" }).evaluate(scrollUp), "a second", { atLeast: 55 });
});

/** Gives back how many pictures a second there were. */
async function scrollUp(list: HTMLElement): Promise<number> {
  const start = performance.now();
  let pictures = 0;
  for (; performance.now() - start < 4000; pictures += 1) {
    // One step for each picture, so the count of steps is the count of pictures: 240 steps in the
    // 4 seconds make 60 a second.
    list.scrollTop -= 40;
    await new Promise((resolve) => requestAnimationFrame(resolve));
  }
  return pictures / 4;
}
