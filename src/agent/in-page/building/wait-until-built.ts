import { findUnbuilt, findWheels, isBlank, isGettingMore, isLoading } from "./unbuilt-parts.ts";

interface Limits {
  completeMs: number;
  buildingMs: number;
  /** Without anything to see, the page can't be worked with. */
  blankMs: number;
}

/** What has said for too long that it is about to change: some pages never stop. */
const outwaited = new WeakSet<Element>();

/** Ends when the document is complete, and no part of it says that there is more to come. Answers whether there was such a part. */
export async function waitUntilBuilt({ completeMs, buildingMs, blankMs }: Limits): Promise<boolean> {
  const startedAt = performance.now();
  const waitedMs = () => performance.now() - startedAt;
  const pause = () => new Promise((resolve) => setTimeout(resolve, 60));
  const findNews = () => findUnbuilt().filter((element) => !outwaited.has(element));

  while (isLoading() && waitedMs() < completeMs) await pause();
  let unbuilt = findNews();
  const hasWaited = unbuilt.length > 0;
  const isComing = () => isBlank() && (isLoading() || isGettingMore() || findWheels().length > 0);
  while (unbuilt.length > 0 && waitedMs() < (isComing() ? blankMs : buildingMs)) {
    await pause();
    unbuilt = findNews();
  }
  for (const element of unbuilt) outwaited.add(element);
  return hasWaited;
}
