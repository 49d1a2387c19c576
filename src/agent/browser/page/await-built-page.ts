import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInPage } from "./script-methods.ts";

const longestCompleteMs = 1500;
const longestBuildingMs = 4000;
/** Without anything to see, the page can't be worked with. */
const longestBlankMs = 12_000;

/** Many pages stand still for a while before they show what they are for. */
export async function awaitBuiltPage(agent: DockedBrowserAgent, hasWaitedForAll = false): Promise<void> {
  const limits = [hasWaitedForAll ? 0 : longestCompleteMs, longestBuildingMs, longestBlankMs] as const;
  const answer = await callInPage(agent, waitUntilBuilt, [...limits], { timeoutMs: longestBlankMs + 2500 });
  // What has come now may bring more with it.
  if (answer.ok && answer.value) await agent.waitForDomSettle();
}

interface BuildingWorld {
  /** What has said for too long that it is about to change: some pages never stop. */
  daravorOutwaited?: WeakSet<Element>;
}

/**
 * Runs in the page: ends when the document is complete, and no part of it says that there is more to come. Answers whether
 * there was such a part.
 */
export async function waitUntilBuilt(longestCompleteMs: number, longestBuildingMs: number, longestBlankMs = longestBuildingMs): Promise<boolean> {
  const outwaited = ((globalThis as BuildingWorld).daravorOutwaited ??= new WeakSet());
  /** Counted from the page's beginning. Later, an empty part is there for what the page may have to say. */
  const youngMs = 2000;
  const startedAt = performance.now();
  const all = (selector: string) => [...(Document.prototype.querySelectorAll.call(document, selector) as NodeListOf<HTMLElement>)];
  const findBody = () => Reflect.get(Document.prototype, "body", document) as HTMLElement | null;
  const isSeen = (element: Element) => element.checkVisibility({ visibilityProperty: true, opacityProperty: true });
  const isInView = (element: Element) => {
    const { top, bottom, width, height } = element.getBoundingClientRect();
    return width > 1 && height > 1 && bottom > 0 && top < innerHeight && isSeen(element);
  };

  const isLoading = () => document.readyState !== "complete" || all('[aria-busy="true"][data-nextjs-scroll-focus-boundary]').length > 0;
  const isBlank = () => {
    const body = findBody();
    // The scripts of its head may keep it waiting.
    if (!body) return document.readyState === "loading";
    if (all("script").length === 0) return false;
    const texts = document.createTreeWalker(body, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()) {
      const { data, parentElement } = texts.currentNode as Text;
      if (/\S/.test(data) && parentElement && !parentElement.matches("script, style, noscript, template") && isSeen(parentElement)) return false;
    }
    // What else there is to see may have its text inside.
    const pictures = "img, svg, canvas, video, iframe, frame, embed, object, input, textarea, select, button";
    return !all("*").some((element) => (element.matches(pictures) || element.localName.includes("-")) && isInView(element));
  };
  const isTurning = (element: Element) => element.getAnimations({ subtree: true }).some(({ playState, effect }) => playState === "running" && effect?.getTiming().iterations === Infinity);
  const saysLoading = (element: Element) => element.childElementCount === 0 && /^\s*(?:loading|please wait|one moment)\b[^.…]{0,40}(?:…|\.{3})?\s*$/i.test(element.textContent ?? "");
  const findBusy = () => {
    const busy = all("[aria-busy=true]");
    const turning = all("[role=progressbar]:not([aria-valuenow]), [class*=skeleton i], [class*=spinner i], [class*=loader i], [class*=loading i], [class*=shimmer i]");
    return [...busy, ...turning.filter((element) => isTurning(element) || saysLoading(element))].filter(isInView);
  };
  /** A part of the page's own length that holds nothing yet. */
  const findEmpty = () => {
    if (performance.now() > youngMs || all("script").length === 0) return [];
    return all("div[id]:empty, main:empty, section:empty, article:empty, :not(:defined):empty").filter((element) => {
      // What has more than a name is there for later, such as messages.
      if ((element.matches("div") && element.attributes.length > 1) || element.matches("[aria-live], [role]") || element.shadowRoot || !isSeen(element)) return false;
      const { position, backgroundImage } = getComputedStyle(element);
      const { width, height } = element.getBoundingClientRect();
      return /^(?:static|relative)$/.test(position) && backgroundImage === "none" && width > 100 && height < 2;
    });
  };
  /** Editors and the like often come in several scripts, one after the other. */
  const findComing = () => {
    const loaded = new Set(performance.getEntriesByType("resource").map(({ name }) => name));
    // The browser keeps no longer list.
    if (loaded.size >= 200) return [];
    const scripts = all("script[src]:not([nomodule])") as HTMLScriptElement[];
    return scripts.filter(({ src, type }) => src.startsWith("http") && /^$|javascript|^module$/.test(type) && !loaded.has(src.replace(/#.*/, "")));
  };
  const findUnbuilt = () => {
    const blank = isBlank() ? [findBody() ?? document.documentElement] : [];
    return [...blank, ...findBusy(), ...findEmpty(), ...findComing()].filter((element) => !outwaited.has(element));
  };
  const pause = () => new Promise((resolve) => setTimeout(resolve, 60));

  while (isLoading() && performance.now() - startedAt < longestCompleteMs) await pause();
  let unbuilt = findUnbuilt();
  const hasWaited = unbuilt.length > 0;
  const limitMs = () => (isLoading() && isBlank() ? longestBlankMs : longestBuildingMs);
  while (unbuilt.length > 0 && performance.now() - startedAt < limitMs()) {
    await pause();
    unbuilt = findUnbuilt();
  }
  for (const element of unbuilt) outwaited.add(element);
  return hasWaited;
}
