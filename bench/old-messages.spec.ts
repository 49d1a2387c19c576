/*
 * Fills the archive of one chat with 50,000 made-up messages and times questions put to it. Both
 * go over a WebSocket opened in the studio's page, one call at a time. The messages are worked out
 * from their numbers, so each run searches the same text.
 */
import { untilHostKnows } from "../tests/flows/call-host.ts";
import { test } from "../tests/flows/studio.ts";
import { median, report } from "./figures.ts";

const archivedMessages = 50_000;
const questions = [
  "What does the bookkeeper cost us?", "When does the plumber come?", "Which customer didn't pay for the fence?",
  "What did we agree about the roof last spring?", "How many invoices were open in March?", "Where is the spare key?",
];

test("a search of a long chat's archive", async ({ page, studio }) => {
  await studio.open(page);
  await untilHostKnows(page);
  const times = await page.evaluate(
    async ([count, queries]) => {
      const socket = new WebSocket(`ws://${location.host}/socket?window=bench`, localStorage["daravor_host_pass"]);
      // Replaces the handler of the wait before, so only one answer can be awaited at a time.
      const nextMessage = () => new Promise((resolve) => (socket.onmessage = resolve));
      // A first message comes before any call; left unread, it would be taken for the answer to
      // the first one.
      await nextMessage();
      const call = (name: string, argument: object) => {
        const answer = nextMessage();
        // The number can stay 1, as no second call is under way that an answer could be mixed up
        // with.
        socket.send(JSON.stringify({ call: 1, name, args: [{ sessionId: "long", ...argument }] }));
        return answer;
      };
      const people = ["Novak", "Miller", "Chen", "Silva", "Rossi", "Tanaka", "Weber"];
      const things = ["fence", "roof", "invoice", "kitchen", "key", "quote", "website", "truck", "contract", "lamp", "newsletter"];
      const deeds = ["was paid in March", "costs 240 dollars", "is finished", "must be repaired", "was sent to the customer", "is late"];
      // The three lists have 11, 7 and 6 entries, which share no divisor, so a combination returns
      // only after 462 numbers. Number 13 gives "The invoice for Weber costs 240 dollars, see note
      // 13."
      const sentence = (number: number) =>
        `The ${things[number % 11]} for ${people[number % 7]} ${deeds[number % 6]}, see note ${number}.`;
      // Sent in 50 batches of a thousand, before any clock starts.
      for (let first = 0; first < count; first += 1000) {
        const messages = Array.from({ length: 1000 }, (_, index) => {
          const number = first + index;
          // One to nine sentences: message 1 has two, from the numbers 13 and 18.
          const content = Array.from({ length: 1 + (number % 9) }, (_sentence, more) => sentence(number * 13 + more * 5)).join(" ");
          return { id: `m${number}`, role: "user", content, timestamp: number };
        });
        await call("chatColdAppend", { messages, capsules: [] });
      }
      const measured: number[] = [];
      // Five rounds of six questions give 30 times for the median.
      for (let round = 0; round < 5; round += 1) {
        for (const query of queries) {
          const start = performance.now();
          await call("chatColdSearch", { query });
          measured.push(performance.now() - start);
        }
      }
      socket.close();
      return measured;
    },
    [archivedMessages, questions] as const,
  );
  report(`Search of ${archivedMessages} archived messages`, median(times), "ms", { atMost: 50 });
});
