import { findAll, isShown } from "../tree.ts";

/** Counted from the page's beginning. Later, an empty part is there for what the page may have to say. */
const youngMs = 2000;
/** Each part of an application often names the next one to get. */
const nextLoadMs = 5000;
/** The browser keeps no longer list of what was loaded. */
const mostKnownLoads = 200;
/** What else there is to see may have its text inside. */
const pictures = "img, svg, canvas, video, iframe, frame, embed, object, input, textarea, select, button";
const turning = `[role=progressbar]:not([aria-valuenow]), ${["skeleton", "spinner", "loader", "loading", "shimmer"].map((name) => `[class*=${name} i]`).join()}`;

/** What says that there is more to come. */
export function findUnbuilt(): Element[] {
  const blank = isBlank() ? [findBody() ?? document.documentElement].filter((element) => element !== null) : [];
  return [...blank, ...findBusy(), ...findEmpty(), ...findComing()];
}

export function isLoading(): boolean {
  return document.readyState !== "complete" || findAll<HTMLElement>('[aria-busy="true"][data-nextjs-scroll-focus-boundary]').length > 0;
}

/** Whether something has arrived a moment ago that may bring more with it. */
export function isGettingMore(): boolean {
  const loads = performance.getEntriesByType("resource") as PerformanceResourceTiming[];
  return loads.some(({ responseEnd }) => performance.now() - responseEnd < nextLoadMs);
}

export function isBlank(): boolean {
  const body = findBody();
  // The scripts of its head may keep it waiting.
  if (!body) return document.readyState === "loading";
  if (findAll<HTMLElement>("script").length === 0) return false;
  const texts = document.createTreeWalker(body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const { data, parentElement } = texts.currentNode as Text;
    if (/\S/.test(data) && parentElement && !parentElement.matches("script, style, noscript, template") && isShown(parentElement) && !isForReadersAlone(parentElement)) return false;
  }
  const wheels = findWheels();
  return !findAll<HTMLElement>("*").some((element) => (element.matches(pictures) || element.localName.includes("-")) && isInView(element) && !wheels.includes(element));
}

/** "Loading" beside a wheel is often only read out. */
function isForReadersAlone(element: Element): boolean {
  const { width, height } = element.getBoundingClientRect();
  return element.localName !== "body" && width > 0 && width <= 1 && height <= 1;
}

/** What turns without end, whatever the page calls it. */
export function findWheels(): Element[] {
  const animations = Document.prototype.getAnimations.call(document);
  return animations.flatMap(({ playState, effect }) => {
    if (playState !== "running" || !(effect instanceof KeyframeEffect) || effect.getTiming().iterations !== Infinity || !effect.target) return [];
    return effect.getKeyframes().some(({ transform, rotate }) => /rotate/.test(String(transform)) || /\d/.test(String(rotate))) ? [effect.target] : [];
  });
}

function findBusy(): Element[] {
  const isTurning = (element: Element) => element.getAnimations({ subtree: true }).some(({ playState, effect }) => playState === "running" && effect?.getTiming().iterations === Infinity);
  const saysLoading = (element: Element) => element.childElementCount === 0 && /^\s*(?:loading|please wait|one moment)\b[^.…]{0,40}(?:…|\.{3})?\s*$/i.test(element.textContent ?? "");
  return [...findAll<HTMLElement>("[aria-busy=true]"), ...findWheels(), ...findAll<HTMLElement>(turning).filter((element) => isTurning(element) || saysLoading(element))].filter(isInView);
}

/** Parts of the page's own length that hold nothing yet. */
function findEmpty(): Element[] {
  if (performance.now() > youngMs || findAll<HTMLElement>("script").length === 0) return [];
  return findAll<HTMLElement>("div[id]:empty, main:empty, section:empty, article:empty, :not(:defined):empty").filter((element) => {
    // What has more than a name is there for later, such as messages.
    if ((element.matches("div") && element.attributes.length > 1) || element.matches("[aria-live], [role]") || element.shadowRoot || !isShown(element)) return false;
    const { position, backgroundImage } = getComputedStyle(element);
    const { width, height } = element.getBoundingClientRect();
    return /^(?:static|relative)$/.test(position) && backgroundImage === "none" && width > 100 && height < 2;
  });
}

/** Editors and the like often come in several scripts, one after the other. */
function findComing(): Element[] {
  const loaded = new Set(performance.getEntriesByType("resource").map(({ name }) => name));
  if (loaded.size >= mostKnownLoads) return [];
  const scripts = findAll<HTMLElement>("script[src]:not([nomodule])") as HTMLScriptElement[];
  return scripts.filter(({ src, type }) => src.startsWith("http") && /^$|javascript|^module$/.test(type) && !loaded.has(src.replace(/#.*/, "")));
}

function findBody(): HTMLElement | null {
  return Reflect.get(Document.prototype, "body", document) as HTMLElement | null;
}

function isInView(element: Element): boolean {
  const { top, bottom, width, height } = element.getBoundingClientRect();
  return width > 1 && height > 1 && bottom > 0 && top < innerHeight && isShown(element);
}
