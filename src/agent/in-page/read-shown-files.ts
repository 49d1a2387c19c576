import { documentIn, tellUnreadDocument } from "./wordless.ts";

export interface ShownFile {
  url: string;
  /** "" where only its own site may read it. */
  dataUrl: string;
  /** What the reading of the page says of it. */
  line: string;
}

const [mostFiles, largestBytes] = [3, 30_000_000];

/** The PDF that the browser shows in place of a page, or those that stand in one. */
export function readShownFiles(): Promise<ShownFile[]> {
  const inPage = [...document.querySelectorAll("embed, object, iframe")].map(documentIn).filter((address) => address !== null);
  const addresses = document.contentType === "application/pdf" ? [location.href] : inPage;
  return Promise.all([...new Set(addresses)].slice(0, mostFiles).map(async (address) => {
    const url = URL.parse(address, document.baseURI);
    const file = url?.origin === location.origin ? await fetchFile(url.href) : null;
    return { url: url?.href ?? "", dataUrl: file ? await dataUrlOf(file) : "", line: tellUnreadDocument(address) };
  }));
}

async function fetchFile(url: string): Promise<Blob | null> {
  const answer = await fetch(url, { cache: "force-cache" }).catch(() => null);
  const file = answer?.ok ? await answer.blob() : null;
  return file && file.size <= largestBytes ? file : null;
}

function dataUrlOf(file: Blob): Promise<string> {
  return new Promise((resolve) => {
    const reader = new FileReader();
    reader.onloadend = () => resolve(String(reader.result ?? ""));
    reader.readAsDataURL(file);
  });
}
