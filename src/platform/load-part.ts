import { pause } from "#common/pause.ts";

const pauseMs = 250;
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
  return load();
}

async function bring(address: string): Promise<void> {
  if (document.querySelector(`head > :is([href="${address}"], [src="${address}"])`)) return;
  // To read it to its end puts it into the cache.
  while (!(await fetch(address).then((answer) => answer.arrayBuffer()).catch(() => null))) {
    await pause(pauseMs);
  }
  if (address.endsWith(".css")) await addStylesheet(address);
}

function addStylesheet(href: string): Promise<void> {
  return new Promise((resolve) => {
    const link = Object.assign(document.createElement("link"), { rel: "stylesheet", href });
    // Without its looks, a part still works.
    link.onload = link.onerror = () => resolve();
    document.head.append(link);
  });
}
