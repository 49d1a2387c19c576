import { reasonOf } from "#common/text/reason-of.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { awaitWebContentsId } from "./await-page.ts";
import type { BoundedLoad, NavigationMethods } from "./navigation-contract.ts";

const longestLoadMs = 12_000;
const downloadNewsMs = 200;

export function makeLoadMethods(): Pick<NavigationMethods, "loadWebviewUrlBounded"> {
  return {
    async loadWebviewUrlBounded(page, url, limitMs, signal) {
      if (!page) return { ok: false, timedOut: false, error: "No active webview" };
      const loading = page.loadURL(url).then(
        () => "",
        (error: unknown) => reasonOf(error, "loadURL failed"),
      );
      return bounded(loading, page, limitMs, signal);
    },
  };
}

/** The page of a new tab opens its address by itself. */
export async function awaitFirstLoad(page: DockedWebviewElement, signal: AbortSignal | undefined): Promise<BoundedLoad> {
  const loading = new Promise<string>((resolve) => {
    const once = { once: true };
    // A file stops the loading as well, and is told just afterwards.
    const arrive = () => {
      // A page that is held begins empty.
      if (page.getURL() !== "about:blank") setTimeout(() => resolve(""), downloadNewsMs);
    };
    for (const arrival of ["did-navigate", "did-stop-loading"]) page.addEventListener(arrival, arrive);
    page.addEventListener("did-fail-load", ({ detail }) => resolve(detail.error), once);
    page.addEventListener("download", () => resolve("This address is a file. It is being downloaded."), once);
  });
  // Its browser may have to start first, which is not the site's fault.
  await awaitWebContentsId(page);
  return bounded(loading, page, undefined, signal);
}

/** `loading` gives what went wrong, "" for nothing. */
function bounded(
  loading: Promise<string>, page: DockedWebviewElement, limitMs = longestLoadMs, signal?: AbortSignal,
): Promise<BoundedLoad> {
  return new Promise((resolve) => {
    const settle = (error: string, timedOut = false) => {
      clearTimeout(timer);
      signal?.removeEventListener("abort", stop);
      resolve({ ok: error === "", timedOut, ...(error && { error }) });
    };
    const stop = () => {
      settle("Stopped.");
      void page.stop();
    };
    const timer = setTimeout(() => settle(`webview.loadURL timed out after ${limitMs}ms`, true), limitMs);
    signal?.addEventListener("abort", stop);
    void loading.then((error) => settle(error));
  });
}
