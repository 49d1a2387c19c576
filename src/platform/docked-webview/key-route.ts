type KeyEvent = Pick<KeyboardEvent, "key" | "keyCode" | "isComposing" | "shiftKey" | "ctrlKey" | "altKey" | "metaKey">;

/**
 * Where a pressed key goes: to the page; to the text field, which makes text of it (dead keys, input methods,
 * pasting); to the studio and the browser around it; out of the page; or to the page's history.
 */
export type KeyRoute = "page" | "text-field" | "browser" | "leave" | "reload" | "back" | "forward";

const browserKeys = new Set(["F11", "F12"]);
/** With Ctrl or Cmd: tabs and windows, the address field, zoom. */
const browserChords = new Set(["tab", "pageup", "pagedown", "t", "n", "w", "q", "l", "+", "-", "=", "0"]);
const developerToolKeys = new Set(["i", "j", "c"]);

export function routeKey(event: KeyEvent, isApple: boolean): KeyRoute {
  const { key, shiftKey, ctrlKey, altKey, metaKey } = event;
  const name = key.toLowerCase();
  const isCommand = isApple ? metaKey : ctrlKey;
  // 229: an input method has taken the key.
  if (event.isComposing || event.keyCode === 229 || key === "Dead") return "text-field";
  if (key === "F6") return "leave";
  if (browserKeys.has(key)) return "browser";
  if (key === "F5" || (isCommand && name === "r")) return "reload";
  if (isHistoryChord(event, isApple)) return key === "ArrowLeft" || key === "[" ? "back" : "forward";
  if ((isCommand && name === "v") || (shiftKey && key === "Insert")) return "text-field";
  if (isCommand && developerToolKeys.has(name) && (isApple ? altKey : shiftKey)) return "browser";
  if (isCommand && !altKey && browserChords.has(name)) return "browser";
  if (ctrlKey && key === "Tab") return "browser";
  return "page";
}

function isHistoryChord({ key, altKey, ctrlKey, metaKey, shiftKey }: KeyEvent, isApple: boolean): boolean {
  if (isApple) return metaKey && !altKey && !ctrlKey && (key === "[" || key === "]");
  return altKey && !ctrlKey && !metaKey && !shiftKey && (key === "ArrowLeft" || key === "ArrowRight");
}
