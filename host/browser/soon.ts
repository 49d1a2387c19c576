import { setTimeout as sleep } from "node:timers/promises";

/** What the browser tells by one way may come a little later than what it tells by another. */
export async function soon<News>(find: () => News | undefined, longestMs: number): Promise<News | undefined> {
  const deadline = performance.now() + longestMs;
  for (let news = find(); ; news = find()) {
    if (news !== undefined || performance.now() > deadline) return news;
    await sleep(2);
  }
}
