import { decodeBase64 } from "#common/decode-base64.ts";
import type { RequestImage } from "#models/clients/request-messages.ts";
import { toViewInput } from "#platform/docked-webview/made-input.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DrawnPart } from "../../in-page/pressed/drawn-parts.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import type { HitTarget } from "../page/locate-target.ts";
import { callInPage } from "../page/script-methods.ts";
import { drawUnder, findDrawnElsewhere, heightOfDrawn } from "./drawn-elsewhere.ts";
import { hideSecrets } from "./hide-secrets.ts";
import { capturePage, isChallengeWall } from "./take-picture.ts";

export type Place = Pick<HitTarget, "x" | "y" | "reach">;

/** Gives the part of the page around a place, which stands in a frame. Nothing is cut out until somebody asks for it. */
export type PlacePicture = () => Promise<RequestImage | null>;

interface Shot {
  dataUrl: string;
  /** In the page's own pixels, as places are. */
  page: { width: number; height: number } | null;
  /** What is only drawn, out of the window. */
  drawn: readonly DrawnPart[];
}

/** Of a page that draws no sooner, there is none: it would take the press as late. */
const longestMs = 1500;
const longestDrawnMs = 700;
/** For models, no more expensive than a smaller one. */
const [widest, highest] = [1024, 768];
/** What a button sends stands mostly above it. */
const shareAbove = 0.65;
const frame = { colour: "#ff00c8", width: 3, gap: 4 };

/** The page in front as it is drawn now, without its secrets; null where it gives none in time. All of it where nobody knows the place. */
export async function takePlacePicture(agent: DockedBrowserAgent, place: Place | null, webContentsId: number | null): Promise<PlacePicture | null> {
  const tooLate = new Promise<null>((resolve) => setTimeout(resolve, longestMs, null));
  const shot = await Promise.race([capture(agent).catch(() => null), tooLate]);
  if (!shot) return null;
  let picture: Promise<RequestImage | null> | undefined;
  return () => (picture ??= cutOut(shot, place, webContentsId).catch(() => null));
}

/** What shows only under the mouse belongs to the picture. */
export function moveMouseTo(agent: DockedBrowserAgent, { x, y }: Place): void {
  if (agent.controlMode === "user") return;
  const move = { type: "mouseMove", x, y } as const;
  if (agent.viewMode !== "chrome") return agent.getActiveWebview()?.sendInputEvent(move);
  const event = toViewInput(move);
  if (event) void getShellBridge()?.chromeInput?.(event).catch(() => {});
}

async function capture(agent: DockedBrowserAgent): Promise<Shot | null> {
  if (agent.pageDialogs.has(agent.activeTabId) || isChallengeWall(agent)) return null;
  const secrets = await hideSecrets(agent);
  try {
    const reading = callInPage(agent, "readDrawnParts", [], { timeoutMs: longestDrawnMs }).catch(() => null);
    const dataUrl = secrets.count === null ? "" : await capturePage(agent, "jpeg");
    const drawn = await reading;
    const page = agent.viewMode === "chrome" ? agent.lastChromeViewportSize : (agent.getActiveWebview()?.fittedPage ?? null);
    return dataUrl ? { dataUrl, page, drawn: drawn?.ok ? (drawn.value ?? []) : [] } : null;
  } finally {
    void secrets.show();
  }
}

async function cutOut({ dataUrl, page, drawn }: Shot, place: Place | null, webContentsId: number | null): Promise<RequestImage | null> {
  const whole = await createImageBitmap(new Blob([decodeBase64(dataUrl.slice(dataUrl.indexOf(",") + 1))]));
  const density = page?.width ? whole.width / page.width : 1;
  const size = { width: whole.width / density, height: whole.height / density };
  const [width, height] = place ? [Math.min(widest, size.width), Math.min(highest, size.height)] : [size.width, size.height];
  const within = (start: number, most: number) => Math.round(Math.max(0, Math.min(start, most)));
  const left = place ? within(place.x - width / 2, size.width - width) : 0;
  const top = place ? within(place.y - height * shareAbove, size.height - height) : 0;
  const canvas = document.createElement("canvas");
  const elsewhere = await findDrawnElsewhere(drawn, { left, top, width, height }, webContentsId);
  const end = Math.round(height);
  [canvas.width, canvas.height] = [Math.round(width), end + heightOfDrawn(elsewhere, width)];
  const pen = canvas.getContext("2d");
  pen?.drawImage(whole, left * density, top * density, width * density, height * density, 0, 0, canvas.width, end);
  whole.close();
  if (!pen) return null;
  if (place) {
    const { reach = { left: 0, top: 0, width: 0, height: 0 } } = place;
    const { gap } = frame;
    pen.strokeStyle = frame.colour;
    pen.lineWidth = frame.width;
    pen.strokeRect(place.x - reach.left - left - gap, place.y - reach.top - top - gap, reach.width + 2 * gap, reach.height + 2 * gap);
  }
  if (elsewhere.length > 0) drawUnder(pen, elsewhere, { top: end, width: canvas.width });
  return { mediaType: "image/jpeg", data: canvas.toDataURL("image/jpeg", 0.8).split(",")[1] ?? "" };
}
