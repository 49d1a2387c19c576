/*
 * Times 500 calls of one operation over a WebSocket of its own, opened inside the studio's page,
 * and reports the median. The calls go out one after another, so each time is that of a single
 * round trip.
 */
import { untilHostKnows } from "../tests/flows/call-host.ts";
import { test } from "../tests/flows/studio.ts";
import { median, report } from "./figures.ts";

test("an operation of the host and back", async ({ page, studio }) => {
  await studio.open(page);
  await untilHostKnows(page);
  const times = await page.evaluate(async () => {
    const socket = new WebSocket(`ws://${location.host}/socket?window=bench`, localStorage["daravor_host_pass"]);
    // There is one handler at a time, so the wait must be set up before sending, and calls can't
    // overlap.
    const nextMessage = () => new Promise((resolve) => (socket.onmessage = resolve));
    await nextMessage();
    const measured: number[] = [];
    for (let call = 1; call <= 500; call += 1) {
      const start = performance.now();
      const answer = nextMessage();
      socket.send(JSON.stringify({ call, name: "vaultList", args: [] }));
      await answer;
      measured.push(performance.now() - start);
    }
    socket.close();
    return measured;
  });
  report("Round trip of an operation", median(times), "ms", { atMost: 2 });
});
