import { pause } from "#common/pause.ts";

/** The host runs another build by now, which has no such file. */
export const partIsGone = "studio-part-gone";

const pauseMs = 250;
/** By then the page has loaded anew. */
const reloadMs = 5000;
const brought = new Map<string, Promise<void>>();

/**
 * Every `import()` of the built page goes through here, with the files that it needs. A browser never asks again for a script
 * that it once failed to get. So each lies in its cache before it is imported: while the host is gone, this waits for it.
 */
export async function loadPart<Part>(load: () => Promise<Part>, files: readonly string[] = []): Promise<Part> {
  await Promise.all(files.map((file) => {
    const isThere = brought.get(file) ?? bring(`/${file}`);
    brought.set(file, isThere);
    return isThere;
  }));
  try {
    return await load();
  } catch (error) {
    // The cache may have lost it again, or keep none.
    dispatchEvent(new Event(partIsGone));
    throw error;
  }
}

async function bring(address: string): Promise<void> {
  if (document.querySelector(`head > :is([href="${address}"], [src="${address}"])`)) return;
  // To read it to its end puts it into the cache.
  let status = 0;
  while ((status = await fetchWhole(address)) === 0) await pause(pauseMs);
  if (status === 404) {
    dispatchEvent(new Event(partIsGone));
    await pause(reloadMs);
  }
  if (address.endsWith(".css")) await addStylesheet(address);
}

/** Gives its status, 0 where it didn't come to its end. */
async function fetchWhole(address: string): Promise<number> {
  try {
    const answer = await fetch(address);
    await answer.arrayBuffer();
    return answer.status;
  } catch {
    return 0;
  }
}

function addStylesheet(href: string): Promise<void> {
  return new Promise((resolve) => {
    const link = Object.assign(document.createElement("link"), { rel: "stylesheet", href });
    // Without its looks, a part still works.
    link.onload = link.onerror = () => resolve();
    document.head.append(link);
  });
}
