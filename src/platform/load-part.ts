const pauseMs = 250;
const fetched = new Map<string, Promise<void>>();

/**
 * Every `import()` of the built page goes through here, with the files that it needs. A browser never asks again for a script
 * that it once failed to get. So each lies in its cache before it is imported: while the host is gone, this waits for it.
 */
export async function loadPart<Part>(load: () => Promise<Part>, files: readonly string[] = []): Promise<Part> {
  const isInPage = new Set([...document.querySelectorAll<HTMLLinkElement | HTMLScriptElement>("head > link, head > script")].map(addressOf));
  await Promise.all(files.map((file) => {
    const address = new URL(`/${file}`, location.href).href;
    if (isInPage.has(address)) return undefined;
    const isThere = fetched.get(address) ?? fetchFile(address);
    fetched.set(address, isThere);
    return isThere;
  }));
  return load();
}

function addressOf(element: HTMLLinkElement | HTMLScriptElement): string {
  return element instanceof HTMLLinkElement ? element.href : element.src;
}

async function fetchFile(address: string): Promise<void> {
  // To read it to its end puts it into the cache.
  while (!(await fetch(address).then((answer) => answer.arrayBuffer()).catch(() => null))) {
    await new Promise((resolve) => setTimeout(resolve, pauseMs));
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
