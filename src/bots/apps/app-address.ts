const scheme = "vyra-app://";
const dataAddress = "data:text/html";
const appFile = "-workspace-app.html";
const overlayFile = "obs-live-overlay.html";

/** What lies over a live stream. It is nobody's app. */
export const overlayAddress = `${scheme}obs-live-overlay/${overlayFile}`;

/** With a workspace, the app as it is there, whichever project is open. */
export function appAddressOf(botId: string, workspaceId = ""): string {
  return `${scheme}${botId}/workspace-app.html${workspaceId && `?in=${encodeURIComponent(workspaceId)}`}`;
}

/** Whether a tab with this address shows a page that the studio itself has built, and no web page. */
export function isBotWorkspaceAppUrl(address: string): boolean {
  const written = address.toLowerCase();
  return written.startsWith(scheme) || written.startsWith(dataAddress) || written.includes(appFile) || written.includes(overlayFile);
}

/** Whose app has this address; "" for nobody's. */
export function botIdInAddress(address: string): string {
  // A page within the address could name any bot, and would be let at what that keeps.
  if (pageInAddress(address) !== null || isOverlayAddress(address)) return "";
  return /^vyra-app:\/\/([^/?#]+)/i.exec(address)?.[1] ?? /\/([\w-]+)-workspace-app\.html/i.exec(address)?.[1] ?? "";
}

/** The workspace that an address names; "" for that of the project on screen. */
export function workspaceInAddress(address: string): string {
  return (botIdInAddress(address) && URL.parse(address)?.searchParams.get("in")) || "";
}

export function isOverlayAddress(address: string): boolean {
  return pageInAddress(address) === null && address.toLowerCase().includes("obs-live-overlay");
}

/** A bot has one tab for its app, however the address is written. */
export function isSameApp(one: string, other: string): boolean {
  const nameOf = (address: string) => botIdInAddress(address) || (isOverlayAddress(address) ? overlayAddress : address);
  return nameOf(one).toLowerCase() === nameOf(other).toLowerCase() && workspaceInAddress(one) === workspaceInAddress(other);
}

/** The page that a data address holds; null for any other address. */
export function pageInAddress(address: string): string | null {
  const comma = address.indexOf(",");
  if (!address.toLowerCase().startsWith(dataAddress) || comma < 0) return null;
  const html = address.slice(comma + 1);
  try {
    return decodeURIComponent(html);
  } catch {
    return html;
  }
}
