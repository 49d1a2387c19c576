import { pause } from "#common/pause.ts";
import type { RequestImage } from "#models/clients/request-messages.ts";
import { toViewInput } from "#platform/docked-webview/made-input.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { Area, UndrawnPart } from "../../in-page/undrawn-parts.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import type { HitTarget } from "../page/locate-target.ts";
import { callInPage } from "../page/script-methods.ts";
import { hideSecrets } from "./hide-secrets.ts";
import { capturePage, isChallengeWall } from "./take-picture.ts";
import { drawFrame, drawWholePage, readPicture } from "./whole-page.ts";

export type Place = Pick<HitTarget, "x" | "y" | "reach">;

/** Gives the part of the page around a place, which stands in a frame, and then all of a longer page. Nothing is drawn until somebody asks for it. */
export type PlacePicture = () => Promise<readonly RequestImage[]>;

interface Shot {
  dataUrl: string;
  /** In the page's own pixels, as places are. */
  page: { width: number; height: number } | null;
  undrawn: readonly UndrawnPart[];
}

/** Of a page that draws no sooner, there is none: it would take the press as late. */
const usualMs = 1500;
/** What else is kept of the page comes with the picture, or hardly later. */
const longestMoreMs = 300;
/** Some pages can do nothing else while they wait for what they have sent. */
const longestDrawingMs = 4000;
/** For models, no more expensive than a smaller one. */
const [widest, highest] = [1024, 768];
/** Of a contract that was scanned, each page is a picture. */
const mostSheets = 6;
/** What a button sends stands mostly above it. */
const shareAbove = 0.65;

/** The page in front as it is drawn now, without its secrets; null where it gives none in time. All of it where nobody knows the place. */
export async function takePlacePicture(agent: DockedBrowserAgent, place: Place | null, webContentsId: number | null, longestMs = usualMs): Promise<PlacePicture | null> {
  const tooLate = new Promise<null>((resolve) => setTimeout(resolve, longestMs, null));
  const shot = await Promise.race([capture(agent, webContentsId).catch(() => null), tooLate]);
  if (!shot) return null;
  let pictures: Promise<readonly RequestImage[]> | undefined;
  return () => (pictures ??= cutOut(shot, place, webContentsId).catch(() => []));
}

/** What shows only under the mouse belongs to the picture. */
export function moveMouseTo(agent: DockedBrowserAgent, { x, y }: Place): void {
  if (agent.controlMode === "user") return;
  const move = { type: "mouseMove", x, y } as const;
  if (agent.viewMode !== "chrome") return agent.getActiveWebview()?.sendInputEvent(move);
  const event = toViewInput(move);
  if (event) void getShellBridge()?.chromeInput?.(event).catch(() => {});
}

async function capture(agent: DockedBrowserAgent, webContentsId: number | null): Promise<Shot | null> {
  if (agent.pageDialogs.has(agent.activeTabId) || isChallengeWall(agent)) return null;
  const secrets = await hideSecrets(agent);
  let keeping: Promise<void> | undefined;
  try {
    if (secrets.count === null) return null;
    const reading = callInPage(agent, "readUndrawnParts", [], { timeoutMs: usualMs }).catch(() => null);
    if (webContentsId !== null) keeping = getShellBridge()?.pageKeepDrawn?.({ webContentsId }).catch(() => {});
    const dataUrl = await capturePage(agent, "jpeg");
    const [parts] = (await Promise.race([Promise.all([reading, keeping]), pause(longestMoreMs)])) ?? [];
    const page = agent.viewMode === "chrome" ? agent.lastChromeViewportSize : (agent.getActiveWebview()?.fittedPage ?? null);
    return dataUrl ? { dataUrl, page, undrawn: parts?.ok ? (parts.value ?? []) : [] } : null;
  } finally {
    void Promise.resolve(keeping).then(() => secrets.show());
  }
}

async function cutOut({ dataUrl, page, undrawn }: Shot, place: Place | null, webContentsId: number | null): Promise<RequestImage[]> {
  const whole = await readPicture(dataUrl);
  const density = page?.width ? whole.width / page.width : 1;
  const size = { width: whole.width / density, height: whole.height / density };
  const [width, height] = place ? [Math.min(widest, size.width), Math.min(highest, size.height)] : [size.width, size.height];
  const within = (start: number, most: number) => Math.round(Math.max(0, Math.min(start, most)));
  const left = place ? within(place.x - width / 2, size.width - width) : 0;
  const top = place ? within(place.y - height * shareAbove, size.height - height) : 0;
  const canvas = document.createElement("canvas");
  [canvas.width, canvas.height] = [Math.round(width), Math.round(height)];
  const pen = canvas.getContext("2d");
  pen?.drawImage(whole, left * density, top * density, width * density, height * density, 0, 0, canvas.width, canvas.height);
  if (!pen) return [];
  const framed = place && areaOf(place);
  if (framed) drawFrame(pen, { ...framed, left: framed.left - left, top: framed.top - top });
  const near = toImage(canvas.toDataURL("image/jpeg", 0.8));
  const ofPage = undrawn.filter(({ isApart }) => !isApart);
  const drawing = webContentsId === null ? [] : drawWholePage({ webContentsId, ...size, density, framed, undrawn: ofPage, shown: whole }).catch(() => []);
  const sheets = undrawn.filter(({ isApart, picture }) => isApart && picture).slice(0, mostSheets);
  return [near, ...(await Promise.race([drawing, pause(longestDrawingMs).then(() => [])])), ...sheets.map(({ picture }) => toImage(picture))];
}

function toImage(dataUrl: string): RequestImage {
  const [, mediaType = "", data = ""] = /^data:([^;]*);base64,(.*)$/.exec(dataUrl) ?? [];
  return { mediaType, data };
}

function areaOf({ x, y, reach = { left: 0, top: 0, width: 0, height: 0 } }: Place): Area {
  return { left: x - reach.left, top: y - reach.top, width: reach.width, height: reach.height };
}
