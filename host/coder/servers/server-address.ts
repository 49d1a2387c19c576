const ownAddress = /\bhttps?:\/\/(?:localhost|127\.0\.0\.1|0\.0\.0\.0|\[::1?\]):\d{2,5}(?:\/[\w./-]*)?/i;
/** How servers of pages print theirs. An app's other programs, which answer no browser, may have printed one before. */
const pagesAddress = new RegExp(`\\b(?:local|loopback):?\\s+(${ownAddress.source})`, "i");
const namedPort = /\bport\b\D{0,12}(\d{2,5})\b/i;

/** Where a development server says that it answers on this machine. */
export function findServerAddress(output: string): string | undefined {
  // A server that finds its port taken names it, and then goes to another.
  const text = output.replace(/^.*\bin use\b.*$/gim, "");
  const address = (pagesAddress.exec(text)?.[1] ?? ownAddress.exec(text)?.[0])?.replace(/0\.0\.0\.0|\[::\]/, "localhost");
  const port = namedPort.exec(text)?.[1];
  return address ?? (port && `http://localhost:${port}/`);
}
