import { readColour } from "../colours.ts";

/** As those who build pages call the kinds of their messages, in every country. */
const errorKinds = new Set(["error", "errors", "danger", "invalid", "failed", "failure", "destructive", "critical", "negative"]);
const otherKinds = new Set(["success", "positive", "info", "warn", "warning"]);
const marks = ["class", "data-type", "data-variant", "data-status", "data-severity", "data-kind"];
const mostParts = 12;

/** Whether the page has made a message look like one of an error: by the name of its kind, else by its colour. */
export function looksLikeError(alert: Element): boolean {
  const parts = [...framesOf(alert), alert, ...[...alert.querySelectorAll(":not(a, a *, button, button *)")].slice(0, mostParts)];
  const names = parts.flatMap((part) => marks.flatMap((mark) => wordsIn(part.getAttribute(mark) ?? "")));
  const [isError, isOther] = [errorKinds, otherKinds].map((kinds) => names.some((name) => kinds.has(name)));
  if (isError !== isOther) return isError === true;
  const hues = parts.flatMap(coloursOf).map(hueOf).filter((hue) => hue !== null);
  return hues.length > 0 && hues.every((hue) => hue >= 345 || hue <= 15);
}

/** "MuiAlert-colorError": mui, alert, color, error */
function wordsIn(name: string): string[] {
  return name.replace(/([a-z])([A-Z])/g, "$1 $2").toLowerCase().split(/[^a-z]+/);
}

/** What holds nothing but the message, and may have its colour. */
function framesOf(alert: Element): Element[] {
  const frames: Element[] = [];
  for (let around = alert.parentElement; around && frames.length < 3 && around.textContent?.trim() === alert.textContent?.trim(); around = around.parentElement) frames.push(around);
  return frames;
}

function coloursOf(part: Element): string[] {
  const { color, backgroundColor, borderLeftColor, borderLeftWidth, fill, stroke } = getComputedStyle(part);
  if (part instanceof SVGElement) return [fill, stroke].filter((paint) => paint !== "none");
  return [color, backgroundColor, ...(parseFloat(borderLeftWidth) > 0 ? [borderLeftColor] : [])];
}

/** In degrees; null for black, white and all that is nearly grey. */
function hueOf(text: string): number | null {
  const [red = 0, green = 0, blue = 0, opacity = 255] = readColour(text);
  const [least, most] = [Math.min(red, green, blue), Math.max(red, green, blue)];
  const room = most - least;
  if (room < 40 || opacity < 40) return null;
  const sixth = most === red ? (green - blue) / room : most === green ? 2 + (blue - red) / room : 4 + (red - green) / room;
  return (sixth * 60 + 360) % 360;
}
